#pragma once

#include <cstdint>

#include "engine/math.h"
#include "engine/render/frame/stage_lists.h"
#include "engine/scene/component.h"

namespace engine {

// A promise about the mesh renderers and detail groups below its object: once they have been drawn, they keep their
// meshes and levels and move only with that object. They are then measured once, and while their common box is out of
// sight they cost nothing. They may still come and go, and be hidden.
class StillGroup final : public Component {
 public:
  // The lists that a component on this object belongs into.
  static StageLists& ListsFor(const SceneObject& object);

  void OnCreate() override;
  void OnDestroy() override;

 private:
  friend class SceneList;
  friend class Stage;

  const Bounds& Measured();

  StageLists lists;
  Bounds bounds;
  std::uint32_t poseRevision = 0;
  int stageIndex = -1;
};

}  // namespace engine
