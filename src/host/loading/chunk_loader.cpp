/*
 * Turns a chunk id into an inactive scene object with geometry and ground, owned by a lease that
 * the region's streamer receives. Load waits for the files, creates the anchor, imports the
 * geometry and builds the surface, in that order. RequireWanted runs at the start and after each
 * wait, because the token, the region or the pause may have changed meanwhile. When it throws, the
 * lease goes out of scope and takes the partly built chunk with it.
 */
#include "host/loading/chunk_loader.h"

#include "import/astc/astc_mip_policy.h"
#include "import/pacing/world_load_priority.h"
#include "measure/game_performance.h"
#include "measure/lap_timer.h"
#include "measure/load_profiler.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {
namespace {

class ImportedChunk final : public StreamLease {
 public:
  ImportedChunk(SceneObject& anchor, std::weak_ptr<WorldTeardown> teardown)
      : anchor(anchor), teardown(std::move(teardown)) {}

  // The import must stay until the objects that use it are destroyed.
  ~ImportedChunk() override {
    const auto scope = GamePerformance::Measure("World.ReleaseChunk");
    GamePerformance::Increment("world.chunks_released");
    if (const auto slowly = teardown.lock())
      slowly->Retire({.root = anchor.Release(), .hideNow = true, .done = [kept = std::move(import)]() mutable {
                        // The import moves into the callback, so it outlives this lease and is
                        // released only when the teardown reports the anchor as done.
                        GeometryImport::ReleaseImport(kept);
                      }});
  }

  void Publish() override {
    const auto scope = GamePerformance::Measure("World.PublishChunk");
    anchor->SetActive(true);
    GamePerformance::Increment("world.chunks_published");
  }

  // Declared before the anchor: members are destroyed in reverse order, so without a teardown the
  // anchor still goes first.
  LoadedImport import;
  Owned<SceneObject> anchor;

 private:
  const std::weak_ptr<WorldTeardown> teardown;
};

}  // namespace

void ChunkLoader::CreateStreamer(const SharedRegion& region) {
  // The load callback holds the region weakly, because the region owns the streamer and a strong
  // reference would keep both alive forever. If the region is gone, the conversion back to a
  // shared pointer throws. The second callback can use a plain reference, as it lives inside the
  // region's own streamer.
  region->streamer = std::make_unique<RegionChunkStreamer>(
      [this, owner = std::weak_ptr(region)](std::string id, CancelToken token) {
        return Load(SharedRegion(owner), std::move(id), std::move(token));
      },
      [this, &owner = *region] {
        return stream.host.networkWorld ? floor.ProtectedOwnedNetworkChunks(owner) : ChunkIds();
      });
}

void ChunkLoader::RequireWanted(const LoadedRegion& region, const CancelToken& token) const {
  // A pause does not stop the opening of a world, which also loads chunks of the neighbours.
  const bool rests = stream.host.streamingPaused && !stream.Opening();
  // A region that is no longer live ends the load even if nobody cancelled its token.
  if (token.IsCancelled() || !stream.IsLive(region) || rests) throw CancelledError(token);
}

Task<RegionChunkStreamer::Lease> ChunkLoader::Load(SharedRegion region, std::string id, CancelToken token) {
  GamePerformance::Increment("world.chunk_load_requests");
  RequireWanted(*region, token);
  co_await chunkFiles.NetworkChunkFilesReady(region->job, id, token);
  RequireWanted(*region, token);
  if (stream.phase && region == stream.main) stream.phase(Concat(L::T("Загрузка части карты "), id, "…"));

  const RegionStreamChunk& chunk = region->catalog->Chunk(id);
  auto lease = std::make_unique<ImportedChunk>(SceneObject::Create(id, region->root.Get()), stream.teardown);
  lease->anchor->SetActive(false);
  lease->anchor->SetLocalPosition(chunk.origin);

  const std::int64_t started = LoadProfiler::Timestamp();
  // Computed after the wait for the files, so it reflects the state at the start of the import and
  // not at the request.
  const int mipSkip = interest.ChunkMipSkip(chunk, region->job);
  lease->import = co_await StartImport(*region, chunk, *lease->anchor, mipSkip, token);
  RequireWanted(*region, token);
  LogInfo("OVWorldTiming import chunk=", id, " geometry=", MillisecondsSince(started), "ms skip=", mipSkip);
  LoadProfiler::SpanSince("chunk", "import " + id, started, chunk.geometry.bytes);

  co_await WorldSurfaceChunk::Build(lease->anchor, token);
  RequireWanted(*region, token);
  GamePerformance::Increment("world.chunks_loaded");
  co_return std::move(lease);
}

// The import keeps the mip skip and the priority that are set at its start.
Task<LoadedImport> ChunkLoader::StartImport(const LoadedRegion& region, const RegionStreamChunk& chunk,
                                            SceneObject& anchor, int mipSkip, const CancelToken& token) {
  // Both settings last only until this function returns, which is before the caller waits for the
  // task. They must therefore exist before LoadGeometry is called.
  const auto mips = ASTCMipPolicy::Use(mipSkip);
  const auto priority = WorldLoadPriority::Use(interest.NetworkChunkLoadPriority(chunk));
  return geometry.LoadGeometry(region.session, stream.host.content.regions.jobs.Find(region.job), chunk.geometry,
                               anchor, token);
}

}  // namespace orvessa
