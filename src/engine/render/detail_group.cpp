#include "engine/render/detail_group.h"

#include "engine/render/camera.h"
#include "engine/render/frame/stage.h"
#include "engine/scene/scene_object.h"

namespace engine {

std::optional<int> DetailGroup::LevelFor(const Camera& camera) const {
  const int count = static_cast<int>(levels.size());
  if (forced) return *forced >= 0 && *forced < count ? forced : std::nullopt;
  BoundsOfPoints all;
  for (const Level& level : levels)
    for (const Ref<Renderer>& renderer : level.renderers)
      if (renderer) all.Add(renderer->WorldBounds());
  const Bounds box = all.Box();
  const float halfSide = std::max({box.extents.x, box.extents.y, box.extents.z});
  const float halfSeen = camera.HalfSizeAt(glm::distance(box.center, camera.Owner().Position())).y;
  for (int level = 0; level < count; ++level)
    if (levels[level].lowestHeight * halfSeen <= halfSide) return level;
  return std::nullopt;
}

Component* DetailGroup::CloneTo(SceneObject& target, const CloneMap& map) const {
  auto& copy = target.Add<DetailGroup>();
  copy.forced = forced;
  for (const Level& level : levels) copy.levels.push_back({level.lowestHeight, map(level.renderers)});
  return &copy;
}

void DetailGroup::OnEnable() { Stage::Enter(Stage::Current().detailGroups, *this); }
void DetailGroup::OnDisable() { Stage::Leave(Stage::Current().detailGroups, *this); }

}  // namespace engine
