#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "host/delivery/content_jobs.h"
#include "host/delivery/region_files.h"
#include "host/regions/stream_work.h"
#include "runtime/collections.h"
#include "runtime/task.h"
#include "world/regions/region_bounds.h"
#include "world/world_tile.h"

namespace orvessa {

// Maps positions to regions, and reads the regions' indexes. Positions are in the engine's space; one that is not
// finite or lies far beyond any world belongs to no region.
class RegionIndex final : public MainTasks {
 public:
  struct Neighbour {
    WorldTile tile;
    std::string job;
  };

  RegionIndex(const StreamState& stream, const StreamWork& work, ContentJobs& jobs)
      : stream(stream), work(work), jobs(jobs) {}
  ~RegionIndex() { StopTasks(); }

  // Returns the job of the region that contains the position, or throws WorldRegionUnavailableError.
  Task<std::string> ResolveNetworkRegion(Vec3 position, CancelToken token);
  // Returns an empty id where there is no region, and when there is no index of the tiles.
  const std::string& NetworkPointJob(Vec3 position) const;
  // Decides by the tiles or, without an index of them, by the bounds read so far.
  bool Covers(const std::string& job, Vec3 position) const;
  // True when the position lies in the main region.
  bool SameNetworkTile(Vec3 position) const;
  // The neighbour under a position, if it may be walked on.
  LoadedRegion* Serving(Vec3 position) const;
  // The maps of the eight tiles around that of the position.
  std::vector<Neighbour> NeighboursOf(Vec3 position) const;

  Task<RegionFiles> FilesOf(std::string job, CancelToken token);
  Task<Bytes> Read(std::shared_ptr<Job> job, Output file, CancelToken token);
  Task<Snapshot<Region>> ReadRegion(std::string job, CancelToken token);
  // For content without a game release. Binding a game release already reads the locations.
  Task<> LoadWorldLocations();

  // Drops the indexes and file lists of delivered regions that are not in use.
  void TrimWorldRegionMetadata(const std::string& requested);
  void Clear() { regionMetadata.clear(); }

 private:
  const StreamState& stream;
  const StreamWork& work;
  ContentJobs& jobs;
  std::map<std::string, Snapshot<Region>> regionMetadata;
  bool ownersWarned = false;
};

}  // namespace orvessa
