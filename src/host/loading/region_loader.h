#pragma once

#include <string>

#include "host/loading/chunk_loader.h"
#include "host/loading/region_packs.h"
#include "host/regions/neighbour_metadata.h"
#include "runtime/collections.h"

namespace orvessa {

// Loads one region as the main one, in the best form that its job offers: a pack, streamed chunks, or chunks that are
// all loaded at once.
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

  // The region is the main one as soon as this is called. After a failure the caller must unload it. `progress` may be
  // empty.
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
