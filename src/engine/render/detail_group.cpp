/*
 * Chooses a level by comparing the size of the group's box with the height the camera sees at that
 * distance. While enabled, the group is entered in the lists that StillGroup names for its owner.
 */
#include "engine/render/detail_group.h"

#include "engine/render/camera.h"
#include "engine/render/frame/stage.h"
#include "engine/render/still_group.h"
#include "engine/scene/scene_object.h"

namespace engine {

Bounds DetailGroup::WorldBounds() const {
  BoundsOfPoints all;
  // All levels count, so the box does not depend on which one is shown.
  for (const Level& level : levels)
    for (const Ref<Renderer>& renderer : level.renderers)
      if (renderer) all.Add(renderer->WorldBounds());
  return all.Box();
}

std::optional<int> DetailGroup::LevelFor(const Camera& camera) const { return LevelFor(camera, WorldBounds()); }

std::optional<int> DetailGroup::LevelFor(const Camera& camera, const Bounds& box) const {
  const int count = static_cast<int>(levels.size());
  if (forced) return *forced >= 0 && *forced < count ? forced : std::nullopt;
  const float halfSide = std::max({box.extents.x, box.extents.y, box.extents.z});
  const float halfSeen = camera.HalfSizeAt(glm::distance(box.center, camera.Owner().Position())).y;
  // The first match wins, so levels belong in falling order of height. A box with half side 1
  // where the camera sees 5.77 fails at 0.5 (2.89) and passes at 0.1 (0.58).
  for (int level = 0; level < count; ++level)
    if (levels[level].lowestHeight * halfSeen <= halfSide) return level;
  return std::nullopt;
}

Component* DetailGroup::CloneTo(SceneObject& target, const CloneMap& map) const {
  auto& copy = target.Add<DetailGroup>();
  copy.forced = forced;
  copy.fadeSeconds = fadeSeconds;
  for (const Level& level : levels) copy.levels.push_back({level.lowestHeight, map(level.renderers)});
  return &copy;
}

void DetailGroup::OnEnable() { Enter(StillGroup::ListsFor(Owner())); }
void DetailGroup::OnDisable() { Stage::Leave(lists->detailGroups, *this); }

void DetailGroup::Enter(StageLists& into) {
  // Remembered so that OnDisable leaves the very lists that were entered.
  lists = &into;
  into.changed = true;
  Stage::Enter(into.detailGroups, *this);
}

}  // namespace engine
