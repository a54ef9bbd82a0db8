#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "controls/control_context.h"

namespace engine {
class Renderer;
class SkinnedRenderer;
}  // namespace engine

namespace orvessa {

// Finds the actor that the player has tapped, and tells which ones his character can see. Never picks an actor that is
// not on the screen, such as one behind a wall or in the fog, or the player's own character. An id of 0 means nobody.
class ActorPicking {
 public:
  static constexpr float NearTapSlop = 26;  // pixels, at an interface scale of 1

  explicit ActorPicking(const ControlContext& context) : c(context) {}

  // Returns the nearest actor whose model is hit by the ray. A corpse takes three quick taps.
  int PickTarget(const Ray& ray);
  // Returns the living actor whose outline on the screen lies nearest to the point. The larger an outline is, the
  // nearer it has to be.
  int PickNearTap(Vec2 point, float slop);
  bool InSight(int id);

  // Call once a frame. Finding a figure's parts means going through all its bones, which would take too long for one
  // tap in a crowd. So a few figures are updated in each frame.
  void RefreshParts();

 private:
  struct Picked {
    int id = 0;
    float distance = INFINITY;
  };

  struct Parts {
    Ref<SceneObject> avatar;
    std::vector<Ref<Renderer>> renderers;
    double foundAt = 0;
  };

  const WorldEntity* Pickable(int id, const ShownActor& shown) const;
  void FindParts(const ShownActor& shown, Parts& known) const;
  const std::vector<Ref<Renderer>>& AvatarRenderers(const ShownActor& shown);
  Picked PickNearest(const Ray& ray, std::span<const int> rejected);
  std::optional<float> ModelHit(const Renderer& renderer, const Ray& ray);
  bool DeadTapped(int id);
  std::optional<Bounds> ActorBounds(const ShownActor* shown);
  std::optional<Rect> Outline(const ShownActor& shown, Bounds (*boxOfSkin)(const SkinnedRenderer&));

  const ControlContext c;
  int deadPickId = 0, deadPickTaps = 0;
  double deadPickAt = 0;
  std::unordered_map<const SceneObject*, Parts> parts;
  std::vector<Vec3> pickVertices;  // used again for every mesh
};

}  // namespace orvessa
