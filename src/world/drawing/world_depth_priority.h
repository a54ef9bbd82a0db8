#pragma once

#include <string_view>
#include <vector>

#include "engine/scene/component.h"
#include "world/materials/world_material_cache.h"

namespace orvessa {

// Where the fabric of a level and a thing placed on it lie in one plane, they would flicker: the level is pushed a
// little away from the camera. The component owns the materials that had to be copied for that.
class WorldDepthPriority : public Component {
 public:
  static constexpr std::string_view LevelPrefix = "environment-";
  static constexpr Vec4 Push{0.002f, 0.0008f, 0, 0};  // metres, and more for each metre of distance
  static inline bool enabled = true;

  // Gives the number of slots that are pushed now. Shared materials are pushed only with the owner of their leases.
  static int Apply(SceneObject& root, WorldMaterialCache::Owner* owner = nullptr);

  void OnDestroy() override { clones.clear(); }

 private:
  std::vector<Owned<Material>> clones;
};

}  // namespace orvessa
