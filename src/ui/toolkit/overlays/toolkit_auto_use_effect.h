#pragma once

#include "ui/toolkit/overlays/overlay.h"

namespace orvessa {

// A green frame with a comet running round it: what lies in this cell is used automatically.
class ToolkitAutoUseEffect : public LoopingOverlay {
 public:
  explicit ToolkitAutoUseEffect(std::function<bool()> active);

 private:
  void DrawPhase(Painter& painter, float phase) const override;
};

}  // namespace orvessa
