#pragma once

#include <initializer_list>

#include "ui/base.h"

namespace orvessa {

// The colour of texts and signs.
inline constexpr Color Linen{0.945f, 0.922f, 0.875f, 1};

constexpr Color WithAlpha(Color color, float alpha) { return {color.r, color.g, color.b, alpha}; }

// Draws a figure into the largest square in the middle of a rectangle. Points and radii are shares of the square's
// side, y runs down, and angles are degrees, clockwise from the right. Lines have round ends.
class FigurePen {
 public:
  using Points = std::initializer_list<Vec2>;

  FigurePen(Painter& painter, const Rect& area);

  float Side() const { return side; }

  // Settings of the pen; each applies until it is set again. A line is never thinner than `least` units.
  FigurePen& Width(float share, float least);
  FigurePen& StrokeColor(const Color& color);
  FigurePen& FillColor(const Color& color);
  FigurePen& Ink(const Color& color) { return StrokeColor(color).FillColor(color); }
  FigurePen& Mirror(bool on);

  // Steps of a path. From and Through begin a new one; it survives Fill and Stroke.
  FigurePen& From(Vec2 point);
  FigurePen& Through(Points points);
  FigurePen& To(Vec2 point);
  FigurePen& To(Points points);
  FigurePen& Curve(Vec2 control1, Vec2 control2, Vec2 end);
  FigurePen& ArcTo(Vec2 center, Vec2 radii, float from, float to);
  FigurePen& Close();
  FigurePen& Fill();
  FigurePen& Stroke();

  // Whole shapes.
  FigurePen& Line(Points points) { return Through(points).Stroke(); }
  FigurePen& Outline(Points points) { return Through(points).Close().Stroke(); }
  FigurePen& Polygon(Points points) { return Through(points).Close().Fill(); }
  FigurePen& Arc(Vec2 center, float radius, float from, float to);
  FigurePen& Ring(Vec2 center, float radius);
  FigurePen& Dot(Vec2 center, float radius);
  // Adds only the path, without drawing it.
  FigurePen& Box(Vec2 topLeft, Vec2 bottomRight, float radius = 0);

  static Vec2 Around(Vec2 center, float radius, float degrees);

 private:
  Vec2 Place(Vec2 point) const;

  Painter& painter;
  float side;
  Vec2 corner;
  bool mirrored = false;
};

}  // namespace orvessa
