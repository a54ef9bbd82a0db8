/*
 * Builds shapes out of flat triangles. The solids reduce to Quad, Triangle or Sheet, and all of
 * these end in Add, which applies the current place, surface, texture map and bone binding. Such
 * settings affect only facets added afterwards. Colours come from NextColor once for each face, so
 * the order of calls also decides which face gets which tone.
 */
#include "modelling/carver.h"

namespace modelling {

// Replaces any earlier binding; each later corner belongs wholly to this bone.
void Carver::BindTo(int bone) {
  bind = [bone](Vec3) { return Binding{bone}; };
}

void Carver::Add(const std::array<Vec3, 3>& points, Vec3 normal, Vec3 tone) {
  constexpr float LeastArea = 1e-8f;
  // Drops collapsed triangles, so callers may let corners coincide, as at the poles of a ball or
  // the tip of a cone. The size is measured before the place is applied.
  if (glm::length(glm::cross(points[1] - points[0], points[2] - points[0])) < LeastArea) return;
  // Normals are divided by the scale, so that they stay upright on their face when it is
  // stretched: with a scale of (2, 1, 1), (1, 1, 0) becomes (0.5, 1, 0).
  Facet facet{.normal = glm::normalize(place.rotation * (normal / place.scale)), .surface = surface};
  for (int i = 0; i < 3; ++i) {
    // The map and the binding get the point as the caller gave it, before it is placed.
    facet.corners[i] = {place(points[i]), tone, map ? map(points[i]) : Vec2(), bind ? bind(points[i]) : Binding()};
  }
  shape.push_back(facet);
}

void Carver::AddQuad(Vec3 a, Vec3 b, Vec3 c, Vec3 d, Vec3 tone) {
  // One normal for both halves: a quad that is a little bent still reads as one facet.
  const Vec3 normal = glm::cross(c - a, d - b);
  Add({a, b, c}, normal, tone);
  Add({a, c, d}, normal, tone);
}

void Carver::Triangle(Vec3 a, Vec3 b, Vec3 c) { Add({a, b, c}, glm::cross(b - a, c - a), NextColor()); }

void Carver::Quad(Vec3 a, Vec3 b, Vec3 c, Vec3 d) { AddQuad(a, b, c, d, NextColor()); }

// The two ends must differ, or there is no direction to normalize. The outline runs
// counterclockwise with x to the right and y up, seen with `along` pointing at the viewer;
// otherwise the sides face inwards.
void Carver::Prism(Vec3 from, Vec3 to, const std::vector<Vec2>& outline, float fromSize, float toSize) {
  const Vec3 along = glm::normalize(to - from);
  // A nearly upright axis would be parallel to the usual reference and leave no side vector. The
  // sign keeps the outline's x on the model's x whether the prism goes up or down.
  const Vec3 reference = std::abs(along.y) > 0.95f ? Vec3(0, 0, -along.y) : Vec3(0, 1, 0);
  const Vec3 side = glm::normalize(glm::cross(reference, along)), up = glm::cross(along, side);
  const auto across = [&](size_t i) {
    return side * outline[i % outline.size()].x + up * outline[i % outline.size()].y;
  };
  const auto start = [&](size_t i) { return from + across(i) * fromSize; };
  const auto end = [&](size_t i) { return to + across(i) * toSize; };
  for (size_t i = 0; i < outline.size(); ++i) Quad(start(i), start(i + 1), end(i + 1), end(i));
  const Vec3 tone = NextColor();
  // The caps are fans from the first corner, which suits convex outlines. The near cap is wound
  // the other way so that it faces out. At a size of 0 a cap vanishes in Add.
  for (size_t i = 1; i + 1 < outline.size(); ++i) {
    Add({start(0), start(i + 1), start(i)}, -along, tone);
    Add({end(0), end(i), end(i + 1)}, along, tone);
  }
}

void Carver::Box(Vec3 center, Vec3 half) {
  const Vec3 along(0, 0, half.z);
  Beam(center - along, center + along, half.x, half.y);
}

void Carver::Beam(Vec3 from, Vec3 to, float width, float height) {
  Prism(from, to, {{-width, -height}, {width, -height}, {width, height}, {-width, height}}, 1, 1);
}

void Carver::Rod(Vec3 from, Vec3 to, float fromRadius, float toRadius, int sides) {
  std::vector<Vec2> outline;
  // The radius reaches the corners, so the flat sides lie a little closer to the axis.
  for (int i = 0; i < sides; ++i) outline.emplace_back(std::cos(i * 2 * Pi / sides), std::sin(i * 2 * Pi / sides));
  Prism(from, to, outline, fromRadius, toRadius);
}

void Carver::Lathe(Vec3 center, const std::vector<Ring>& rings, int sides, float turn) {
  // The remainder gives the last column exactly the first one's angle, which closes the seam. The
  // ends stay open.
  Sheet(sides, int(rings.size()) - 1,
        [&](int i, int j) { return center + rings[j].PointAt(glm::radians(turn) + i % sides * 2 * Pi / sides); });
}

void Carver::Ball(Vec3 center, Vec3 radii, int rows, int sides, float roughness) {
  // Points are made once and then shared. Throwing the dice anew for each triangle would tear
  // neighbouring facets apart.
  std::vector<Vec3> points;
  for (int j = 0; j <= rows; ++j) {
    const float height = j * Pi / rows;
    // At a pole all points of the row must coincide, so they get no roughness, and a radius of
    // exactly 0 instead of the sine's rounding error.
    const bool pole = j == 0 || j == rows;
    const Ring ring{-std::cos(height), pole ? 0 : std::sin(height)};
    for (int i = 0; i < sides; ++i) {
      const float size = pole ? 1 : 1 + dice(-roughness, roughness);
      // Each row is turned by half a step against the one before, so the triangles interlock.
      points.push_back(center + ring.PointAt((i + j * 0.5f) * 2 * Pi / sides) * radii * size);
    }
  }
  const auto at = [&](int i, int j) { return points[j * sides + i % sides]; };
  for (int j = 0; j < rows; ++j) {
    for (int i = 0; i < sides; ++i) {
      Triangle(at(i, j), at(i + 1, j), at(i, j + 1));
      Triangle(at(i + 1, j), at(i + 1, j + 1), at(i, j + 1));
    }
  }
}

// point is asked again for every cell that shares a corner, with i up to columns and j up to rows
// inclusive, so it must give the same answer each time.
void Carver::Sheet(int columns, int rows, const std::function<Vec3(int, int)>& point, std::optional<Vec3> lining) {
  for (int j = 0; j < rows; ++j) {
    for (int i = 0; i < columns; ++i) {
      const Vec3 a = point(i, j), b = point(i + 1, j), c = point(i + 1, j + 1), d = point(i, j + 1);
      Quad(a, b, c, d);
      // The reversed order turns the normal round, which gives the sheet a back in one fixed tone.
      if (lining) AddQuad(a, d, c, b, *lining);
    }
  }
}

}  // namespace modelling
