/*
 * Turns paths, boxes, borders and pictures into triangles for a DrawList. Coordinates are in units
 * with y down, and `scale` converts them to pixels wherever precision matters. The path methods
 * only collect points, in sub-paths that lie one after another in `points`; Fill and Stroke read
 * them and leave them in place, so both can draw the same path until Begin clears it. Box, Border
 * and Picture use no path and snap their edges to whole pixels first.
 */
#include "engine/draw/painter.h"

#include <algorithm>
#include <cmath>

#include "engine/base.h"
#include "engine/draw/shapes.h"
#include "engine/render/texture.h"
#include "runtime/errors.h"

namespace engine {
namespace {

// Points nearer to each other than this, in pixels, are one: the direction between them would be noise.
constexpr float SamePointDistance = 0.01f;
constexpr float MaxCurveSteps = 512;

void RequireFinite(std::initializer_list<float> numbers) {
  if (!std::ranges::all_of(numbers, [](float number) { return std::isfinite(number); }))
    throw ArgumentError("A number of a drawing is not finite");
}

// At most half the shorter side, so that corners do not overlap: 30 on a box of 100 by 20 becomes
// 10. A negative radius becomes 0.
float FittingRadius(const Rect& rect, float radius) {
  return std::max(0.0f, std::min({radius, rect.width / 2, rect.height / 2}));
}

// Scales by the tighter side and centres the result: a picture of 50 by 50 in 200 by 100 becomes
// 100 by 100, with 50 free on the left and right.
Rect Contained(const Rect& rect, Vec2 picture) {
  if (picture.x <= 0 || picture.y <= 0) return rect;
  const Vec2 size = picture * std::min(rect.width / picture.x, rect.height / picture.y);
  return {rect.x + (rect.width - size.x) / 2, rect.y + (rect.height - size.y) / 2, size.x, size.y};
}

}  // namespace

Painter::Painter(DrawList& target, float pixelsPerUnit) : target(target), scale(pixelsPerUnit) {
  // Written as a negated comparison so that NaN fails too.
  if (!(pixelsPerUnit > 0) || !std::isfinite(pixelsPerUnit)) throw ArgumentError("A scale must be above 0");
}

void Painter::Begin() {
  points.clear();
  paths.clear();
}

void Painter::MoveTo(Vec2 point) {
  RequireFinite({point.x, point.y});
  // Stores an index, not a pointer, because `points` may move as it grows. Only the last sub-path
  // can be extended, since its points are at the end.
  paths.push_back({std::uint32_t(points.size()), 1, false});
  points.push_back(point);
}

void Painter::LineTo(Vec2 point) {
  if (paths.empty()) return MoveTo(point);
  RequireFinite({point.x, point.y});
  // After Close, drawing goes on in a new sub-path from the start of the closed one.
  if (paths.back().closed) MoveTo(CurrentPoint());
  if (IsSamePoint(point, points.back())) return;
  points.push_back(point);
  ++paths.back().count;
}

void Painter::CurveTo(Vec2 control1, Vec2 control2, Vec2 end) {
  RequireFinite({control1.x, control1.y, control2.x, control2.y, end.x, end.y});
  // Without a current point, the curve starts at its first control point.
  if (paths.empty()) MoveTo(control1);
  const Vec2 start = CurrentPoint();
  // With n even steps, a chord is off by at most 3/4 of the largest second difference, divided by n squared.
  const float bend =
      std::max(glm::length(start - 2.0f * control1 + control2), glm::length(control1 - 2.0f * control2 + end));
  // `bend * scale` is the bend in pixels, and steps grow with its root: four times the bend needs
  // twice the steps. A straight, evenly spaced curve gets one step.
  const int steps =
      int(std::clamp(std::ceil(std::sqrt(0.75f * bend * scale / shapes::CurveTolerance)), 1.0f, MaxCurveSteps));
  for (int i = 1; i <= steps; ++i) {
    const float t = float(i) / float(steps), s = 1 - t;
    LineTo(start * (s * s * s) + control1 * (3 * s * s * t) + control2 * (3 * s * t * t) + end * (t * t * t));
  }
}

// Angles are in degrees, from the right and clockwise on the screen. The first LineTo joins the
// arc to the current point, or starts a path if there is none.
void Painter::Arc(Vec2 center, float radius, float from, float to) {
  RequireFinite({center.x, center.y, radius, from, to});
  const int steps = shapes::ArcSteps(radius * scale, glm::radians(to - from));
  for (int i = 0; i <= steps; ++i) {
    const float angle = glm::radians(std::lerp(from, to, float(i) / float(steps)));
    LineTo(center + Vec2(std::cos(angle), std::sin(angle)) * radius);
  }
}

void Painter::Close() {
  if (!paths.empty()) paths.back().closed = true;
}

// With a radius of 0 each arc shrinks to its corner, and LineTo drops the repeated points. The
// last arc ends where MoveTo began; PointsOf removes that double.
void Painter::Rectangle(const Rect& rect, float radius) {
  const float r = FittingRadius(rect, radius);
  const float left = rect.x + r, top = rect.y + r, right = rect.x + rect.width - r, bottom = rect.y + rect.height - r;
  MoveTo({left, rect.y});
  Arc({right, top}, r, -90, 0);
  Arc({right, bottom}, r, 0, 90);
  Arc({left, bottom}, r, 90, 180);
  Arc({left, top}, r, 180, 270);
  Close();
}

void Painter::Circle(Vec2 center, float radius) {
  MoveTo(center + Vec2(radius, 0));
  Arc(center, radius, 0, 360);
  Close();
}

void Painter::Fill() {
  if (!(fill.a > 0)) return;
  shapes::Mesh& mesh = shapes::Mesh::Scratch();
  // Open sub-paths are filled as rings too. `1 / scale` is the size of a pixel in units.
  for (const SubPath& path : paths) shapes::Fill(mesh, PointsOf(path, true), fill, 1 / scale);
  target.Add(mesh.vertices, mesh.indices, {});
}

void Painter::Stroke() {
  const Stop only{0, stroke};
  if (stroke.a > 0) Stroke({&only, 1});
}

void Painter::Stroke(std::span<const Stop> alongThePath) {
  RequireFinite({lineWidth});
  // Equal positions pass, so two stops may share a place.
  if (!std::ranges::is_sorted(alongThePath, {}, &Stop::at)) throw ArgumentError("Stops must be in rising order");
  if (alongThePath.empty() || lineWidth <= 0) return;
  shapes::Mesh& mesh = shapes::Mesh::Scratch();
  for (const SubPath& path : paths)
    shapes::Stroke(mesh, PointsOf(path, path.closed), path.closed, {lineWidth, roundCaps, alongThePath}, 1 / scale);
  target.Add(mesh.vertices, mesh.indices, {});
}

void Painter::Triangles(std::span<const DrawVertex> vertices, std::span<const std::uint32_t> indices,
                        const Ref<Texture>& picture) {
  shapes::Mesh& mesh = shapes::Mesh::Scratch();
  mesh.vertices.assign(vertices.begin(), vertices.end());
  for (DrawVertex& vertex : mesh.vertices) {
    RequireFinite({vertex.position.x, vertex.position.y});
    // Overwrites the source given by the caller, so that it agrees with whether there is a
    // picture.
    vertex.source = picture ? PictureSource : PlainSource;
  }
  target.Add(mesh.vertices, indices, picture);
}

void Painter::Box(const Rect& rect, float radius, const Color& color) {
  const Rect box = Snap(rect);
  if (box.IsEmpty() || !(color.a > 0)) return;
  shapes::Mesh& mesh = shapes::Mesh::Scratch();
  if (radius > 0)
    shapes::RoundedBox(mesh, box, FittingRadius(box, radius), color, 1 / scale);
  else
    mesh.Rectangle(box, Pack(color));
  target.Add(mesh.vertices, mesh.indices, {});
}

void Painter::Border(const Rect& rect, float radius, const Sides& widths, const Color& color) {
  const Rect box = Snap(rect);
  if (box.IsEmpty() || !(color.a > 0)) return;
  // A side that is wanted gets at least one pixel, but no more than the room left. At scale 2 a
  // width of 0.1 becomes 0.5 units; in a box 3 wide, left and right sides of 2 become 2 and 1.
  const auto drawn = [&](float width, float room) {
    return width > 0 ? std::min(std::max(Snap(width), 1 / scale), room) : 0;
  };
  const float left = drawn(widths.left, box.width), right = drawn(widths.right, box.width - left);
  const float top = drawn(widths.top, box.height), bottom = drawn(widths.bottom, box.height - top);
  if (left + right + top + bottom <= 0) return;

  shapes::Mesh& mesh = shapes::Mesh::Scratch();
  if (radius > 0) {
    shapes::RoundedBorder(mesh, box, FittingRadius(box, radius), {left, top, right, bottom}, color, 1 / scale);
  } else {
    // Left and right fill only the height between top and bottom, so that a translucent colour is
    // not laid twice over the corners.
    const float between = box.height - top - bottom;
    for (const Rect& side :
         {Rect{box.x, box.y, box.width, top}, Rect{box.x, box.y + top + between, box.width, bottom},
          Rect{box.x, box.y + top, left, between}, Rect{box.x + box.width - right, box.y + top, right, between}})
      if (!side.IsEmpty()) mesh.Rectangle(side, Pack(color));
  }
  target.Add(mesh.vertices, mesh.indices, {});
}

void Painter::Picture(const Rect& rect, const Sprite& sprite, float radius, const Color& tint, bool contain) {
  if (!sprite.texture || !(tint.a > 0)) return;
  const Rect box = Snap(contain ? Contained(rect, sprite.Size()) : rect);
  if (box.IsEmpty()) return;
  // Reduces the radius, because the corners of the box do not cut a contained picture that stays away from them.
  radius -= std::max(box.x - rect.x, box.y - rect.y) * float(contain);

  shapes::Mesh& mesh = shapes::Mesh::Scratch();
  if (radius > 0)
    shapes::RoundedBox(mesh, box, FittingRadius(box, radius), tint, 1 / scale);
  else
    mesh.Rectangle(box, Pack(tint));
  for (DrawVertex& vertex : mesh.vertices) {
    const Vec2 share = (vertex.position - Vec2(box.x, box.y)) / Vec2(box.width, box.height);
    // Boxes count y downwards and `uv` upwards, so the top edge, with a share of 0, takes the
    // upper end of the sprite.
    vertex.uv = {sprite.uv.x + sprite.uv.width * share.x, sprite.uv.y + sprite.uv.height * (1 - share.y)};
    vertex.source = PictureSource;
  }
  target.Add(mesh.vertices, mesh.indices, sprite.texture);
}

// Halves always go up, so that a box keeps its size wherever it stands.
float Painter::Snap(float units) const { return std::floor(units * scale + 0.5f) / scale; }

// Snaps both edges instead of the length, so that neighbours meet: at scale 1, a box from 10.4 to
// 15.6 covers 10 to 16, and the next one starts at 16. A length that rounds to nothing still gets
// one pixel, unless it is below a quarter of a pixel.
Rect Painter::Snap(const Rect& rect) const {
  RequireFinite({rect.x, rect.y, rect.width, rect.height});
  const auto size = [this](float from, float length) {
    return length > 0 ? std::max(Snap(from + length) - Snap(from), length * scale < 0.25f ? 0 : 1 / scale) : 0;
  };
  return {Snap(rect.x), Snap(rect.y), size(rect.x, rect.width), size(rect.y, rect.height)};
}

bool Painter::IsSamePoint(Vec2 a, Vec2 b) const { return glm::distance(a, b) * scale < SamePointDistance; }

// Needs at least one sub-path; callers check that first.
Vec2 Painter::CurrentPoint() const { return paths.back().closed ? points[paths.back().first] : points.back(); }

// The view holds only until `points` changes. For a ring, end points that repeat the first are cut
// off, as they would add an edge without length; one point always stays.
std::span<const Vec2> Painter::PointsOf(const SubPath& path, bool asRing) const {
  std::span<const Vec2> all = std::span(points).subspan(path.first, path.count);
  while (asRing && all.size() > 1 && IsSamePoint(all.front(), all.back())) all = all.first(all.size() - 1);
  return all;
}

}  // namespace engine
