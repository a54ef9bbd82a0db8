/*
 * Moves renderers and detail groups between the stage's `moving` lists and those of the StillGroup
 * above them, and measures the latter again only when the lists or the pose have changed.
 */
#include "engine/render/still_group.h"

#include "engine/render/detail_group.h"
#include "engine/render/frame/stage.h"
#include "engine/scene/scene_object.h"

namespace engine {
namespace {

// Turning a running component off and on again makes it choose its list anew.
template <class T>
void EnlistAgainBelow(const SceneObject& root) {
  std::vector<T*> found;
  root.Collect(found, Include::ActiveOnly);
  for (T* component : found) {
    if (!component->IsRunning()) continue;
    component->OnDisable();
    component->OnEnable();
  }
}

}  // namespace

StageLists& StillGroup::ListsFor(const SceneObject& object) {
  StillGroup* group = object.FindAbove<StillGroup>();
  return group && group->stageIndex >= 0 ? group->lists : Stage::Current().moving;
}

void StillGroup::OnCreate() {
  // Has to come first: ListsFor passes over a group that is not yet on the stage.
  Stage::Enter(Stage::Current().stillGroups, *this);
  EnlistAgainBelow<MeshRenderer>(Owner());
  EnlistAgainBelow<DetailGroup>(Owner());
}

void StillGroup::OnDestroy() {
  Stage& stage = Stage::Current();
  Stage::Leave(stage.stillGroups, *this);
  stageIndex = -1;
  for (Renderer* renderer : std::exchange(lists.renderers, {})) renderer->Enter(stage.moving);
  for (DetailGroup* group : std::exchange(lists.detailGroups, {})) group->Enter(stage.moving);
}

const Bounds& StillGroup::Measured() {
  // Both the new revision and the cleared flag are stored before the decision, so a change is
  // measured once.
  const bool moved = std::exchange(poseRevision, Owner().PoseRevision()) != Owner().PoseRevision();
  if (!std::exchange(lists.changed, false) && !moved) return bounds;
  BoundsOfPoints all;
  for (Renderer* renderer : lists.renderers) all.Add(renderer->stillBounds = renderer->WorldBounds());
  for (DetailGroup* group : lists.detailGroups) group->stillBounds = group->WorldBounds();
  return bounds = all.Box();
}

}  // namespace engine
