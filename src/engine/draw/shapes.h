#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/draw/painter.h"
#include "engine/render/draw_list.h"

// The geometry behind Painter. `pixel` is the size of one pixel in the units of the points.
namespace engine::shapes {

// No chord lies further than this from its curve, in pixels.
inline constexpr float CurveTolerance = 0.15f;

// Triangles collected before they are added to a DrawList.
struct Mesh {
  std::vector<DrawVertex> vertices;
  std::vector<std::uint32_t> indices;

  // This thread's reusable mesh, emptied: once it has grown, painting allocates nothing.
  static Mesh& Scratch();

  std::uint32_t Count() const { return std::uint32_t(vertices.size()); }
  void Vertex(Vec2 position, std::uint32_t color) { vertices.push_back({position, {0, 0}, color, PlainSource}); }
  void Triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) { indices.insert(indices.end(), {a, b, c}); }
  void Quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    indices.insert(indices.end(), {a, b, c, a, c, d});
  }
  // Adds a rectangle with hard edges. `uv` as in Sprite; `slant` moves the upper edge to the right.
  void Rectangle(const Rect& rect, std::uint32_t color, const Rect& uv = {0, 0, 0, 0}, float source = PlainSource,
                 float slant = 0);
};

// The number of chords that an arc needs.
int ArcSteps(float radiusInPixels, float radians);

// For Fill and Stroke, consecutive points must differ. In an outline and in a closed line, so must the last point and
// the first.
void Fill(Mesh& mesh, std::span<const Vec2> outline, const Color& color, float pixel);
struct Pen {
  float width;
  bool roundCaps;
  std::span<const Painter::Stop> colors;  // at least one, in rising order
};
void Stroke(Mesh& mesh, std::span<const Vec2> line, bool closed, const Pen& pen, float pixel);

void RoundedBox(Mesh& mesh, const Rect& rect, float radius, const Color& color, float pixel);
void RoundedBorder(Mesh& mesh, const Rect& rect, float radius, const Painter::Sides& widths, const Color& color,
                   float pixel);

}  // namespace engine::shapes
