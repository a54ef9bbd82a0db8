#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "engine/collision/triangle.h"

class btOptimizedBvh;

namespace engine {

/// Triangles with their search tree, never changed.
class CollisionMesh {
 public:
  /// Any thread; a large one belongs on a worker. DataError for an index outside and a point that is not finite.
  static std::shared_ptr<const CollisionMesh> Build(std::span<const Vec3> points,
                                                    std::span<const std::uint32_t> triangles);
  static std::shared_ptr<const CollisionMesh> Box(const Bounds& box);
  ~CollisionMesh();

  const Bounds& Extent() const { return bounds; }
  std::size_t TriangleCount() const { return indices.size() / 3; }
  Triangle TriangleAt(std::size_t index, const Mat4& place) const;

  class Visitor {
   public:
    virtual void Visit(std::size_t triangle) = 0;

   protected:
    ~Visitor() = default;
  };
  /// Visits at least the triangles that a box with the half size `reach` meets on its way.
  void Search(Vec3 from, Vec3 to, Vec3 reach, Visitor& visitor) const;

 private:
  CollisionMesh(std::span<const Vec3> points, std::span<const std::uint32_t> triangles);

  std::vector<Vec3> points;
  std::vector<std::uint32_t> indices;
  Bounds bounds;
  std::unique_ptr<btOptimizedBvh> tree;  // none without triangles
};

}  // namespace engine
