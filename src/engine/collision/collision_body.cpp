/*
 * Places a shared mesh in a collision world and tests rays, balls and points against it. Move
 * derives the inverse and the world bounds from `place`, and the queries rely on both. Sweep first
 * cuts the path down to the part near the bounds; ForTriangles then picks candidates from the
 * mesh's tree, and the exact test is done on each triangle.
 */
#include "engine/collision/collision_body.h"

#include <algorithm>
#include <cmath>

#include "engine/collision/collision_world.h"

namespace engine {
namespace {

constexpr int LayerCount = 32;

// Boxes only choose the triangles to test, so they may be too large but never too small.
float Slack(const Bounds& box) { return 1e-3f + 1e-6f * glm::length(glm::abs(box.center) + box.extents); }

bool IsFinite(const Mat4& matrix) {
  // The qualifier is needed, because this overload hides the ones in the outer namespace.
  return engine::IsFinite(matrix[0]) && engine::IsFinite(matrix[1]) && engine::IsFinite(matrix[2]) &&
         engine::IsFinite(matrix[3]);
}

template <class F>
class Visiting final : public CollisionMesh::Visitor {
 public:
  explicit Visiting(F visit) : visit(visit) {}
  void Visit(std::size_t triangle) override { visit(triangle); }

 private:
  F visit;
};

}  // namespace

bool IsSoundQuery(const Ray& path, float radius, float distance) {
  return IsFinite(path.origin) && IsFinite(path.direction) && path.direction != Vec3(0) && std::isfinite(radius) &&
         std::isfinite(distance) && radius >= 0 && distance >= 0;
}

CollisionBody::CollisionBody(CollisionWorld& world, std::shared_ptr<const CollisionMesh> mesh, const Mat4& place,
                             int layer)
    : world(&world), mesh(std::move(mesh)) {
  if (!this->mesh) throw NullArgumentError("A collision body needs a mesh", "mesh");
  // The layer is checked before Move puts the body into the world. A constructor that throws runs
  // no destructor to take it out again.
  SetLayer(layer);
  Move(place);
}

CollisionBody::CollisionBody(CollisionWorld& world, const Bounds& box, const Mat4& place, int layer)
    : CollisionBody(world, CollisionMesh::Box(box), place, layer) {
  solid = true;
}

CollisionBody::~CollisionBody() {
  if (world) world->Remove(*this);
}

void CollisionBody::SetLayer(int value) {
  if (value < 0 || value >= LayerCount) throw RangeError("A layer is a number from 0 to 31", "layer");
  layer = value;
}

void CollisionBody::Move(const Mat4& value) {
  // Throws before anything changes, so a refused place leaves the body as it was.
  if (!IsFinite(value)) throw ArgumentError("The place of a collision body is not finite", "place");
  place = value;
  inverse = glm::inverse(place);
  // A flattening place, such as a scale of 0 along one axis, has no finite inverse.
  if (!IsFinite(*inverse)) inverse.reset();
  bounds = mesh->Extent().Under(place);
  bounds.Grow(Slack(bounds));
  if (world) world->Put(*this);
}

// The tree is searched in the mesh's own space, and the triangles are tested in the world, where a ball is round.
template <class F>
void CollisionBody::ForTriangles(Vec3 from, Vec3 to, float radius, F visit) const {
  Visiting visitor([&](std::size_t index) { visit(mesh->TriangleAt(index, place)); });
  // Without an inverse the tree cannot be searched, so every triangle is visited.
  if (!inverse) {
    for (std::size_t i = 0; i < mesh->TriangleCount(); ++i) visitor.Visit(i);
    return;
  }
  // Turns the ball's box into mesh space: under a scale of 2, a radius of 1 becomes a reach of
  // about 0.5.
  const Vec3 reach = Bounds{{}, Vec3(radius + Slack(bounds))}.Under(*inverse).extents;
  mesh->Search(MovePoint(*inverse, from), MovePoint(*inverse, to), reach, visitor);
}

// A point exactly on a side is not enclosed.
bool CollisionBody::Encloses(Vec3 point) const {
  return solid && inverse &&
         glm::all(glm::lessThan(glm::abs(MovePoint(*inverse, point) - mesh->Extent().center), mesh->Extent().extents));
}

std::optional<Hit> CollisionBody::Sweep(const Ray& path, float radius, float distance) const {
  if (!enabled || !IsSoundQuery(path, radius, distance) || Encloses(path.origin)) return {};
  const Bounds reached{bounds.center, bounds.extents + radius};
  const std::optional<float> enters = Meets(path, reached);
  if (!enters || *enters > distance) return {};
  // No way through a box is longer than its diagonal. With extents of (1, 2, 2) that is 6, so a
  // path that enters at 50 is searched up to 56, even if it may go on to 1000.
  const float leaves = std::min(distance, *enters + 2 * glm::length(reached.extents));

  std::optional<Hit> nearest;
  ForTriangles(path.At(*enters), path.At(leaves), radius, [&](const Triangle& triangle) {
    // Each contact shortens the distance for the triangles after it, so the order of the visits
    // does not matter for how near the hit is.
    if (const auto contact = triangle.Sweep(path, radius, nearest ? nearest->distance : distance)) {
      nearest = Hit{contact->point, contact->normal, contact->distance, this};
    }
  });
  return nearest;
}

bool CollisionBody::Touches(Vec3 center, float radius) const {
  // The direction is there just to pass the check, which refuses a zero one.
  if (!enabled || !IsSoundQuery({center, {0, 0, 1}}, radius, 0)) return false;
  // A ball deep inside a box reaches none of its sides, so the triangles alone would miss it.
  bool touches = Encloses(center);
  ForTriangles(center, center, radius,
               [&](const Triangle& triangle) { touches = touches || triangle.Touches(center, radius); });
  return touches;
}

}  // namespace engine
