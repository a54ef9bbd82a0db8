#pragma once

#include "ui/toolkit/overlays/overlay.h"

namespace orvessa {

// The hero's experience: a line that runs clockwise round the badge of his level, from the middle of its top.
// Styled by `--exp-color`, `--exp-track-color`, `--exp-width` and `--exp-radius`.
class ExpRing : public Overlay {
 public:
  ExpRing();

  // From 0 to 1; -1 until it is set.
  float Value() const { return value; }
  // Ignores a change below a thousandth.
  void SetValue(float share);

 private:
  void Resolve();
  void Draw(Painter& painter) const override;

  Color fill{0.33f, 0.86f, 0.36f, 1}, track = Transparent;
  float width = 2, radius = 4, value = -1;
};

}  // namespace orvessa
