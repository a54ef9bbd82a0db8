#pragma once

#include <optional>

#include "ui/toolkit/overlays/overlay.h"

namespace orvessa {

// Shades the part of a button whose cooldown is still to run, and glows for a moment when that is over.
class ToolkitCooldownClock : public Overlay {
 public:
  explicit ToolkitCooldownClock(bool round = false);

  // The share that is left, from 1 to 0. It repaints for every half degree of the hand, however often it is called.
  void Show(float left);

 private:
  void Draw(Painter& painter) const override;
  void DrawShade(Painter& painter, const Rect& area) const;
  void DrawGlow(Painter& painter, const Rect& area) const;
  float GlowProgress() const;

  bool round;
  Timer glowTick;
  float remaining = 0;
  std::optional<double> glowStart;
};

}  // namespace orvessa
