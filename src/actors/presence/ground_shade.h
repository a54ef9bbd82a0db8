#pragma once

#include "engine/render/drawing.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

class GroundHeightCache;
class WorldState;
struct ActorState;
struct ShownActor;

// Without real shadows a figure seems to hover. This lays a soft shade under each that stands near the camera, all in
// one draw.
class GroundShade {
 public:
  static constexpr float Reach = 12;  // metres from the camera, at which it has faded away

  GroundShade(Engine& engine, const WorldState& world, const ActorState& actors, GroundHeightCache& heights);

  // In every frame, when the actors have moved.
  void Lay();

 private:
  bool Stands(const ShownActor& actor) const;
  void Flush();

  Engine& engine;
  const WorldState& world;
  const ActorState& actors;
  GroundHeightCache& heights;
  Owned<Mesh> quad;
  Owned<Material> material;  // none: its shader is missing
  Draw draw;
  std::vector<Vec4> strengths;
};

}  // namespace orvessa
