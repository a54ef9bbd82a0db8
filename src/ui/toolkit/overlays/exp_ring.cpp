/*
 * Strokes a rounded rectangle twice from the same tracing: once all the way round in the track
 * colour, then as far as the value in the fill colour on top. Setting a value or resolving styles
 * only stores the result and asks for a repaint, and the next draw computes the outline afresh
 * from the content rectangle.
 */
#include "ui/toolkit/overlays/exp_ring.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "ui/toolkit/figure_pen.h"

namespace orvessa {
namespace {

constexpr int CornerSteps = 6;
constexpr float SmallestChange = 0.001f, ThinnestLine = 0.5f;

// The corners are drawn as chords, but their length is counted as arcs, so a share of 1 always gets back to the start.
void TraceShare(Painter& painter, const Rect& path, float radius, float share) {
  // The length still to be drawn. A path of 100 by 40 with radius 4 measures about 273, so a share
  // of 0.5 leaves about 137.
  float budget = share * (2 * std::numbers::pi_v<float> * radius + 2 * (path.width + path.height - 4 * radius));
  const Vec2 start{path.Center().x, path.y};
  Vec2 at = start;
  const auto walkTo = [&](Vec2 point) {
    const float length = glm::distance(at, point);
    // Skipping points of no length avoids a division by zero, for example at a radius of 0, where
    // the steps of a corner coincide.
    if (budget <= 0 || length == 0) return;
    at = glm::mix(at, point, std::min(budget / length, 1.0f));
    budget -= length;
    painter.LineTo(at);
  };

  painter.Begin();
  painter.MoveTo(start);
  float from = -90;
  for (const Vec2& corner : {Vec2(1, -1), Vec2(1, 1), Vec2(-1, 1), Vec2(-1, -1)}) {
    const Vec2 center = path.Center() + corner * (path.Size() / 2.0f - radius);
    for (int step = 0; step <= CornerSteps; ++step)
      walkTo(FigurePen::Around(center, radius, from + 90.0f * static_cast<float>(step) / CornerSteps));
    from += 90;
  }
  walkTo(start);
  if (share >= 1) painter.Close();
}

}  // namespace

ExpRing::ExpRing() : Overlay("hero-exp") {
  AddClass("hero-exp");
  On<StylesResolved>([this] { Resolve(); });
}

void ExpRing::SetValue(float share) {
  // Written as `share > 0` so that NaN also becomes 0.
  share = share > 0 ? std::min(share, 1.0f) : 0;
  // Compares with the last accepted value, so small changes add up until they are drawn.
  if (std::abs(share - value) < SmallestChange) return;
  value = share;
  Repaint();
}

void ExpRing::Resolve() {
  fill = CustomColor("--exp-color").value_or(fill);
  track = CustomColor("--exp-track-color").value_or(track);
  width = std::max(ThinnestLine, CustomNumber("--exp-width").value_or(width));
  radius = std::max(0.0f, CustomNumber("--exp-radius").value_or(radius));
  Repaint();
}

void ExpRing::Draw(Painter& painter) const {
  const Rect area = ContentRect();
  // Half the line lies on each side of the path, so this inset keeps it within the content.
  const Rect path{area.x + width / 2, area.y + width / 2, area.width - width, area.height - width};
  if (path.width <= 1 || path.height <= 1) return;
  painter.lineWidth = width;
  for (const auto& [color, share] : {std::pair(track, 1.0f), std::pair(fill, value)}) {
    if (color.a <= 0 || share <= 0) continue;
    TraceShare(painter, path, std::min({radius, path.width / 2, path.height / 2}), share);
    painter.stroke = color;
    painter.Stroke();
  }
}

}  // namespace orvessa
