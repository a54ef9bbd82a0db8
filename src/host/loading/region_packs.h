#pragma once

#include <string>

#include "host/delivery/region_files.h"
#include "host/regions/stream_state.h"
#include "runtime/files.h"

namespace orvessa {

// Regions that come as one prebuilt pack: delivered with their job, or put beside it by a developer.
class RegionPacks final : public MainTasks {
 public:
  RegionPacks(const StreamState& stream, const FilePath& dataFolder)
      : stream(stream), devPackSource(dataFolder / "dev-packs") {}
  ~RegionPacks() { StopTasks(); }

  // Builds the pack of a region whose catalog is loaded, and adds a streamer for its cells; does nothing when there
  // is no pack.
  Task<> LoadRegionPack(SharedRegion region, RegionFiles files, CancelToken token, WorldHost::PhaseSink progress);

  // Copies the packs in dev-packs/maps/JOB/REGION/pack to the content folder. This function and ClearDevPacks block,
  // and return a report.
  std::string ImportDevPacks() const;
  // Removes all packs, including downloaded ones.
  std::string ClearDevPacks() const;

 private:
  Task<> EnsureServerPack(SharedRegion region, RegionFiles files, CancelToken token, WorldHost::PhaseSink progress);

  const StreamState& stream;
  const FilePath devPackSource;
};

}  // namespace orvessa
