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
  // For this time after a change of level the main camera draws both levels, with the value _DetailFade: above 0 it is
  // the share of pixels that the new level shows, below 0 the share that the old level has lost. The shader has to
  // discard the other pixels.
  float fadeSeconds = 0;

 private:
  friend class SceneList;
  friend class Stage;
  friend class StillGroup;

  struct Fade {
    std::optional<int> from, to;
    double began = 0;
    std::uint64_t view = 0;  // the last view in which the main camera had the group in sight
  };

  void Enter(StageLists& into);
  Bounds WorldBounds() const;
  std::optional<int> LevelFor(const Camera& camera, const Bounds& box) const;

  Fade fade;
  StageLists* lists = nullptr;
  int stageIndex = -1;
  Bounds stillBounds{};  // bounds while the group is part of a still group
};

}  // namespace engine
