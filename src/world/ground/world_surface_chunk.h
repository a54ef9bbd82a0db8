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

// What is known about the ground at a position holds for as long as this stays the same.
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

  // From the meshes below the anchor, a slice in each frame. A failure, or a chunk without any ground, leaves no
  // component behind.
  static Task<> Build(Ref<SceneObject> anchor, CancelToken token);
  // Nothing for no parts.
  static WorldSurfaceChunk* BuildPrepared(SceneObject& anchor, std::span<const GroundPart> parts);

  // For all who build on an anchor over several frames.
  static double SliceMilliseconds();
  // CancelledError when the token is cancelled or the anchor is gone.
  static void Current(Ref<SceneObject> anchor, const CancelToken& token);
  static Task<> NextFrame(Ref<SceneObject> anchor, CancelToken token);

  // ---- Finding chunks. A list is good until the next query.

  using List = std::span<WorldSurfaceChunk* const>;
  // All that exist, the oldest first.
  static List Active();
  // Changes with the set of surfaces.
  static std::uint32_t Revision();
  static GroundCellStamp GroundStamp(Vec3 position);
  // Those that may have ground at the position's x and z; with `groundWindow`, also near its height.
  static List GroundCandidates(Vec3 position, bool groundWindow);
  // The same for a disc, near its height. None when it does not lie in one cell: then ask for each point.
  static std::optional<List> GroundCandidatesNear(Vec3 position, float radius);
  // Once in each recorded frame.
  static void FlushPerformanceCounters();

  // ---- Asking one

  bool MayGroundIntersect(Vec3 position);
  bool MayGroundIntersectNear(Vec3 position, float radius);
  // The surface that is nearest in height, from GroundAbove above the position to GroundBelow below.
  std::optional<Hit> GroundRaycast(Vec3 position);
  // Nothing while the anchor is not active.
  std::optional<Hit> Raycast(const Ray& ray, float maximum);
  std::size_t TriangleCount() const;

  // Frees the surfaces ahead of the component's end.
  void Release();

  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override { Release(); }

 private:
  friend class GroundIndex;
  struct Cells {  // both ends included
    std::int32_t minX, minZ, maxX, maxZ;
    bool operator==(const Cells&) const = default;
  };

  const WorldGroundBounds& FollowAnchor();

  std::vector<GroundPart> parts;
  std::deque<CollisionBody> bodies;  // the parts where the anchor stands
  WorldGroundBounds worldBounds;
  std::uint32_t poseRevision = 0, indexedRevision = 0;  // 0: never, not in the index
  std::optional<Cells> cells;                           // none in the index: it may be anywhere
};

}  // namespace orvessa
