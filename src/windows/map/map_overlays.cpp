/*
 * Paints the player's arrow, the route and the destination marker with vector paths.
 * MapRouteLine::Set stores the points with their running distances, and the painters later turn a
 * distance into a place on the line through Locate. Movement comes from the engine's frame time,
 * not from stored state: timers only ask for repaints, and they pause when there is nothing to
 * animate. The small helpers leave their path in the painter, so a Stroke right after a Disc or
 * Polygon outlines that same shape.
 */
#include "windows/map/map_overlays.h"

#include <algorithm>

#include "engine/engine.h"

namespace orvessa {
namespace {

constexpr Color Cyan{0.36f, 0.88f, 1, 1}, Gold{1, 0.8f, 0.32f, 1}, Casing{0.01f, 0.05f, 0.08f, 0.78f};

void Fill(Painter& painter, const Color& color) {
  painter.fill = color;
  painter.Fill();
}

void Stroke(Painter& painter, const Color& color, float width) {
  painter.stroke = color;
  painter.lineWidth = width;
  painter.Stroke();
}

void Disc(Painter& painter, Vec2 center, float radius, const Color& color) {
  painter.Begin();
  painter.Circle(center, radius);
  Fill(painter, color);
}

// The corners are measured in `unit`s from `origin`.
void Polygon(Painter& painter, Vec2 origin, float unit, std::initializer_list<Vec2> corners, const Color& color) {
  painter.Begin();
  for (const Vec2& corner : corners)
    &corner == corners.begin() ? painter.MoveTo(origin + corner * unit) : painter.LineTo(origin + corner * unit);
  painter.Close();
  Fill(painter, color);
}

Element& Overlay(Element& element, std::string_view name) {
  element.SetName(name);
  element.SetPickable(false);
  return element.Set(style::Position, Position::Absolute);
}

void DrawArrow(Painter& painter, float size) {
  Disc(painter, Vec2(size / 2), 0.48f * size, {1, 0.82f, 0.3f, 0.24f});
  Polygon(painter, {}, size, {{0.5f, 0.06f}, {0.84f, 0.88f}, {0.5f, 0.68f}, {0.16f, 0.88f}}, {1, 0.8f, 0.2f, 1});
  // This outlines the arrow filled just above, so it must come before the next polygon replaces
  // the path. Size 12 gets the minimum width of 1.2, size 30 gets 2.1.
  Stroke(painter, {0.12f, 0.07f, 0, 0.95f}, std::max(1.2f, 0.07f * size));
  Polygon(painter, {}, size, {{0.5f, 0.15f}, {0.5f, 0.65f}, {0.25f, 0.79f}}, {1, 0.95f, 0.72f, 1});
}

constexpr float MarkerSize = 64;

void DrawDestination(Painter& painter) {
  constexpr double PulseSeconds = 1.6;
  constexpr float LineWidth = 2.4f, Diamond = 0.075f * MarkerSize;
  const Vec2 center(MarkerSize / 2);
  // Two rings run half a period apart. At 0.4 s the first has grown by 0.25 and the second by
  // 0.75. The greatest radius is 0.47 of the size, about 30 of the 32 available, so the stroke
  // still fits inside the element.
  for (const double offset : {0.0, 0.5}) {
    const auto grown = float(std::fmod(offset + Engine::Current().frame.now / PulseSeconds, 1.0));
    painter.Begin();
    painter.Circle(center, MarkerSize * (0.14f + 0.33f * grown));
    Stroke(painter, {Gold.r, Gold.g, Gold.b, (1 - grown) * (1 - grown) * 0.85f}, LineWidth);
  }
  Disc(painter, center, 0.24f * MarkerSize, {Gold.r, Gold.g, Gold.b, 0.22f});
  Disc(painter, center, 0.17f * MarkerSize, {0, 0, 0, 0.4f});
  Disc(painter, center, 0.135f * MarkerSize, {0.07f, 0.06f, 0.03f, 0.9f});
  // Outlines the last and smallest disc, whose path is still current.
  Stroke(painter, {1, 1, 1, 0.96f}, LineWidth);
  Polygon(painter, center, Diamond, {{0, -1}, {1, 0}, {0, 1}, {-1, 0}}, Gold);
  // Covers the upper half of the diamond with a lighter colour.
  Polygon(painter, center, Diamond, {{0, -1}, {1, 0}, {-1, 0}}, {1, 0.95f, 0.75f, 1});
}

}  // namespace

MapPlayerArrow::MapPlayerArrow(float size) {
  Overlay(*this, "map-player-arrow").Set(style::Width, size).Set(style::Height, size);
  SetPainter([size](Painter& painter) { DrawArrow(painter, size); });
}

// The line is split in two so that the timer repaints only the moving marks, about 30 times a
// second, while the costlier body is painted again only when Set accepts a change. The timer
// starts paused, as there are no points yet.
MapRouteLine::MapRouteLine() : body(Add()), flow(Add()) {
  constexpr double FlowRepaintSeconds = 0.033;
  Overlay(*this, "full-map-route").Set(style::Inset, 0);
  Overlay(*body, "full-map-route-body").Set(style::Inset, 0).SetPainter([this](Painter& p) { DrawBody(p); });
  Overlay(*flow, "full-map-route-flow").Set(style::Inset, 0).SetPainter([this](Painter& p) { DrawFlow(p); });
  tick = Every(FlowRepaintSeconds, [this] { flow->Repaint(); });
  tick.Pause();
}

// `way` must not be a view of this object's own points, because `assign` overwrites them while
// reading.
void MapRouteLine::Set(std::span<const Vec2> way, bool isDashed) {
  constexpr float Epsilon = 0.25f;
  const auto isNear = [](Vec2 a, Vec2 b) { return glm::distance(a, b) <= Epsilon; };
  // The comparison is with the points last accepted, so slow drift is not lost: it is taken over
  // once a point is more than 0.25 away.
  if (isDashed == dashed && std::ranges::equal(way, points, isNear)) return;
  dashed = isDashed;
  points.assign(way.begin(), way.end());
  distance.assign(points.size(), 0);
  // The points (0, 0), (30, 40) and (30, 100) get the distances 0, 50 and 110.
  for (std::size_t i = 1; i < points.size(); ++i) distance[i] = distance[i - 1] + glm::distance(way[i - 1], way[i]);
  body->Repaint();
  flow->Repaint();
  points.size() >= 2 ? tick.Resume() : tick.Pause();
}

// Needs two points or more, a `segment` that starts at 1, and calls with rising `at`, since the
// search never goes back. With the distances 0, 50 and 110 from the example in Set, 80 moves
// `segment` to 2 and lies halfway along that leg: (30, 70), direction (0, 1).
MapRouteLine::Place MapRouteLine::Locate(float at, std::size_t& segment) const {
  constexpr float NoLength = 0.001f;
  while (segment + 1 < points.size() && at > distance[segment]) ++segment;
  const Vec2 from = points[segment - 1], leg = points[segment] - from;
  const float length = distance[segment] - distance[segment - 1];
  // Points that coincide would lead to a division by zero, so such a leg gets a fixed direction.
  if (length <= NoLength) return {from, {1, 0}};
  return {from + leg * std::clamp((at - distance[segment - 1]) / length, 0.0f, 1.0f), leg / length};
}

// One path is stroked several times from wide to narrow, so each stroke leaves the rim of the one
// before visible. A dashed route keeps only the glow, and DrawFlow adds its dashes on top.
void MapRouteLine::DrawBody(Painter& painter) const {
  constexpr float GlowWidth = 17, GlowInnerWidth = 11, CasingWidth = 8.5f, CoreWidth = 4.6f, HighlightWidth = 1.3f;
  constexpr Color Between{(Cyan.r + Gold.r) / 2, (Cyan.g + Gold.g) / 2, (Cyan.b + Gold.b) / 2, 1};
  constexpr Painter::Stop CoreGradient[] = {{0, Cyan}, {0.6f, Between}, {1, Gold}};
  if (points.size() < 2) return;
  painter.roundCaps = true;
  painter.Begin();
  painter.MoveTo(points.front());
  for (const Vec2& point : Points().subspan(1)) painter.LineTo(point);
  Stroke(painter, {Cyan.r, Cyan.g, Cyan.b, 0.13f}, GlowWidth);
  Stroke(painter, {0.5f, 0.92f, 1, 0.2f}, GlowInnerWidth);
  if (dashed) return;
  Stroke(painter, Casing, CasingWidth);
  painter.lineWidth = CoreWidth;
  painter.Stroke(CoreGradient);
  Stroke(painter, {1, 1, 1, 0.32f}, HighlightWidth);
}

void MapRouteLine::DrawFlow(Painter& painter) const {
  constexpr double FlowPixelsPerSecond = 46;
  if (points.size() < 2 || distance.back() < 1) return;
  const double phase = Engine::Current().frame.now * FlowPixelsPerSecond;
  painter.roundCaps = true;
  painter.Begin();
  // Either way, all marks are gathered in one path and stroked twice, first wide and dark, then
  // narrow and light, which gives them an edge.
  if (dashed) {
    AddDashes(painter, phase);
    Stroke(painter, Casing, 7);
    Stroke(painter, Cyan, 4);
  } else {
    AddChevrons(painter, phase);
    Stroke(painter, {Casing.r, Casing.g, Casing.b, 0.55f}, 3.6f);
    Stroke(painter, {1, 1, 1, 0.95f}, 1.8f);
  }
}

void MapRouteLine::AddDashes(Painter& painter, double phase) const {
  constexpr float Dash = 11, Gap = 8, ShortestDash = 0.5f;
  std::size_t segment = 1;
  // Starting up to one period before the route lets dashes slide in at its beginning. At phase 15
  // the first dash spans -4 to 7 and is cut to 0 to 7.
  for (auto start = float(std::fmod(phase, Dash + Gap)) - Dash - Gap; start < distance.back(); start += Dash + Gap) {
    const float from = std::max(start, 0.0f), to = std::min(start + Dash, distance.back());
    if (to - from < ShortestDash) continue;
    painter.MoveTo(Locate(from, segment).point);
    // Adds the corners inside the dash so that it bends with the route: with a corner at 50, a
    // dash from 45 to 56 passes through it. `to` never exceeds the last distance, which ends the
    // loop.
    for (std::size_t corner = segment; distance[corner] < to; ++corner) painter.LineTo(points[corner]);
    painter.LineTo(Locate(to, segment).point);
  }
}

void MapRouteLine::AddChevrons(Painter& painter, double phase) const {
  constexpr float ChevronSpacing = 30, ChevronSize = 4.2f, StartClear = 16, EndClear = 20;
  constexpr int MaxChevrons = 400;
  std::size_t segment = 1;
  auto at = float(std::fmod(phase, ChevronSpacing)) + StartClear;
  // On a route of 110 at phase 0, chevrons stand at 16, 46 and 76; the next, at 106, would come
  // within 20 of the end.
  for (int count = 0; count < MaxChevrons && at < distance.back() - EndClear; ++count, at += ChevronSpacing) {
    const auto [point, direction] = Locate(at, segment);
    // `across` is `along` turned by a right angle; the arms start on either side of the line and
    // meet at the tip ahead.
    const Vec2 along = direction * ChevronSize, across(-along.y, along.x);
    painter.MoveTo(point - 0.4f * along + across);
    painter.LineTo(point + 0.6f * along);
    painter.LineTo(point - 0.4f * along - across);
  }
}

MapDestinationMarker::MapDestinationMarker() {
  constexpr double PulseRepaintSeconds = 0.05;
  Overlay(*this, "full-map-destination").Set(style::Width, MarkerSize).Set(style::Height, MarkerSize);
  SetPainter(DrawDestination);
  pulse = Every(PulseRepaintSeconds, [this] { Repaint(); });
  // Begins hidden, which also pauses the timer just started.
  ShowAt({});
}

void MapDestinationMarker::ShowAt(std::optional<Vec2> center) {
  Show(center.has_value());
  if (!center) return pulse.Pause();
  pulse.Resume();
  // The translation refers to the top left corner, hence half the size is taken off.
  Set(style::Translate, {center->x - MarkerSize / 2, center->y - MarkerSize / 2});
}

}  // namespace orvessa
