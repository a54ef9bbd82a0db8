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

// Draws a soft shade under each figure near the camera, all in one draw. Without real shadows figures would seem to
// hover.
class GroundShade {
 public:
  static constexpr float Reach = 12;  // metres from the camera, at which it has faded away

  GroundShade(Engine& engine, const WorldState& world, const ActorState& actors, GroundHeightCache& heights);

  // Called in every frame after the actors have moved.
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
