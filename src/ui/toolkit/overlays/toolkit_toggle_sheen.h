#pragma once

#include "ui/toolkit/overlays/overlay.h"

namespace orvessa {

// A band of light that sweeps over a control that is switched on.
class ToolkitToggleSheen : public LoopingOverlay {
 public:
  explicit ToolkitToggleSheen(std::function<bool()> active);

 private:
  void DrawPhase(Painter& painter, float phase) const override;
};

}  // namespace orvessa
