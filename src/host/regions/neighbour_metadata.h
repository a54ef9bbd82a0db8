#pragma once

#include <memory>
#include <string>

#include "host/regions/region_index.h"
#include "measure/base.h"
#include "runtime/collections.h"
#include "runtime/task.h"

namespace orvessa {

class RegionPlanner;

// Opens the index and the catalog of regions, and caches the last few: a player who walks along a border needs the
// same ones repeatedly.
class NeighbourMetadata final : public MainTasks {
 public:
  using Planner = std::shared_ptr<RegionPlanner>;
  static constexpr int MaximumPreparedAdjacentMetadata = 8;
  static constexpr std::int64_t MaximumPreparedAdjacentMetadataBytes = 16 << 20;

  NeighbourMetadata(const StreamState& stream, RegionIndex& index) : stream(stream), index(index) {}
  ~NeighbourMetadata() { StopTasks(); }

  // Returns the planner of a region that is in the scene or cached, otherwise opens a new one.
  Task<Planner> OpenPlanner(std::string job, std::string regionPath, CancelToken token);
  // The same, and also binds the region's job.
  Task<Planner> OpenAdjacentNetworkMetadata(std::string job, CancelToken token);
  // Keeps the planner of the region that is about to be entered, until the next call.
  void KeepForEntry(Planner planner) { entryPlanner = std::move(planner); }
  void RemovePreparedAdjacentMetadata(const std::string& job);
  void Clear() { prepared.Clear(); }

  int Count() const { return int(prepared.size()); }
  std::int64_t Bytes() const { return prepared.Cost(); }

 private:
  Planner Known(const std::string& job);

  const StreamState& stream;
  RegionIndex& index;
  Planner entryPlanner;
  RecentMap<std::string, Planner> prepared{MaximumPreparedAdjacentMetadata, MaximumPreparedAdjacentMetadataBytes};
};

}  // namespace orvessa
