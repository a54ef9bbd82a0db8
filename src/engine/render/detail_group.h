#pragma once

#include <optional>
#include <vector>

#include "engine/render/renderer.h"

namespace engine {

class Camera;

// Shows one of several sets of renderers, by how large they appear to the camera that draws.
class DetailGroup : public Component {
 public:
  struct Level {
    float lowestHeight;  // as a share of the picture's height
    std::vector<Ref<Renderer>> renderers;
  };

  std::optional<int> LevelFor(const Camera& camera) const;  // nothing: too small for any
  Component* CloneTo(SceneObject& target, const CloneMap& map) const override;
  void OnEnable() final;
  void OnDisable() final;

  std::vector<Level> levels;
  std::optional<int> forced;

 private:
  friend class SceneList;
  friend class Stage;
  friend class StillGroup;

  void Enter(StageLists& into);
  Bounds WorldBounds() const;
  std::optional<int> LevelFor(const Camera& camera, const Bounds& box) const;

  StageLists* lists = nullptr;
  int stageIndex = -1;
  Bounds stillBounds{};  // while it is in a still group
};

}  // namespace engine
