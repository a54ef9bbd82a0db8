#pragma once

#include <string>

#include "host/loading/chunk_loader.h"
#include "host/loading/region_packs.h"
#include "host/regions/neighbour_metadata.h"
#include "runtime/collections.h"

namespace orvessa {

// Brings one region into the scene as the main one, in the richest form that its job has: a pack, chunks that are
// streamed, or chunks that are all loaded now.
class RegionLoader final : public MainTasks {
 public:
  struct Helpers {
    RegionIndex& index;
    NeighbourMetadata& metadata;
    RegionPacks& packs;
    ChunkLoader& chunks;
    GeometryImport& geometry;
  };

  RegionLoader(StreamState& stream, StreamWork& work, const Helpers& helpers)
      : stream(stream), work(work), with(helpers) {}
  ~RegionLoader() { StopTasks(); }

  // It is the main region from the call on. After a failure the caller unloads it. `progress` may be empty.
  Task<> LoadRegion(std::string job, CancelToken token, WorldHost::PhaseSink progress);

 private:
  Task<> OpenCatalog(SharedRegion region, RegionFiles files, CancelToken token);
  Task<> LoadWhole(SharedRegion region, RegionFiles files, Snapshot<Region> index, CancelToken token,
                   WorldHost::PhaseSink progress);
  void RequireMain(const SharedRegion& region, const CancelToken& token) const;

  StreamState& stream;
  StreamWork& work;
  const Helpers with;
};

}  // namespace orvessa
