#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engine/collision/collision_body.h"
#include "engine/collision/triangle.h"
#include "engine/render/renderer.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// The opaque parts of one mesh of the world, as an obstacle. Queries use its proxy, a search tree of its triangles,
// while there is one; otherwise they test every triangle.
class ObstructionSurface {
 public:
  static constexpr std::size_t MaximumMeshTriangles = 32768, MaximumMeshVertices = 6 * MaximumMeshTriangles;
  // Building a tree of this size takes about half a millisecond; larger ones are built on a worker.
  static constexpr std::size_t TrianglesBuiltAtOnce = 1024;

  ObstructionSurface(MeshRenderer& renderer, std::vector<int> submeshes);

  std::size_t Triangles() const { return triangles; }
  std::string MeshName() const;
  // Box in world space. Null when the renderer is gone.
  const Bounds* Box();
  // True when Box will return a remembered result.
  bool KnowsBox() const;
  bool IsShown() const;
  // True when walking characters pass through it.
  bool PassThrough();
  // Whether it is large enough to hide a character of that height. Trees never are.
  bool TargetObstacle(float characterHeight);

  bool CanHaveProxy() const;
  bool HasProxy() const { return proxy != nullptr; }
  // False while a worker builds it.
  bool ProxyIsReady();
  std::size_t ProxyBytes() const { return proxy ? proxy->bytes : 0; }
  // `world` must outlive the proxy.
  void CreateProxy(CollisionWorld& world);
  void DropProxy();

  bool Touches(Vec3 center, float radius);
  // Sweeps a ball along the path; with radius 0 it is a ray.
  std::optional<Contact> Sweep(const Ray& path, float radius, float distance);

 private:
  struct Proxy {
    CollisionWorld& world;
    std::size_t bytes = 0;
    Task<std::shared_ptr<const CollisionMesh>> tree;
    std::optional<CollisionBody> body;
  };

  const MeshData* Data() const;
  template <class F>
  void ForCorners(const MeshData& data, F visit) const;
  template <class F>
  void ForTrianglesNear(Vec3 from, Vec3 to, float radius, F visit) const;

  Ref<MeshRenderer> renderer;
  std::vector<int> submeshes;
  std::size_t triangles = 0;
  Bounds box;
  std::uint32_t boxRevision = 0;
  std::optional<bool> passThrough;
  std::optional<Vec3> targetSize;  // zero: it hides nobody
  std::unique_ptr<Proxy> proxy;
  bool unusable = false;  // its tree could not be built
};

}  // namespace orvessa
