#pragma once

#include <string>

#include "host/regions/loaded_region.h"
#include "runtime/task.h"

namespace orvessa {

class HostWorld;

// Makes a chunk of a region's catalogue: files, geometry, ground. It stays inactive until its streamer publishes it.
class ChunkLoader final : public MainTasks {
 public:
  explicit ChunkLoader(HostWorld& world) : world(world) {}
  ~ChunkLoader() { StopTasks(); }

  // Gives the region a streamer that loads through this one, and never lets go of what carries the player.
  void CreateStreamer(const SharedRegion& region);

 private:
  Task<RegionChunkStreamer::Lease> Load(SharedRegion region, std::string id, CancelToken token);
  Task<LoadedImport> StartImport(const LoadedRegion& region, const RegionStreamChunk& chunk, SceneObject& anchor,
                                 int mipSkip, const CancelToken& token);
  void RequireWanted(const LoadedRegion& region, const CancelToken& token) const;

  HostWorld& world;
};

}  // namespace orvessa
