/*
 * Translates figures given in shares of a square into calls of the painter. Path steps pass their
 * points through Place, which applies the square's position, its size and the mirroring, so a
 * figure needs to know none of them. The pen returns itself for chaining, but colours, width and
 * path live in the painter and outlast the pen.
 */
#include "ui/toolkit/figure_pen.h"

#include <algorithm>
#include <cmath>

namespace orvessa {
namespace {

constexpr float DegreesPerChord = 9;

}  // namespace

// An area of 60 by 40 gives a side of 40, and the square starts 10 units from the left edge.
FigurePen::FigurePen(Painter& painter, const Rect& area)
    : painter(painter), side(std::min(area.width, area.height)), corner(area.Center() - side / 2) {
  painter.roundCaps = true;
}

Vec2 FigurePen::Around(Vec2 center, float radius, float degrees) {
  const float angle = glm::radians(degrees);
  return center + radius * Vec2(std::cos(angle), std::sin(angle));
}

Vec2 FigurePen::Place(Vec2 point) const { return corner + side * Vec2(mirrored ? 1 - point.x : point.x, point.y); }

FigurePen& FigurePen::Width(float share, float least) {
  // On a side of 20 a share of .05 is 1 unit, so a `least` of 1.2 would win.
  painter.lineWidth = std::max(least, share * side);
  return *this;
}

FigurePen& FigurePen::StrokeColor(const Color& color) {
  painter.stroke = color;
  return *this;
}

FigurePen& FigurePen::FillColor(const Color& color) {
  painter.fill = color;
  return *this;
}

FigurePen& FigurePen::Mirror(bool on) {
  mirrored = on;
  return *this;
}

FigurePen& FigurePen::From(Vec2 point) { return Through({point}); }

// An empty list is allowed: it starts a path whose first point comes from a later step.
FigurePen& FigurePen::Through(Points points) {
  painter.Begin();
  return To(points);
}

FigurePen& FigurePen::To(Vec2 point) {
  painter.LineTo(Place(point));
  return *this;
}

FigurePen& FigurePen::To(Points points) {
  for (const Vec2& point : points) To(point);
  return *this;
}

FigurePen& FigurePen::Curve(Vec2 control1, Vec2 control2, Vec2 end) {
  painter.CurveTo(Place(control1), Place(control2), Place(end));
  return *this;
}

FigurePen& FigurePen::ArcTo(Vec2 center, Vec2 radii, float from, float to) {
  // A quarter turn gets 90 / 9 = 10 chords, hence 11 points. At least one chord is used, as the
  // count is a divisor below. If `to` is smaller than `from`, the arc runs backwards.
  const float chords = std::max(1.0f, std::ceil(std::abs(to - from) / DegreesPerChord));
  for (int i = 0; i <= static_cast<int>(chords); ++i)
    To(center + radii * Around({0, 0}, 1, std::lerp(from, to, static_cast<float>(i) / chords)));
  return *this;
}

FigurePen& FigurePen::Close() {
  painter.Close();
  return *this;
}

FigurePen& FigurePen::Fill() {
  painter.Fill();
  return *this;
}

FigurePen& FigurePen::Stroke() {
  painter.Stroke();
  return *this;
}

FigurePen& FigurePen::Arc(Vec2 center, float radius, float from, float to) {
  return Through({}).ArcTo(center, Vec2(radius), from, to).Stroke();
}

FigurePen& FigurePen::Ring(Vec2 center, float radius) {
  painter.Begin();
  painter.Circle(Place(center), radius * side);
  return Stroke();
}

FigurePen& FigurePen::Dot(Vec2 center, float radius) {
  painter.Begin();
  painter.Circle(Place(center), radius * side);
  return Fill();
}

FigurePen& FigurePen::Box(Vec2 topLeft, Vec2 bottomRight, float radius) {
  // Mirrors the centre and then steps back by half the size. Mirroring the corners themselves
  // would swap left and right: a box from .1 to .3 has its centre moved from .2 to .8 and starts
  // at .7.
  const Vec2 size = (bottomRight - topLeft) * side, origin = Place((topLeft + bottomRight) / 2.0f) - size / 2.0f;
  painter.Begin();
  painter.Rectangle({origin.x, origin.y, size.x, size.y}, radius * side);
  return *this;
}

}  // namespace orvessa
