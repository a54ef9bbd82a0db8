#pragma once

#include <string>

#include "host/regions/region_files.h"
#include "host/regions/region_state.h"
#include "host/world_host.h"
#include "runtime/collections.h"

namespace orvessa {

class HostWorld;

// Brings one region into the scene as the main one, in the richest form that its job has: a pack, chunks that are
// streamed, or chunks that are all loaded now.
class RegionLoader final : public MainTasks {
 public:
  explicit RegionLoader(HostWorld& world) : world(world) {}
  ~RegionLoader() { StopTasks(); }

  // It is the main region from the call on. After a failure the caller unloads it. `progress` may be empty.
  Task<> LoadRegion(std::string job, CancelToken token, WorldHost::PhaseSink progress);
  // With its neighbours.
  void UnloadRegion();
  // For a region without a budget: in the viewer, or of packaged content. A failure marks the stream.
  Task<> StreamRegion(ChunkIds desired);

  SharedRegion CreateRegion(std::string job, std::string name) const;
  // Its objects go over the next frames.
  void CloseRegion(LoadedRegion& region) const;

 private:
  Task<> OpenCatalog(SharedRegion region, RegionFiles files, CancelToken token);
  Task<> LoadWhole(SharedRegion region, RegionFiles files, Snapshot<Region> index, CancelToken token,
                   WorldHost::PhaseSink progress);
  void RequireMain(const SharedRegion& region, const CancelToken& token) const;

  HostWorld& world;
};

}  // namespace orvessa
