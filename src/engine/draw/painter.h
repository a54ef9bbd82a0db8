#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/render/draw_list.h"

namespace engine {

// Turns paths, boxes and pictures into triangles with soft edges. Works in the units of the painted element, and
// assumes that their origin will lie on the corner of a pixel.
class Painter {
 public:
  struct Stop {
    float at;
    Color color;
  };
  struct Sides {
    float left = 0, top = 0, right = 0, bottom = 0;
  };

  // Appends to `target`. Making one allocates nothing.
  Painter(DrawList& target, float pixelsPerUnit);

  Color fill{1, 1, 1, 1}, stroke{1, 1, 1, 1};
  float lineWidth = 1;
  bool roundCaps = false;  // joins are always round

  // These build the path, which Fill and Stroke leave in place. ArgumentError for a point that is not finite.
  void Begin();
  void MoveTo(Vec2 point);
  void LineTo(Vec2 point);
  void CurveTo(Vec2 control1, Vec2 control2, Vec2 end);
  // Angles in degrees, clockwise, 0 points right; `to` < `from` runs anticlockwise. First draws a line from the current
  // point, if any.
  void Arc(Vec2 center, float radius, float from, float to);
  void Close();
  // These add a closed sub-path.
  void Rectangle(const Rect& rect, float radius = 0);
  void Circle(Vec2 center, float radius);

  // Fills each sub-path separately. An outline must not cross itself.
  void Fill();
  void Stroke();
  // Stop::at is 0 at the first point of a sub-path and 1 at its last.
  void Stroke(std::span<const Stop> alongThePath);
  // Fills in the vertices' `source` itself.
  void Triangles(std::span<const DrawVertex> vertices, std::span<const std::uint32_t> indices,
                 const Ref<Texture>& picture = {});

  // These draw upright boxes with their edges on whole pixels, and leave the path alone. `radius` is that of the outer
  // edge, limited to half the smaller side.
  void Box(const Rect& rect, float radius, const Color& color);
  // Inside `rect`. A side that has a width is at least one pixel wide.
  void Border(const Rect& rect, float radius, const Sides& widths, const Color& color);
  // `contain` keeps the picture's proportions and centres it; otherwise it is stretched.
  void Picture(const Rect& rect, const Sprite& sprite, float radius = 0, const Color& tint = {1, 1, 1, 1},
               bool contain = false);

  float PixelsPerUnit() const { return scale; }
  // Rounds to the nearest edge of a pixel.
  float Snap(float units) const;
  // Rounds the edges to whole pixels; a hairline stays one pixel wide.
  Rect Snap(const Rect& rect) const;
  DrawList& Target() const { return target; }

 private:
  struct SubPath {
    std::uint32_t first, count;
    bool closed;
  };

  bool IsSamePoint(Vec2 a, Vec2 b) const;
  Vec2 CurrentPoint() const;
  // `asRing`: without a last point that repeats the first.
  std::span<const Vec2> PointsOf(const SubPath& path, bool asRing) const;

  DrawList& target;
  float scale;
  std::vector<Vec2> points;
  std::vector<SubPath> paths;
};

}  // namespace engine
