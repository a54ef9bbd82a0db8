#pragma once

#include <string>

#include "host/regions/loaded_region.h"
#include "host/regions/region_files.h"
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

 private:
  Task<> OpenCatalog(SharedRegion region, RegionFiles files, CancelToken token);
  Task<> LoadWhole(SharedRegion region, RegionFiles files, Snapshot<Region> index, CancelToken token,
                   WorldHost::PhaseSink progress);
  void RequireMain(const SharedRegion& region, const CancelToken& token) const;

  HostWorld& world;
};

}  // namespace orvessa
