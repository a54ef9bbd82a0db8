#pragma once

#include <string>

#include "host/geometry/geometry_import.h"
#include "host/interest/stream_floor.h"
#include "host/loading/chunk_files.h"
#include "runtime/task.h"

namespace orvessa {

// Makes a chunk of a region's catalog: files, geometry, ground. It stays inactive until its streamer publishes it.
class ChunkLoader final : public MainTasks {
 public:
  ChunkLoader(const StreamState& stream, const StreamInterest& interest, const StreamFloor& floor,
              const ChunkFiles& chunkFiles, GeometryImport& geometry)
      : stream(stream), interest(interest), floor(floor), chunkFiles(chunkFiles), geometry(geometry) {}
  ~ChunkLoader() { StopTasks(); }

  // Creates the region's streamer, which loads through this object and never releases the chunks that carry the player.
  void CreateStreamer(const SharedRegion& region);

 private:
  Task<RegionChunkStreamer::Lease> Load(SharedRegion region, std::string id, CancelToken token);
  Task<LoadedImport> StartImport(const LoadedRegion& region, const RegionStreamChunk& chunk, SceneObject& anchor,
                                 int mipSkip, const CancelToken& token);
  void RequireWanted(const LoadedRegion& region, const CancelToken& token) const;

  const StreamState& stream;
  const StreamInterest& interest;
  const StreamFloor& floor;
  const ChunkFiles& chunkFiles;
  GeometryImport& geometry;
};

}  // namespace orvessa
