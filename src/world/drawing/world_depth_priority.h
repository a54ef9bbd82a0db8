#pragma once

#include <string_view>
#include <vector>

#include "engine/scene/component.h"
#include "world/materials/world_material_cache.h"

namespace orvessa {

// Prevents flicker where the surface of a level and an object placed on it lie in one plane, by pushing the level a
// little away from the camera. The component owns the materials that had to be copied for that.
class WorldDepthPriority : public Component {
 public:
  static constexpr std::string_view LevelPrefix = "environment-";
  static constexpr Vec4 Push{0.002f, 0.0008f, 0, 0};  // metres, and more for each metre of distance
  static inline bool enabled = true;

  // Returns the number of slots that are now pushed. Shared materials are pushed only if the owner of their leases is
  // given.
  static int Apply(SceneObject& root, WorldMaterialCache::Owner* owner = nullptr);

  void OnDestroy() override { clones.clear(); }

 private:
  std::vector<Owned<Material>> clones;
};

}  // namespace orvessa
