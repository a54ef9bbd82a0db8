/*
 * Tests a ball or a line against chosen submeshes of one renderer. Touches and Sweep use the
 * collision body when ProxyIsReady, and otherwise go through the mesh's triangles, so an answer
 * does not have to wait for a build. CreateProxy starts the tree, on a worker for large meshes,
 * and ProxyIsReady later turns it into a body and keeps it at the renderer's place. The box is
 * cached by pose revision.
 */
#include "world/obstruction/obstruction_surface.h"

#include "engine/collision/collision_mesh.h"
#include "engine/render/mesh.h"
#include "engine/scene/scene_object.h"
#include "world/drawing/world_chunk_draw_merge.h"
#include "world/ground/tree_names.h"
#include "world/ground/world_ground_exclusion.h"

namespace orvessa {
namespace {

// Sizes in heights of a character: a wall is this tall and one wide, a block is this wide in both directions.
constexpr float WallHeight = 1.5f, BlockWidth = 2.5f;

// The result is valid until the next call.
std::span<const Vec3> PointsOf(const MeshData& data) {
  static std::vector<Vec3> points;
  data.Read(Attribute::Position, points);
  return points;
}

}  // namespace

ObstructionSurface::ObstructionSurface(MeshRenderer& renderer, std::vector<int> parts)
    : renderer(renderer), submeshes(std::move(parts)) {
  // Reads the member, because `parts` has been moved from. The renderer must have a mesh here.
  for (const int part : submeshes) triangles += renderer.mesh->Parts()[part].indexCount / 3;
}

std::string ObstructionSurface::MeshName() const { return renderer && renderer->mesh ? renderer->mesh->name : "?"; }

const MeshData* ObstructionSurface::Data() const {
  return renderer && renderer->mesh ? renderer->mesh->Data() : nullptr;
}

bool ObstructionSurface::KnowsBox() const { return renderer && renderer->Owner().PoseRevision() == boxRevision; }

// The box is computed again when the pose revision differs. The returned pointer leads to the
// member, so a later call can change what it shows.
const Bounds* ObstructionSurface::Box() {
  if (KnowsBox()) return &box;
  if (!renderer || !renderer->mesh) return nullptr;
  boxRevision = renderer->Owner().PoseRevision();
  box = renderer->WorldBounds();
  return &box;
}

bool ObstructionSurface::IsShown() const {
  return renderer && renderer->Owner().IsActiveInScene() && WorldChunkDrawMerge::Drawable(renderer.Get());
}

bool ObstructionSurface::PassThrough() {
  // Decided once and then kept. The renderer must be alive at the first call.
  if (!passThrough) passThrough = WorldGroundExclusion::Excluded(*renderer);
  return *passThrough;
}

bool ObstructionSurface::TargetObstacle(float characterHeight) {
  if (!targetSize) {
    const Mesh* mesh = renderer->mesh.Get();
    const bool hides = mesh && !TreeObject(mesh->name) && !SourceTreeMesh(mesh->name) && !PassThrough();
    // Extents are half sizes, hence the factor 2. Trees and objects that can be walked through get
    // size zero, which fails both tests below. The size is kept, so a later change of scale has no
    // effect.
    targetSize = hides ? glm::abs(renderer->Owner().WorldScale() * 2.f * mesh->bounds.extents) : Vec3(0);
  }
  // The height must be above zero. For a character of 2 m, a wall 3 m high and 2 m wide counts
  // (1.5 and 1), and so does a block of 5 by 5 m at whatever height.
  const Vec3 size = *targetSize / characterHeight;
  return (size.y >= WallHeight && std::max(size.x, size.z) >= 1) || std::min(size.x, size.z) >= BlockWidth;
}

bool ObstructionSurface::CanHaveProxy() const {
  const MeshData* data = Data();
  // The vertex limit applies to the whole mesh, the triangle limit to the chosen submeshes. After
  // a failed build `unusable` rules out further tries.
  return data && !unusable && data->vertexCount <= MaximumMeshVertices && triangles <= MaximumMeshTriangles;
}

template <class F>
void ObstructionSurface::ForCorners(const MeshData& data, F visit) const {
  for (const int index : submeshes) {
    const MeshPart& part = data.parts[index];
    const std::uint32_t* corner = data.indices.data() + part.firstIndex;
    // Indices are relative to the part: 0, 1, 2 with a base vertex of 100 become 100, 101, 102.
    for (std::uint32_t left = part.indexCount / 3; left > 0; --left, corner += 3)
      visit(corner[0] + part.baseVertex, corner[1] + part.baseVertex, corner[2] + part.baseVertex);
  }
}

// The tree lies in the mesh's own space, so it need not be built again when its chunk moves.
void ObstructionSurface::CreateProxy(CollisionWorld& world) {
  const std::span<const Vec3> all = PointsOf(*Data());
  constexpr std::uint32_t Unused = ~0u;
  // Maps mesh vertices to compact ones, so shared corners are stored once and vertices of other
  // submeshes are left out. Triangles 10, 11, 12 and 10, 12, 13 become 4 points with the indices
  // 0, 1, 2, 0, 2, 3.
  std::vector<std::uint32_t> places(all.size(), Unused), indices;
  std::vector<Vec3> points;
  indices.reserve(3 * triangles);
  ForCorners(*Data(), [&](auto... corners) {
    for (const std::uint32_t corner : {corners...}) {
      if (places[corner] == Unused) {
        places[corner] = std::uint32_t(points.size());
        points.push_back(all[corner]);
      }
      indices.push_back(places[corner]);
    }
  });

  // The byte count must be taken before the vectors are moved into the build.
  proxy.reset(new Proxy{world, points.size() * sizeof(Vec3) + indices.size() * sizeof(std::uint32_t)});
  // The build owns its data, since PointsOf's buffer may be overwritten while a worker runs. Bad
  // data gives a null tree, which ProxyIsReady turns into `unusable`.
  auto build = [points = std::move(points), indices = std::move(indices)]() -> std::shared_ptr<const CollisionMesh> {
    try {
      return CollisionMesh::Build(points, indices);
    } catch (const DataError&) {
      return nullptr;
    }
  };
  proxy->tree = triangles > TrianglesBuiltAtOnce ? RunOnWorker(std::move(build)) : decltype(proxy->tree)::Done(build());
}

void ObstructionSurface::DropProxy() { proxy.reset(); }

bool ObstructionSurface::ProxyIsReady() {
  if (!proxy || !renderer || unusable) return false;
  const Mat4& place = renderer->Owner().LocalToWorld();
  if (!proxy->body) {
    // Checked first, so that Wait below does not hold up the frame.
    if (!proxy->tree.IsCompleted()) return false;
    std::shared_ptr<const CollisionMesh> tree = proxy->tree.Wait();
    if ((unusable = !tree)) return false;
    proxy->body.emplace(proxy->world, std::move(tree), place, 0);
  }
  // The tree stays as it is when the chunk moves; the body just gets the new placement.
  if (proxy->body->Placement() != place) proxy->body->Move(place);
  return true;
}

// Most triangles are passed over by their box in the mesh's own space, before anything is transformed.
template <class F>
void ObstructionSurface::ForTrianglesNear(Vec3 from, Vec3 to, float radius, F visit) const {
  const MeshData* data = Data();
  if (!data) return;
  Bounds way = Bounds::Between(glm::min(from, to), glm::max(from, to));
  // The margin also gives thickness to the box of a line that runs along an axis.
  way.Grow(radius + 0.001f);
  way = way.Under(renderer->Owner().WorldToLocal());
  const Vec3 low = way.Min(), high = way.Max();
  const Mat4& place = renderer->Owner().LocalToWorld();
  const std::span<const Vec3> points = PointsOf(*data);
  ForCorners(*data, [&](std::uint32_t first, std::uint32_t second, std::uint32_t third) {
    const Vec3 &a = points[first], &b = points[second], &c = points[third];
    for (const int axis : {0, 2, 1}) {
      if (std::max({a[axis], b[axis], c[axis]}) < low[axis] || std::min({a[axis], b[axis], c[axis]}) > high[axis])
        return;
    }
    // Passing the box test does not mean a hit; the visitor does the exact test in world space. It
    // must not call PointsOf, because `points` still refers to the shared buffer.
    visit(Triangle{MovePoint(place, a), MovePoint(place, b), MovePoint(place, c)});
  });
}

bool ObstructionSurface::Touches(Vec3 center, float radius) {
  if (ProxyIsReady()) return proxy->body->Touches(center, radius);
  Bounds reach = box;
  reach.Grow(radius);
  // The cached box may rule out a touch only while it fits the current pose; otherwise the
  // triangles are tested.
  if (KnowsBox() && !reach.Contains(center)) return false;
  bool touches = false;
  ForTrianglesNear(center, center, radius, [&](const Triangle& near) { touches |= near.Touches(center, radius); });
  return touches;
}

std::optional<Contact> ObstructionSurface::Sweep(const Ray& path, float radius, float distance) {
  if (ProxyIsReady()) {
    const std::optional<Hit> hit = proxy->body->Sweep(path, radius, distance);
    return hit ? std::optional(Contact{hit->point, hit->normal, hit->distance}) : std::nullopt;
  }
  std::optional<Contact> nearest;
  ForTrianglesNear(path.origin, path.At(distance), radius, [&](const Triangle& near) {
    const std::optional<Contact> contact = radius > 0 ? near.Sweep(path, radius, distance) : near.Cast(path, distance);
    // Each contact shortens the distance for the triangles that follow, so the last one found is
    // the nearest. After a contact at 3 m, one at 2 m replaces it and one at 4 m is out of reach.
    if (contact) distance = (nearest = contact)->distance;
  });
  return nearest;
}

}  // namespace orvessa
