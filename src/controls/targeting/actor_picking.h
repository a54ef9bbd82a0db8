#pragma once

#include <optional>
#include <vector>

#include "controls/control_context.h"
#include "engine/render/mesh_data.h"

namespace engine {
class Renderer;
}

namespace orvessa {

// Whom the player meant with a tap, and whom his character can see. Nobody is picked through a wall, and never the own
// character. The ids are 0 for nobody.
class ActorPicking {
 public:
  static constexpr float NearTapSlop = 26;  // pixels, at an interface scale of 1

  explicit ActorPicking(const ControlContext& context) : c(context) {}

  // The nearest whose very shape the ray meets. A corpse takes three quick taps.
  int PickTarget(const Ray& ray);
  // The living one whose outline on the screen lies nearest to the point: the larger it is, the nearer it must be.
  int PickNearTap(Vec2 point, float slop);
  bool InSight(int id);

 private:
  struct Picked {
    int id = 0;
    float distance = INFINITY;
  };

  const WorldEntity* Pickable(int id, const ShownActor& shown) const;
  const std::vector<Renderer*>& AvatarRenderers(const ShownActor& shown);
  Picked PickNearest(const Ray& ray, std::span<const int> rejected);
  std::optional<float> ModelHit(const Renderer& renderer, const Ray& ray);
  bool DeadTapped(int id);
  std::optional<Bounds> ActorBounds(const ShownActor* shown);
  std::optional<Rect> TightOutline(const ShownActor& shown);

  const ControlContext c;
  int deadPickId = 0, deadPickTaps = 0;
  double deadPickAt = 0;
  // Used again for every actor.
  std::vector<Renderer*> renderers;
  MeshData pickBake;
  std::vector<Vec3> pickVertices;
};

}  // namespace orvessa
