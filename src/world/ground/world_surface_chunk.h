#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/collision/collision_body.h"
#include "engine/scene/component.h"
#include "world/ground/world_ground_bounds.h"

namespace orvessa {

// Triangles in the space of a chunk's anchor.
using GroundPart = std::shared_ptr<const CollisionMesh>;

// Version of the ground in one cell: results for a position stay valid while it is unchanged.
struct GroundCellStamp {
  std::int64_t cell = 0;
  std::uint64_t changes = 0;
  bool operator==(const GroundCellStamp&) const = default;
};

// The ground of one chunk or cell, on its anchor. It is never drawn, and is not in the scene's collision world: only
// these queries find it. Main thread.
class WorldSurfaceChunk : public Component {
 public:
  static constexpr float GroundCellSize = 64;
  static constexpr int MaximumPartTriangles = 8192, MaximumTriangles = 2'000'000;
  static constexpr double GameplaySliceMilliseconds = 2, LoadingSliceMilliseconds = 12;

  // ---- Building

  // Builds the ground from the meshes below the anchor, in slices over several frames. No component is left after a
  // failure or when a chunk has no ground.
  static Task<> Build(Ref<SceneObject> anchor, CancelToken token);
  // Returns null when there are no parts.
  static WorldSurfaceChunk* BuildPrepared(SceneObject& anchor, std::span<const GroundPart> parts);

  // Time per frame for everything that is built on an anchor over several frames.
  static double SliceMilliseconds();
  // Throws CancelledError when the token is cancelled or the anchor is gone.
  static void Current(Ref<SceneObject> anchor, const CancelToken& token);
  static Task<> NextFrame(Ref<SceneObject> anchor, CancelToken token);

  // ---- Finding chunks. A list is good until the next query.

  using List = std::span<WorldSurfaceChunk* const>;
  // All chunks, the oldest first.
  static List Active();
  // Changes whenever a chunk is added or removed.
  static std::uint32_t Revision();
  static GroundCellStamp GroundStamp(Vec3 position);
  // Chunks that may have ground at the position's x and z; with `groundWindow`, also near its height.
  static List GroundCandidates(Vec3 position, bool groundWindow);
  // The same for a disc, near its height. None when the disc spans several cells: then query each point.
  static std::optional<List> GroundCandidatesNear(Vec3 position, float radius);
  // Once in each recorded frame.
  static void FlushPerformanceCounters();

  // ---- Queries on one chunk

  bool MayGroundIntersect(Vec3 position);
  bool MayGroundIntersectNear(Vec3 position, float radius);
  // The surface that is nearest in height, from GroundAbove above the position to GroundBelow below.
  std::optional<Hit> GroundRaycast(Vec3 position);
  // Returns nothing while the anchor is inactive.
  std::optional<Hit> Raycast(const Ray& ray, float maximum);
  std::size_t TriangleCount() const;

  // Frees the surfaces before the component is destroyed.
  void Release();

  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override { Release(); }

 private:
  friend class GroundIndex;
  struct Cells {  // inclusive
    std::int32_t minX, minZ, maxX, maxZ;
    bool operator==(const Cells&) const = default;
  };

  const WorldGroundBounds& FollowAnchor();

  std::vector<GroundPart> parts;
  std::deque<CollisionBody> bodies;  // the parts, placed by the anchor's pose
  WorldGroundBounds worldBounds;
  std::uint32_t poseRevision = 0, indexedRevision = 0;  // 0: the pose was never read; the chunk is not in the index
  std::optional<Cells> cells;  // where the index has the chunk; nothing when it has to be searched for every position
};

}  // namespace orvessa
