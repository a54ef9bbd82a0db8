/*
 * Builds the four basic meshes from two primitives, a flat square and a pair of half spheres. Each
 * factory fills a ShapeBuilder, whose vertex lists grow in step and whose triangles index into
 * them, and Finish copies the lists into one mesh part with fitted bounds.
 */
#include <cmath>
#include <numbers>

#include "engine/render/mesh_data.h"

namespace engine {
namespace {

class ShapeBuilder {
 public:
  // Adds a square visible from the side that `normal` points to, with `up` at its top.
  void Square(Vec3 center, Vec3 normal, Vec3 up) {
    // `normal` and `up` must be perpendicular unit vectors, or the sides are not 1 m long.
    const Vec3 right = glm::cross(normal, up);
    const std::uint32_t first = positions.size();
    for (const Vec2& uv : {Vec2(0, 0), Vec2(1, 0), Vec2(0, 1), Vec2(1, 1)})
      Vertex(center + right * (uv.x - 0.5f) + up * (uv.y - 0.5f), normal, uv);
    // The bottom row is `first` and `first + 1`, the top row the two after it.
    Cell(first, first + 2);
  }

  // Adds two half spheres 1 m wide, their centres `gap` apart.
  void Ball(float gap) {
    constexpr int Sides = 24, RingsPerHalf = 8;
    constexpr float Pi = std::numbers::pi_v<float>;
    for (int ring = -RingsPerHalf; ring <= RingsPerHalf; ++ring) {
      const float latitude = ring * Pi / 2 / RingsPerHalf;
      for (const float shift : {-gap / 2, gap / 2}) {
        // Each half keeps its own side of the equator. With a gap, ring 0 passes for both shifts,
        // and the cells between these two rings form the straight wall.
        if (ring * shift < 0) continue;
        const std::uint32_t first = positions.size();
        // The last column repeats the first position with u 1 instead of 0, so the picture does
        // not run backwards in the closing cell.
        for (int side = 0; side <= Sides; ++side) {
          const float u = static_cast<float>(side) / Sides, around = u * 2 * Pi;
          const Vec3 normal(std::cos(latitude) * std::cos(around), std::sin(latitude),
                            std::cos(latitude) * std::sin(around));
          // v follows the length along the surface: with gap 1, the bottom gives (-Pi/4 - 0.5) /
          // (Pi/2 + 1) + 0.5 = 0 and the top 1.
          Vertex(normal / 2.0f + Vec3(0, shift, 0), normal, {u, (latitude / 2 + shift) / (Pi / 2 + gap) + 0.5f});
          if (first > 0 && side < Sides) Cell(first - Sides - 1 + side, first + side);
        }
        // Without a gap both shifts are zero and would give the same ring twice.
        if (gap == 0) break;
      }
    }
  }

  MeshData Finish(std::string name) const {
    MeshData mesh;
    mesh.name = std::move(name);
    mesh.Write(Attribute::Position, positions);
    mesh.Write(Attribute::Normal, normals);
    mesh.Write(Attribute::Uv0, uvs);
    mesh.AddPart(triangles);
    mesh.FitBounds();
    return mesh;
  }

 private:
  void Vertex(Vec3 position, Vec3 normal, Vec2 uv) {
    positions.push_back(position);
    normals.push_back(normal);
    uvs.push_back(uv);
  }
  // Adds the two triangles between two vertices and their right neighbours.
  void Cell(std::uint32_t below, std::uint32_t above) {
    triangles.insert(triangles.end(), {below, above, above + 1, below, above + 1, below + 1});
  }

  std::vector<Vec3> positions, normals;
  std::vector<Vec2> uvs;
  std::vector<std::uint32_t> triangles;
};

}  // namespace

MeshData MeshData::Cube() {
  ShapeBuilder shape;
  for (int axis = 0; axis < 3; ++axis) {
    for (const float sign : {-1.0f, 1.0f}) {
      Vec3 normal(0);
      normal[axis] = sign;
      // `up` must not be parallel to the normal, so the top and bottom faces take z instead of y.
      shape.Square(normal / 2.0f, normal, axis == 1 ? Vec3(0, 0, sign) : Vec3(0, 1, 0));
    }
  }
  return shape.Finish("Cube");
}

MeshData MeshData::Sphere() {
  ShapeBuilder shape;
  shape.Ball(0);
  return shape.Finish("Sphere");
}

MeshData MeshData::Capsule() {
  ShapeBuilder shape;
  shape.Ball(1);
  return shape.Finish("Capsule");
}

MeshData MeshData::Quad() {
  ShapeBuilder shape;
  shape.Square(Vec3(0), {0, 0, -1}, {0, 1, 0});
  return shape.Finish("Quad");
}

}  // namespace engine
