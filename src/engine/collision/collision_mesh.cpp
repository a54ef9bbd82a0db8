/*
 * Keeps the triangles of a collision shape together with a Bullet bounding tree over them. Build
 * checks the input, and the constructor copies it and builds the tree, after which the mesh stays
 * as it is. Search reports triangles whose boxes lie near a path, which may be too many; callers
 * fetch each with TriangleAt and test it exactly.
 */
#include "engine/collision/collision_mesh.h"

#include <BulletCollision/CollisionShapes/btOptimizedBvh.h>
#include <BulletCollision/CollisionShapes/btTriangleIndexVertexArray.h>

#include <algorithm>

#include "engine/base.h"

namespace engine {
namespace {

// Limit of the quantized tree, which stores triangle indices in the bits left by the part number.
constexpr std::size_t MostQuantizedTriangles = std::size_t(1) << (31 - MAX_NUM_PARTS_IN_BITS);
constexpr float LargestCoordinate = 1e9f;

btVector3 ToTree(Vec3 v) { return {v.x, v.y, v.z}; }

// Hands Bullet's finds on to a Visitor. The first number, the part, is dropped, as the tree is
// built from a single one.
class Forwarder final : public btNodeOverlapCallback {
 public:
  explicit Forwarder(CollisionMesh::Visitor& visitor) : visitor(visitor) {}
  void processNode(int, int triangle) override { visitor.Visit(std::size_t(triangle)); }

 private:
  CollisionMesh::Visitor& visitor;
};

}  // namespace

std::shared_ptr<const CollisionMesh> CollisionMesh::Build(std::span<const Vec3> points,
                                                          std::span<const std::uint32_t> triangles) {
  if (triangles.size() % 3 != 0) throw DataError("The corners of a collision mesh do not make whole triangles");
  for (const std::uint32_t index : triangles) {
    if (index >= points.size()) throw DataError("A collision triangle names a point that is not there");
    // Written as a negated "all less than" so that NaN is refused as well, since it compares
    // false.
    if (!glm::all(glm::lessThan(glm::abs(points[index]), Vec3(LargestCoordinate)))) {
      throw DataError("A point of a collision mesh is out of range");
    }
  }
  return std::shared_ptr<const CollisionMesh>(new CollisionMesh(points, triangles));
}

std::shared_ptr<const CollisionMesh> CollisionMesh::Box(const Bounds& box) {
  // Two triangles per side, wound counter-clockwise as seen from outside. The bits of a corner's
  // number choose the maximum along x, y and z: corner 5 is 1 + 4, so it has the largest x and z
  // and the smallest y.
  static constexpr std::uint32_t Sides[] = {0, 2, 1, 1, 2, 3, 4, 5, 6, 5, 7, 6, 0, 1, 4, 1, 5, 4,
                                            2, 6, 3, 3, 6, 7, 0, 4, 2, 2, 4, 6, 1, 3, 5, 3, 7, 5};
  Vec3 corners[8];
  for (int i = 0; i < 8; ++i) corners[i] = glm::mix(box.Min(), box.Max(), glm::bvec3(i & 1, i & 2, i & 4));
  return Build(corners, Sides);
}

CollisionMesh::CollisionMesh(std::span<const Vec3> source, std::span<const std::uint32_t> triangles)
    : points(source.begin(), source.end()), indices(triangles.begin(), triangles.end()) {
  // A mesh without triangles gets no tree, and Search then finds nothing.
  if (indices.empty()) return;
  Vec3 low = points[indices[0]], high = low;
  // Goes over the indices and not the points, so a point that no triangle uses does not widen the
  // bounds.
  for (const std::uint32_t index : indices) {
    low = glm::min(low, points[index]);
    high = glm::max(high, points[index]);
  }
  bounds = Bounds::Between(low, high);

  // The array refers to the members' memory without copying it, and serves just for the build
  // below.
  btTriangleIndexVertexArray array(int(TriangleCount()), reinterpret_cast<int*>(indices.data()),
                                   3 * sizeof(std::uint32_t), int(points.size()), &points[0].x, sizeof(Vec3));
  tree = std::make_unique<btOptimizedBvh>();
  // Quantized nodes are smaller but have fewer bits for the index, so larger meshes get plain
  // ones.
  tree->build(&array, TriangleCount() < MostQuantizedTriangles, ToTree(low), ToTree(high));
}

// Defined where btOptimizedBvh is a complete type, which deleting the tree requires.
CollisionMesh::~CollisionMesh() = default;

Triangle CollisionMesh::TriangleAt(std::size_t index, const Mat4& place) const {
  const std::uint32_t* corners = &indices[index * 3];
  return {MovePoint(place, points[corners[0]]), MovePoint(place, points[corners[1]]),
          MovePoint(place, points[corners[2]])};
}

void CollisionMesh::Search(Vec3 from, Vec3 to, Vec3 reach, Visitor& visitor) const {
  if (!tree) return;
  Forwarder forwarder(visitor);
  // A path no longer than the smallest reach is searched as one box around both ends. This also
  // covers a path of length 0, as Touches asks for, which has no direction to cast along.
  if (glm::length(to - from) <= std::min({reach.x, reach.y, reach.z})) {
    tree->reportAabbOverlappingNodex(&forwarder, ToTree(glm::min(from, to) - reach),
                                     ToTree(glm::max(from, to) + reach));
  } else {
    tree->reportBoxCastOverlappingNodex(&forwarder, ToTree(from), ToTree(to), ToTree(-reach), ToTree(reach));
  }
}

}  // namespace engine
