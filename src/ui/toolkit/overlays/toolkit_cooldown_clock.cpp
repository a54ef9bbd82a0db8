/*
 * Paints the remaining share as a dark sector that shrinks clockwise, with a thin line at its
 * moving edge, and a fading ring after it ends. `Show` stores the rounded share and, on reaching
 * 0, starts the glow's timer; drawing reads both the share and the glow's progress. Round and
 * rectangular buttons differ just in how the outlines are traced.
 */
#include "ui/toolkit/overlays/toolkit_cooldown_clock.h"

#include <algorithm>
#include <cmath>

#include "engine/engine.h"
#include "ui/toolkit/figure_pen.h"

namespace orvessa {
namespace {

constexpr float Steps = 720;
constexpr double GlowSeconds = 1.1, GlowStepSeconds = 0.033;
constexpr Color Shade{0, 0, 0, 0.62f}, Glow = Linen, Hand = WithAlpha(Linen, 0.55f);

struct GlowRing {
  float inset, width, alpha;
};
constexpr GlowRing GlowRings[] = {{0.75f, 1.5f, 0.85f}, {2.25f, 2, 0.45f}, {3.75f, 2, 0.2f}};

float RadiusIn(const Rect& area) { return std::min(area.width, area.height) / 2; }

// Returns the point where a hand at this angle leaves the rectangle. Here and below, degrees count clockwise from
// straight up.
Vec2 Edge(const Rect& area, float degrees) {
  // The larger share belongs to the side that is hit first, and dividing by it ends the hand
  // there. In an area of 40 by 20, 90 degrees gives shares 0.05 and 0, so the point lies 20 to the
  // right of the centre.
  const Vec2 way = FigurePen::Around({0, 0}, 1, degrees - 90), share = glm::abs(way) / (area.Size() / 2.0f);
  return area.Center() + way / std::max(share.x, share.y);
}

void TraceRestOfRectangle(Painter& painter, const Rect& area, float hand) {
  // The angle of the top right corner, 45 degrees in a square; the others follow by symmetry. With
  // the hand at 100 the outline then passes 135, 225, 315 and ends at the top, 360.
  const float first = glm::degrees(std::atan2(area.width, area.height));
  painter.LineTo(Edge(area, hand));
  for (const float corner : {first, 180 - first, 180 + first, 360 - first, 360.0f})
    if (corner > hand) painter.LineTo(Edge(area, corner));
}

}  // namespace

ToolkitCooldownClock::ToolkitCooldownClock(bool round) : Overlay("cooldown-clock"), round(round) {
  glowTick = Every(GlowStepSeconds, [this] {
    // Also repaints on the last tick, which clears what is left of the glow.
    Repaint();
    if (GlowProgress() < 1) return;
    glowStart.reset();
    glowTick.Pause();
  });
  glowTick.Pause();
}

void ToolkitCooldownClock::Show(float left) {
  // Rounding makes the comparison below exact: 0.5004 becomes 360 / 720. A share under half a step
  // becomes 0 and already counts as over.
  left = left > 0 ? std::nearbyint(std::min(left, 1.0f) * Steps) / Steps : 0;
  if (left == remaining) return;
  // The share was above 0 until now, so a clock that starts at 0 does not glow.
  if (left == 0 && GetPanel()) {
    glowStart = Engine::Current().frame.now;
    glowTick.Resume();
  }
  remaining = left;
  Repaint();
}

float ToolkitCooldownClock::GlowProgress() const {
  return glowStart ? static_cast<float>((Engine::Current().frame.now - *glowStart) / GlowSeconds) : 1;
}

void ToolkitCooldownClock::Draw(Painter& painter) const {
  const Rect area = ContentRect();
  if (area.width <= 2 || area.height <= 2) return;
  if (remaining > 0) DrawShade(painter, area);
  if (GlowProgress() < 1) DrawGlow(painter, area);
}

void ToolkitCooldownClock::DrawShade(Painter& painter, const Rect& area) const {
  // With a quarter remaining the hand stands at 270 degrees, and the shade covers the rest up to
  // 360.
  const float hand = (1 - remaining) * 360;
  painter.fill = Shade;
  // A full shade has no hand: its outline leaves out the centre, where its soft edges would show as a seam.
  if (remaining < 1) painter.MoveTo(area.Center());
  if (round)
    painter.Arc(area.Center(), RadiusIn(area), hand - 90, 270);
  else
    TraceRestOfRectangle(painter, area, hand);
  painter.Fill();
  if (remaining >= 1) return;

  painter.Begin();
  painter.MoveTo(area.Center());
  painter.LineTo(round ? FigurePen::Around(area.Center(), RadiusIn(area), hand - 90) : Edge(area, hand));
  painter.stroke = Hand;
  painter.lineWidth = 1;
  painter.Stroke();
}

void ToolkitCooldownClock::DrawGlow(Painter& painter, const Rect& area) const {
  // The root makes the glow rise fast and fade slowly: it peaks at a quarter of its time.
  const float strength = std::sin(glm::radians(180 * std::sqrt(GlowProgress())));
  for (const GlowRing& ring : GlowRings) {
    // The insets grow along the table, so once one does not fit, the later ones do not either.
    if (ring.inset >= RadiusIn(area)) break;
    painter.Begin();
    if (round)
      painter.Circle(area.Center(), RadiusIn(area) - ring.inset);
    else
      TraceFrame(painter, area, ring.inset);
    painter.stroke = WithAlpha(Glow, strength * ring.alpha);
    painter.lineWidth = ring.width;
    painter.Stroke();
  }
}

}  // namespace orvessa
