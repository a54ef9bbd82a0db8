#pragma once

#include <memory>
#include <optional>

#include "engine/collision/collision_mesh.h"
#include "engine/scene/object.h"

struct btDbvtNode;

namespace engine {

class CollisionBody;
class CollisionWorld;

struct Hit {
  Vec3 point{};
  Vec3 normal{};  // faces where the query came from
  float distance = 0;
  const CollisionBody* body = nullptr;
};

/// One shape in one world, for as long as it lives. `place` may scale, shear and mirror.
class CollisionBody {
 public:
  CollisionBody(CollisionWorld& world, std::shared_ptr<const CollisionMesh> mesh, const Mat4& place, int layer);
  /// A box is solid: it touches what lies inside, and a ray or ball that starts there does not meet it.
  CollisionBody(CollisionWorld& world, const Bounds& box, const Mat4& place, int layer);
  CollisionBody(const CollisionBody&) = delete;
  CollisionBody& operator=(const CollisionBody&) = delete;
  ~CollisionBody();

  /// ArgumentError for a number that is not finite.
  void Move(const Mat4& place);
  const Mat4& Placement() const { return place; }
  const Bounds& WorldBounds() const { return bounds; }
  int Layer() const { return layer; }
  void SetLayer(int layer);

  // These test against this body alone.
  std::optional<Hit> Cast(const Ray& ray, float distance) const { return Sweep(ray, 0, distance); }
  std::optional<Hit> Sweep(const Ray& path, float radius, float distance) const;
  bool Touches(Vec3 center, float radius) const;

  bool enabled = true;
  Ref<Object> owner;

 private:
  friend class CollisionWorld;

  template <class F>
  void ForTriangles(Vec3 from, Vec3 to, float radius, F visit) const;
  bool Encloses(Vec3 point) const;

  CollisionWorld* world;  // none once the world has ended
  btDbvtNode* leaf = nullptr;
  std::shared_ptr<const CollisionMesh> mesh;
  Mat4 place{1};
  std::optional<Mat4> inverse;  // none when `place` flattens it
  Bounds bounds;
  int layer = 0;
  bool solid = false;
};

/// True when a query can find anything: its lengths are finite and not negative, and it has a direction.
bool IsSoundQuery(const Ray& path, float radius, float distance);

}  // namespace engine
