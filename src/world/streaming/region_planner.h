#pragma once

#include <memory>
#include <string>

#include "runtime/semaphore.h"
#include "world/regions/region_streaming_catalog.h"
#include "world/streaming/region_plan.h"
#include "world/streaming/world_residency_budget.h"

namespace orvessa {

class ContentDeliverySession;
class ContentJobIndex;
class GameDownloadPlan;

// The planner of one delivered region: which files its chunks need, and which chunks fit a budget. It reads their
// small companions only, on a worker, one plan at a time. Any thread.
class RegionPlanner final : public WorkerTasks {
 public:
  static constexpr double InitialRadius = 4;
  static constexpr int InitialChunkLimit = 16, MetadataCandidateLimit = 256;
  // Limits for new chunks in one pass: the usual one, the larger one for a backlog, and the number of missing chunks
  // that counts as a backlog.
  static constexpr int OptionalImportsPerPass = 8, BacklogImportsPerPass = 16, BacklogThreshold = 24;
  static constexpr std::int64_t MetadataByteLimit = 16 << 20;  // per plan
  static constexpr int ClosureChunkLimit = 256, ClosureFileReferenceLimit = 131'072;

  static Task<std::shared_ptr<RegionPlanner>> Open(std::shared_ptr<ContentDeliverySession> session, std::string jobId,
                                                   std::string regionPath, CancelToken token);
  RegionPlanner(std::shared_ptr<ContentDeliverySession> session, Snapshot<ContentJobIndex> job, std::string regionPath,
                Snapshot<RegionStreamingCatalog> catalog);
  // Returns a second planner, whose plans neither wait for this one's nor displace its chunks from the cache.
  std::shared_ptr<RegionPlanner> PreparationPlanner() const;

  const std::string& JobID() const;
  const std::shared_ptr<ContentDeliverySession>& Session() const { return session; }
  const Snapshot<RegionStreamingCatalog>& Catalog() const { return catalog; }
  // Size of the index files that the planner was made from.
  std::int64_t MetadataBytes() const;

  // Chunks that must be loaded before a player is placed at the position.
  ChunkIds Initial(Vec3 position) const { return catalog->AroundOrColumn(position, InitialRadius); }
  Task<RegionPlan> PlanInitial(Vec3 position, CancelToken token);
  // Admits all `required` chunks, or throws DataError; then as many of `nearby`, in its order, as fit.
  Task<RegionPlan> Plan(ChunkIds required, ChunkIds nearby, ResidencyLimits limits, CancelToken token);
  std::shared_ptr<GameDownloadPlan> Files(const RegionPlan& plan) const;

  // Returns the resident chunks of `nearby` and the first few others. Missing chunks that are required are planned
  // anyway.
  static ChunkIds ProgressiveCandidates(const ChunkIds& required, const ChunkIds& nearby, const ChunkIds& resident,
                                        int maximumNewChunks);

 private:
  struct Planning;

  Task<> AddChunk(Planning* planning, std::string id, bool mandatory);
  Task<Snapshot<ChunkClosure>> ReadClosure(Planning* planning, std::string geometryPath);

  const std::shared_ptr<ContentDeliverySession> session;
  const Snapshot<ContentJobIndex> job;
  const std::string regionPath;
  const Snapshot<RegionStreamingCatalog> catalog;
  Semaphore gate{1};  // guards the cache
  RecentMap<std::string, Snapshot<ChunkClosure>> closures{ClosureChunkLimit, ClosureFileReferenceLimit};
};

}  // namespace orvessa
