/*
 * Builds the triangles of filled outlines, strokes, rounded boxes and borders, and appends them to
 * a Mesh. An edge is soft because it runs between vertices in full colour and transparent ones
 * about a pixel away, and the colour is interpolated between them. Fill and the rounded shapes lay
 * such vertices out in closed rings that JoinRings connects, while a stroke grows rib by rib
 * inside Stroker. Indices are counted from mesh.Count(), so several shapes can share one mesh.
 */
#include "engine/draw/shapes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>

namespace engine::shapes {
namespace {

constexpr float Pi = std::numbers::pi_v<float>;
constexpr float MaxArcSteps = 1024;
// The soft edge of a sharp corner reaches at most this many times as far as that of a straight side.
constexpr float MitreLimit = 3;

// Positive if `b` points clockwise from `a`, as y grows downwards: {1, 0} and {0, 1} give 1.
float Cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }
// To the left of a direction, as seen on the screen.
Vec2 LeftOf(Vec2 direction) { return {direction.y, -direction.x}; }
// Relies on Pack keeping alpha in the top byte. The other channels stay, so an edge fades without
// turning darker.
std::uint32_t Transparent(std::uint32_t color) { return color & 0xFFFFFF; }
std::uint32_t Faded(Color color, float share) {
  color.a *= share;
  return Pack(color);
}

// The intersection of two lines, each one unit outside a side with that normal.
Vec2 Mitre(Vec2 a, Vec2 b) { return (a + b) / std::max(1 + glm::dot(a, b), 1e-6f); }

// Quads between two closed rings of `count` vertices.
void JoinRings(Mesh& mesh, std::uint32_t first, std::uint32_t second, std::uint32_t count) {
  for (std::uint32_t i = 0, before = count - 1; i < count; before = i++)
    mesh.Quad(first + before, first + i, second + i, second + before);
}

void Fan(Mesh& mesh, std::uint32_t first, std::uint32_t count) {
  for (std::uint32_t i = 2; i < count; ++i) mesh.Triangle(first, first + i - 1, first + i);
}

// `turn` is 1 for an outline that runs clockwise, else -1.
bool IsConvex(std::span<const Vec2> outline, float turn) {
  const std::size_t count = outline.size();
  for (std::size_t i = 0; i < count; ++i) {
    const Vec2 a = outline[i], b = outline[(i + 1) % count], c = outline[(i + 2) % count];
    if (Cross(b - a, c - b) * turn < 0) return false;
  }
  return true;
}

// Triangulates an outline with hollows by cutting off, one by one, corners whose triangle holds no
// other remaining point. `left` lists the points that remain, as indices into `outline`; `first`
// is the vertex of its point 0.
void CutEars(Mesh& mesh, std::uint32_t first, std::span<const Vec2> outline, float turn) {
  std::vector<std::uint32_t> left(outline.size());
  std::iota(left.begin(), left.end(), 0);
  const auto isEar = [&](Vec2 a, Vec2 b, Vec2 c) {
    return Cross(b - a, c - b) * turn >= 0 && std::ranges::none_of(left, [&](std::uint32_t other) {
             const Vec2 p = outline[other];
             return p != a && p != b && p != c && Cross(b - a, p - a) * turn >= 0 && Cross(c - b, p - b) * turn >= 0 &&
                    Cross(a - c, p - c) * turn >= 0;
           });
  };
  for (std::size_t at = 0, misses = 0; left.size() >= 3;) {
    const std::size_t count = left.size();
    at %= count;
    const std::uint32_t a = left[(at + count - 1) % count], b = left[at], c = left[(at + 1) % count];
    // An outline that crosses itself may have no ear; it is then filled wrongly instead of searched for ever.
    if (misses < count && !isEar(outline[a], outline[b], outline[c])) {
      ++at;
      ++misses;
      continue;
    }
    mesh.Triangle(first + a, first + b, first + c);
    left.erase(left.begin() + std::ptrdiff_t(at));
    misses = 0;
  }
}

Color ColorAt(std::span<const Painter::Stop> stops, float at) {
  // Finds the first stop beyond `at`, so of two stops in one place the later counts, and the
  // divisor below is above 0. Between stops at 0.2 and 0.6, 0.3 gives t = 0.25.
  const auto next = std::ranges::upper_bound(stops, at, {}, &Painter::Stop::at);
  if (next == stops.begin()) return next->color;
  if (next == stops.end()) return stops.back().color;
  const Color &from = next[-1].color, &to = next->color;
  const float t = (at - next[-1].at) / (next->at - next[-1].at);
  return {std::lerp(from.r, to.r, t), std::lerp(from.g, to.g, t), std::lerp(from.b, to.b, t),
          std::lerp(from.a, to.a, t)};
}

// A stroke is a row of ribs across the line, each of four vertices: soft, solid, solid, soft.
class Stroker {
 public:
  // Colour is at half strength at half the width: 3 pixels give solid = 1 and soft = 2, with 1.5
  // midway. A line thinner than a pixel gets paler instead of narrower: 0.5 pixels give solid = 0,
  // soft = 1 and strength = 0.5.
  Stroker(Mesh& mesh, const Pen& pen, float pixel)
      : mesh(mesh),
        pen(pen),
        pixel(pixel),
        solid((std::max(pen.width, pixel) - pixel) / 2),
        soft(solid + pixel),
        strength(std::min(1.0f, pen.width / pixel)),
        first(mesh.Count()) {}

  void Draw(std::span<const Vec2> line, bool closed) {
    const std::size_t count = line.size(), sides = closed ? count : count - 1;
    const auto side = [&](std::size_t i) { return line[(i + 1) % count] - line[i % count]; };
    float total = 0, walked = 0;
    for (std::size_t i = 0; i < sides; ++i) total += glm::length(side(i));

    Ink(0);
    // A closed line begins with just the rib that leaves its first corner, in the colour at 0. The
    // loop returns there and draws the corner in the colour at 1, so the ends meet even if their
    // colours differ.
    if (closed)
      Join(line[0], side(count - 1), side(0), true);
    else
      Cap(line[0], glm::normalize(side(0)), -1);
    for (std::size_t i = 0; i < sides; ++i) {
      const float length = glm::length(side(i));
      RibsAtStops(line[i], side(i), walked / total, (walked + length) / total);
      walked += length;
      Ink(walked / total);
      if (closed || i + 1 < sides) Join(line[(i + 1) % count], side(i), side(i + 1), false);
    }
    if (!closed) Cap(line.back(), glm::normalize(side(sides - 1)), 1);
  }

  void Dot(Vec2 point) {
    Ink(0);
    Cap(point, {1, 0}, -1);
    Cap(point, {1, 0}, 1);
  }

 private:
  void Ink(float at) { color = Faded(ColorAt(pen.colors, at), strength); }

  void Rib(Vec2 point, Vec2 left, Vec2 right, bool visible = true) {
    // Connects the new rib to the four vertices added just before, so nothing else may enter the
    // mesh during a stroke. The first rib gets no quads, which keeps the stroke apart from shapes
    // already there.
    const std::uint32_t now = mesh.Count(), clear = Transparent(color), core = visible ? color : clear;
    mesh.Vertex(point + left * soft, clear);
    mesh.Vertex(point + left * solid, core);
    mesh.Vertex(point + right * solid, core);
    mesh.Vertex(point + right * soft, clear);
    if (now == first) return;
    for (std::uint32_t i = 0; i < 3; ++i) mesh.Quad(now - 4 + i, now - 3 + i, now + 1 + i, now + i);
  }

  void RibsAtStops(Vec2 start, Vec2 side, float from, float to) {
    const Vec2 normal = LeftOf(glm::normalize(side));
    for (const Painter::Stop& stop : pen.colors) {
      // Colours run evenly between ribs, so a stop inside a side needs its own rib. Stops on the
      // ends are left to the ribs there, which also rules out a division by zero if `from` equals
      // `to`.
      if (stop.at <= from || stop.at >= to) continue;
      color = Faded(stop.color, strength);
      Rib(start + side * ((stop.at - from) / (to - from)), normal, -normal);
    }
  }

  // `end` is -1 at the beginning of the line and 1 at its end.
  void Cap(Vec2 point, Vec2 direction, float end) {
    const Vec2 normal = LeftOf(direction), outwards = direction * end;
    if (!pen.roundCaps) {
      // A flat end fades within one pixel centred on the point: the rib outside the line is clear,
      // the one inside visible.
      Rib(point - direction * (pixel / 2), normal, -normal, end > 0);
      Rib(point + direction * (pixel / 2), normal, -normal, end < 0);
      return;
    }
    const int steps = ArcSteps(soft / pixel, Pi / 2);
    for (int i = 0; i <= steps; ++i) {
      // At 0 the rib has the full width, at 90° it shrinks to the tip. The beginning of a line
      // runs through this backwards, so that ribs follow the line's direction.
      const float angle = Pi / 2 * float(end > 0 ? i : steps - i) / float(steps);
      const Vec2 across = normal * std::cos(angle), along = outwards * std::sin(angle);
      Rib(point, along + across, along - across);
    }
  }

  // Joins two segments with a round outer corner. On the inside their edges meet in one point, so that nothing is
  // covered twice. A closed line begins with `lastRibOnly`; the rest of that corner is added at its end.
  void Join(Vec2 point, Vec2 in, Vec2 out, bool lastRibOnly) {
    const Vec2 from = LeftOf(glm::normalize(in)), to = LeftOf(glm::normalize(out)), mitre = Mitre(from, to);
    // Positive for a clockwise turn, whose outer side is the left.
    const float angle = std::atan2(Cross(from, to), glm::dot(from, to));
    // One rib will do where the mitre's tip sticks out no further than the tolerance beyond a
    // round corner. With soft = 2 pixels that holds for turns up to about 43°.
    if (std::abs(angle) < Pi / 2 && (glm::length(mitre) - 1) * soft <= CurveTolerance * pixel)
      return Rib(point, mitre, -mitre);

    // How far from the corner the inner edges meet: 2 for a right angle with soft = 2. If a
    // segment is shorter than that, the point would lie beyond it, so the ribs turn about the
    // corner itself, between two straight ribs that end one segment and begin the next.
    const float reach = soft * std::abs(std::tan(angle / 2));
    const bool meets = reach <= std::min(glm::length(in), glm::length(out));
    const Vec2 inner = meets ? mitre : Vec2(0);
    const int steps = ArcSteps(soft / pixel, angle);
    if (!meets && !lastRibOnly) Rib(point, from, -from);
    for (int i = lastRibOnly ? steps : 0; i <= steps; ++i) {
      const Vec2 outer = Affine::Rotation(glm::degrees(angle) * float(i) / float(steps)).Apply(from);
      Rib(point, angle > 0 ? outer : inner, angle > 0 ? -inner : -outer);
    }
    if (!meets) Rib(point, to, -to);
  }

  Mesh& mesh;
  const Pen& pen;
  const float pixel, solid, soft, strength;
  const std::uint32_t first;
  std::uint32_t color = 0;
};

// Calls `visit(point, outwards)` clockwise along a rounded box whose sides were moved inwards by `insets`.
template <class Visit>
void WalkRing(const Rect& rect, float radius, const Painter::Sides& insets, int steps, Visit visit) {
  static constexpr std::array<float, 4> Xs{1, -1, -1, 1}, Ys{1, 1, -1, -1};
  for (std::size_t corner = 0; corner < 4; ++corner) {
    const Vec2 sign(Xs[corner], Ys[corner]);
    const Vec2 inset(sign.x > 0 ? insets.right : insets.left, sign.y > 0 ? insets.bottom : insets.top);
    // The radius shrinks with the inset on each axis: 8 with insets of 2 on the left and 5 at the
    // top leaves 6 by 3. At 0 the points of a corner coincide but are still visited, since
    // JoinRings needs rings of equal size.
    const Vec2 radii = glm::max(Vec2(radius) - inset, Vec2(0));
    const Vec2 tip(sign.x > 0 ? rect.x + rect.width : rect.x, sign.y > 0 ? rect.y + rect.height : rect.y);
    const Vec2 center = tip - sign * (inset + radii);
    for (int i = 0; i <= steps; ++i) {
      const float angle = Pi / 2 * (float(corner) + float(i) / float(steps));
      const Vec2 outwards(std::cos(angle), std::sin(angle));
      visit(center + outwards * radii, outwards);
    }
  }
}

// These are insets, so a positive `by` makes the ring smaller.
Painter::Sides Grown(const Painter::Sides& sides, float by) {
  return {sides.left + by, sides.top + by, sides.right + by, sides.bottom + by};
}

}  // namespace

Mesh& Mesh::Scratch() {
  // One mesh per thread, so the next call empties what an earlier caller still holds.
  thread_local Mesh mesh;
  mesh.vertices.clear();
  mesh.indices.clear();
  return mesh;
}

void Mesh::Rectangle(const Rect& rect, std::uint32_t color, const Rect& uv, float source, float slant) {
  const std::uint32_t first = Count();
  const float right = rect.x + rect.width, bottom = rect.y + rect.height;
  const float uRight = uv.x + uv.width, vTop = uv.y + uv.height;
  vertices.insert(vertices.end(), {{{rect.x + slant, rect.y}, {uv.x, vTop}, color, source},
                                   {{right + slant, rect.y}, {uRight, vTop}, color, source},
                                   {{right, bottom}, {uRight, uv.y}, color, source},
                                   {{rect.x, bottom}, {uv.x, uv.y}, color, source}});
  Quad(first, first + 1, first + 2, first + 3);
}

int ArcSteps(float radiusInPixels, float radians) {
  // A chord over the angle s strays radius * (1 - cos(s / 2)) from its arc; this solves for s at
  // the tolerance. Radius 10 gives about 0.347, so a quarter turn takes 5 chords. The inner limit
  // keeps acos in range for tiny radii. The result is at least 1, as callers divide by it.
  const float step = 2 * std::acos(1 - CurveTolerance / std::max(radiusInPixels, 2 * CurveTolerance));
  return int(std::clamp(std::ceil(std::abs(radians) / std::max(step, 1e-4f)), 1.0f, MaxArcSteps));
}

void Fill(Mesh& mesh, std::span<const Vec2> outline, const Color& color, float pixel) {
  const auto count = std::uint32_t(outline.size());
  float area = 0;
  // Sums up twice the signed area, which is positive for a clockwise outline. Fewer than three
  // points give 0 and draw nothing.
  for (std::uint32_t i = 2; i < count; ++i) area += Cross(outline[i - 1] - outline[0], outline[i] - outline[0]);
  if (area == 0) return;
  const float turn = area > 0 ? 1 : -1;

  const std::uint32_t inner = mesh.Count(), outer = inner + count, packed = Pack(color);
  mesh.vertices.resize(outer + count);
  for (std::uint32_t i = 0; i < count; ++i) {
    const Vec2 point = outline[i], before = outline[(i + count - 1) % count], after = outline[(i + 1) % count];
    const Vec2 mitre = Mitre(LeftOf(glm::normalize(point - before)), LeftOf(glm::normalize(after - point)));
    // Half a pixel to either side of the outline. At a sharp corner the mitre would become a long
    // spike: a length of 6 is halved to 3.
    const Vec2 outwards = mitre * (turn * pixel / 2 / std::max(1.0f, glm::length(mitre) / MitreLimit));
    mesh.vertices[inner + i] = {point - outwards, {0, 0}, packed, PlainSource};
    mesh.vertices[outer + i] = {point + outwards, {0, 0}, Transparent(packed), PlainSource};
  }
  if (IsConvex(outline, turn))
    Fan(mesh, inner, count);
  else
    CutEars(mesh, inner, outline, turn);
  JoinRings(mesh, inner, outer, count);
}

void Stroke(Mesh& mesh, std::span<const Vec2> line, bool closed, const Pen& pen, float pixel) {
  Stroker stroker(mesh, pen, pixel);
  // A closed line of two points would run back over itself, so it is drawn open. A single point
  // shows only with round caps.
  if (line.size() >= 2)
    stroker.Draw(line, closed && line.size() > 2);
  else if (!line.empty() && pen.roundCaps)
    stroker.Dot(line[0]);
}

void RoundedBox(Mesh& mesh, const Rect& rect, float radius, const Color& color, float pixel) {
  // The extra pixel allows for the outer ring, whose radius is half a pixel larger. Radius 0 gives
  // 2 steps, and so 12 vertices per ring.
  const int steps = ArcSteps(radius / pixel + 1, Pi / 2);
  const std::uint32_t inner = mesh.Count(), count = 4 * std::uint32_t(steps + 1), packed = Pack(color);
  WalkRing(rect, radius, Grown({}, pixel / 2), steps, [&](Vec2 point, Vec2) { mesh.Vertex(point, packed); });
  WalkRing(rect, radius, Grown({}, -pixel / 2), steps,
           [&](Vec2 point, Vec2) { mesh.Vertex(point, Transparent(packed)); });
  Fan(mesh, inner, count);
  JoinRings(mesh, inner, inner + count, count);
}

void RoundedBorder(Mesh& mesh, const Rect& rect, float radius, const Painter::Sides& widths, const Color& color,
                   float pixel) {
  const int steps = ArcSteps(radius / pixel + 1, Pi / 2);
  const std::uint32_t first = mesh.Count(), count = 4 * std::uint32_t(steps + 1);
  const auto clear = [&](Vec2 point, Vec2) { mesh.Vertex(point, Transparent(Pack(color))); };
  // Fades the line towards a side without a border, where it gets thinner than a pixel.
  const auto solid = [&](Vec2 point, Vec2 outwards) {
    // The squares add up to 1, so around a corner the width blends from that of one side to that
    // of the next.
    const float width = (outwards.x > 0 ? widths.right : widths.left) * outwards.x * outwards.x +
                        (outwards.y > 0 ? widths.bottom : widths.top) * outwards.y * outwards.y;
    mesh.Vertex(point, Faded(color, std::min(1.0f, width / pixel)));
  };
  // With at least one pixel the two solid rings cannot cross on a thin side. A side of width 0
  // keeps its triangles but gets transparent colours from `solid`.
  const Painter::Sides drawn{std::max(widths.left, pixel), std::max(widths.top, pixel), std::max(widths.right, pixel),
                             std::max(widths.bottom, pixel)};
  // Four rings from the outside in. Only neighbours are joined, so the middle stays open.
  WalkRing(rect, radius, Grown({}, -pixel / 2), steps, clear);
  WalkRing(rect, radius, Grown({}, pixel / 2), steps, solid);
  WalkRing(rect, radius, Grown(drawn, -pixel / 2), steps, solid);
  WalkRing(rect, radius, Grown(drawn, pixel / 2), steps, clear);
  for (std::uint32_t ring = 0; ring < 3; ++ring)
    JoinRings(mesh, first + ring * count, first + (ring + 1) * count, count);
}

}  // namespace engine::shapes
