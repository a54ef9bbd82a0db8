#pragma once

#include <optional>

#include "ui/toolkit/overlays/overlay.h"

namespace orvessa {

// Shades a button in proportion to its remaining cooldown, and glows for a moment when that is over.
class ToolkitCooldownClock : public Overlay {
 public:
  explicit ToolkitCooldownClock(bool round = false);

  // `left` is the remaining share, from 1 to 0. Repaints only for every half degree of the hand, however often it is
  // called.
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
