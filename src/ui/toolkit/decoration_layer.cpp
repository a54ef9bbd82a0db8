/*
 * Paints a surface's sheen as stacked colour bands and then, for some kinds, an edge over it. The
 * kind given at construction selects the bands and the edge, and the resolved styles supply the
 * edge colour and the corner radius. Draw works out the area and passes it to the helpers, which
 * keep no state of their own.
 */
#include "ui/toolkit/decoration_layer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

namespace orvessa {
namespace {

constexpr float Inset = 1, EdgeWidth = 0.65f, InnerBracketWidth = 0.45f, RingInset = 2;

// `from` and `to` are shares of the height.
struct Band {
  float from, to;
  Color top, bottom;
};

constexpr Color White(float alpha) { return {1, 1, 1, alpha}; }
constexpr Color Black(float alpha) { return {0, 0, 0, alpha}; }

// The bands of a list follow each other without a gap from 0 to 1, and neighbours share the colour
// at their border, except where the meter turns from light to dark at 0.48.
constexpr Band MeterBands[] = {{0, 0.22f, White(0.33f), White(0.1f)},
                               {0.22f, 0.48f, White(0.1f), Transparent},
                               {0.48f, 1, Black(0.03f), Black(0.34f)}};
constexpr Band ControlBands[] = {{0, 0.46f, White(0.055f), Transparent}, {0.46f, 1, Transparent, Black(0.13f)}};
constexpr Band SurfaceBands[] = {{0, 0.46f, White(0.035f), Transparent}, {0.46f, 1, Transparent, Black(0.08f)}};

std::span<const Band> BandsOf(std::string_view kind) {
  if (kind == "meter") return MeterBands;
  return kind == "control" ? ControlBands : SurfaceBands;
}

Color Mix(const Color& a, const Color& b, float share) {
  return {std::lerp(a.r, b.r, share), std::lerp(a.g, b.g, share), std::lerp(a.b, b.b, share),
          std::lerp(a.a, b.a, share)};
}

// Draws the band as a stack of strips, which are many and narrow where the corners cut into it.
void DrawBand(Painter& painter, const Rect& area, float radius, const Band& band) {
  constexpr int CornerSteps = 8;
  constexpr std::array<std::uint32_t, 6> Quad{0, 1, 2, 2, 3, 0};
  const float top = area.height * band.from, bottom = area.height * band.to;
  const auto vertex = [&](float y, bool right) {
    // How far this height reaches into a rounded corner, from either end. With a radius of 10 and
    // y = 2 it is 8, so the side moves in by 10 - sqrt(100 - 64) = 4; from y = 10 inwards the cut
    // is 0.
    const float intoCorner = std::max(0.0f, radius - std::min(y, area.height - y));
    const float cut = radius - std::sqrt(std::max(0.0f, radius * radius - intoCorner * intoCorner));
    return DrawVertex{.position = {right ? area.MaxX() - cut : area.x + cut, area.y + y},
                      .color = Pack(Mix(band.top, band.bottom, (y - top) / (bottom - top)))};
  };
  float reached = top;
  const auto stripTo = [&](float y) {
    y = std::min(y, bottom);
    // Skips heights above the band or already drawn. It also keeps the division in `vertex` from
    // meeting an empty band, since a strip is drawn only if `bottom` is greater than `top`.
    if (y <= reached) return;
    painter.Triangles(std::array{vertex(reached, false), vertex(reached, true), vertex(y, true), vertex(y, false)},
                      Quad);
    reached = y;
  };
  // Heights at equal angles of the corner's arc, which lie closest together near the edge: a
  // radius of 10 gives about 0.19 for step 1, 2.93 for step 4 and 10 for step 8.
  const auto depth = [&](int step) {
    return radius * (1 - std::cos(glm::radians(90.0f * static_cast<float>(step) / CornerSteps)));
  };
  for (int step = 1; step <= CornerSteps; ++step) stripTo(depth(step));
  // The first call spans the straight middle, and step 0 reaches the full height, so each band is
  // completed. With a radius of 0 one strip covers it all.
  for (int step = CornerSteps; step >= 0; --step) stripTo(area.height - depth(step));
}

void DrawRing(Painter& painter, const Rect& area, bool withMarks) {
  const float radius = std::min(area.width, area.height) / 2 - RingInset;
  if (radius <= 0) return;
  painter.Begin();
  painter.Circle(area.Center(), radius);
  painter.Stroke();
  if (!withMarks) return;
  for (const Vec2& out : {Vec2(1, 0), Vec2(0, 1), Vec2(-1, 0), Vec2(0, -1)}) {
    // Each mark is a small kite across the ring, reaching 2 units outwards and 3 inwards from a
    // point just inside the line.
    const Vec2 anchor = area.Center() + (radius - 0.5f) * out, along(-out.y, out.x);
    painter.Begin();
    for (const Vec2& offset : {2.0f * out, 1.6f * along, -3.0f * out, -1.6f * along}) painter.LineTo(anchor + offset);
    painter.Fill();
  }
}

void DrawBrackets(Painter& painter, const Rect& area) {
  // The arms take 24% of the shorter side, at most 14 units: a side of 40 gives 9.6.
  const float arm = std::min(14.0f, 0.24f * std::min(area.width, area.height));
  for (const Vec2& corner : {Vec2(0, 0), Vec2(1, 0), Vec2(0, 1), Vec2(1, 1)}) {
    const auto at = [&](float x, float y) {
      // Measures x and y inwards from the given corner, so one set of points serves all four. At
      // the top right of an area 100 wide, at(2, 7) has the x of 98.
      return area.Position() + corner * area.Size() + (1.0f - 2.0f * corner) * Vec2(x, y);
    };
    painter.lineWidth = EdgeWidth;
    painter.Begin();
    painter.MoveTo(at(2, arm));
    painter.LineTo(at(2, 7));
    painter.CurveTo(at(2, 3), at(3, 2), at(7, 2));
    painter.LineTo(at(arm, 2));
    painter.Stroke();
    painter.lineWidth = InnerBracketWidth;
    painter.Begin();
    painter.MoveTo(at(4, arm - 2));
    painter.CurveTo(at(6, 5), at(6, 5), at(arm - 2, 4));
    painter.Stroke();
  }
}

}  // namespace

DecorationLayer::DecorationLayer(std::string_view kind) : kind(kind) {
  SetPickable(false);
  AddClass("surface-decoration");
  Set(style::Position, Position::Absolute).Set(style::Inset, Inset);
  On<StylesResolved>([this] {
    // Without the property the colour stays as it was, at first the default of the field.
    edge = CustomColor("--edge-color").value_or(edge);
    Repaint();
  });
  SetPainter([this](Painter& painter) { Draw(painter); });
}

// Returns the corner radius of the surface, less this layer's distance from the surface's edge.
float DecorationLayer::CornerRadius(const Rect& area) const {
  const float largest = std::min(area.width, area.height) / 2;
  if (IsRound()) return largest;
  const Length outer = Parent()->Resolved(style::BorderRadius);
  // A percentage refers to the surface, which is one inset larger on each side. For a surface of
  // 40 units, 50% is 50 / 50 * (19 + 1) = 20, and 19 after the inset.
  const float units = outer.unit == Length::Percent ? outer.value / 50 * (largest + Inset) : outer.value;
  return std::clamp(units - Inset, 0.0f, largest);
}

void DecorationLayer::Draw(Painter& painter) const {
  const Rect area = ContentRect();
  if (area.width < 1 || area.height < 1) return;
  for (const Band& band : BandsOf(kind)) DrawBand(painter, area, CornerRadius(area), band);
  // The sheen is already painted here; these kinds, and a fully transparent edge, end with it.
  if (edge.a <= 0 || kind == "meter" || kind == "control" || kind == "game-window") return;

  painter.roundCaps = true;
  painter.stroke = painter.fill = edge;
  painter.lineWidth = EdgeWidth;
  if (IsRound())
    DrawRing(painter, area, kind == "attack");
  else
    DrawBrackets(painter, area);
}

}  // namespace orvessa
