/*
 * Draws a faint ring with a stronger arc over it and turns the whole element by 18 degrees every
 * 0.04 seconds, a full turn in 0.8 seconds; a new `--spinner-color` causes a repaint.
 */
#include "ui/toolkit/toolkit_spinner.h"

#include <algorithm>
#include <cmath>

#include "ui/toolkit/figure_pen.h"

namespace orvessa {
namespace {

constexpr double TickSeconds = 0.04;
constexpr float DegreesPerTick = 18;
constexpr float LineShare = 0.12f, ThinnestLine = 1.5f, TrackAlpha = 0.22f;

}  // namespace

ToolkitSpinner::ToolkitSpinner() {
  AddClass("spinner");
  SetPickable(false);
  Every(TickSeconds, [this] { Spin(); }, TickSeconds);
  On<StylesResolved>([this] { TakeStyles(); });
  SetPainter([this](Painter& painter) { Draw(painter); });
}

// Turns the element instead of drawing it again, which costs no painting.
void ToolkitSpinner::Spin() {
  if (!IsVisible() || !(LayoutRect().width > 0)) return;
  angle = std::fmod(angle + DegreesPerTick, 360.0f);
  Set(style::Rotate, angle);
}

void ToolkitSpinner::TakeStyles() {
  const Color wanted = CustomColor("--spinner-color").value_or(color);
  if (wanted == color) return;
  color = wanted;
  Repaint();
}

void ToolkitSpinner::Draw(Painter& painter) const {
  FigurePen pen(painter, ContentRect());
  if (pen.Side() <= 0) return;
  pen.Width(LineShare, ThinnestLine);
  // Width comes first, as it sets the line width that is read here. A 2.4 pixel line in a 20 pixel
  // box gives 0.5 - 0.12 = 0.38, which keeps the stroke inside the box.
  const float radius = std::max(0.0f, 0.5f - painter.lineWidth / pen.Side());
  pen.StrokeColor(WithAlpha(color, color.a * TrackAlpha)).Ring({0.5f, 0.5f}, radius);
  pen.StrokeColor(color).Arc({0.5f, 0.5f}, radius, -90, 160);
}

}  // namespace orvessa
