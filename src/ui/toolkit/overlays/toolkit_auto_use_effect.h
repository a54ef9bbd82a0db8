#pragma once

#include "ui/toolkit/overlays/overlay.h"

namespace orvessa {

// A green frame with a comet running round it: marks a cell whose content is used automatically.
class ToolkitAutoUseEffect : public LoopingOverlay {
 public:
  explicit ToolkitAutoUseEffect(std::function<bool()> active);

 private:
  void DrawPhase(Painter& painter, float phase) const override;
};

}  // namespace orvessa
