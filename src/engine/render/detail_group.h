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
  friend class Stage;
  int stageIndex = -1;
};

}  // namespace engine
