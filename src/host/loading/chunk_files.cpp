/*
 * Downloads the files of selected chunks that are not resident yet, ahead of the loaders that
 * build them. StartNetworkChunkPrefetch makes a new prefetch the current one and runs it as a
 * detached task, and NetworkChunkFilesReady lets a loader wait in it for its own chunk. Ending the
 * returned subscription releases the prefetch. A run that ends without an error and is still
 * current may start the preparation of the wider circle.
 */
#include "host/loading/chunk_files.h"

#include "content/delivery/content_delivery_session.h"
#include "content/transfer/asset_transport_policy.h"
#include "measure/load_profiler.h"
#include "measure/perf_flags.h"
#include "runtime/log.h"
#include "world/streaming/world_chunk_file_prefetch.h"

namespace orvessa {
namespace {

using Prefetch = WorldChunkFilePrefetch;

constexpr int WideWorkers = 12;

Task<> EnsureNetworkChunkFile(std::shared_ptr<ContentDeliverySession> session, std::string job, std::string path,
                              CancelToken token) {
  co_await session->EnsureFile(job, path, token);
  AssetTransferActivity::Touch();
}

std::vector<Prefetch::Chunk> MissingChunks(std::span<const NetworkBudgetOwner> owners,
                                           const WorldResidencyBudgetPlan& selected) {
  std::vector<Prefetch::Chunk> chunks;
  std::unordered_map<std::string_view, std::string_view> hashes;  // by path
  for (const auto& [index, id] : selected.admitted) {
    const LoadedRegion& region = *owners[index].region;
    if (region.streamer->IsResident(id)) continue;
    Prefetch::Chunk& chunk = chunks.emplace_back(Prefetch::Chunk{NetworkChunkKey(region.job, id), {}});
    for (const CatalogDeliveryFile* file : owners[index].selected.Find(id)->closure->files) {
      // The map keeps the first hash seen for a path. Chunks may share a file, also across
      // regions, but a second hash for the same path stops the pass.
      Demand(hashes.emplace(file->path, file->sha256).first->second == file->sha256,
             "Selected jobs disagree on a shared file identity");
      chunk.files.push_back(
          {file->path, file->bytes, std::bind_front(EnsureNetworkChunkFile, region.session, region.job, file->path)});
    }
  }
  return chunks;
}

}  // namespace

Subscription ChunkFiles::StartNetworkChunkPrefetch(std::span<const NetworkBudgetOwner> owners,
                                                   const WorldResidencyBudgetPlan& selected, const CancelToken& token) {
  std::vector<Prefetch::Chunk> chunks = MissingChunks(owners, selected);
  if (chunks.empty()) return {};
  const auto prefetch = current = std::make_shared<Prefetch>(std::move(chunks), token);
  ObserveNetworkChunkPrefetch(prefetch, stream.Session()).Detach();
  // The captured pointer keeps this prefetch alive even when a later pass has replaced the current
  // one. That later prefetch must stay, hence the comparison before the reset.
  return Subscription([this, prefetch] {
    prefetch->Release();
    if (current == prefetch) current = nullptr;
  });
}

Task<> ChunkFiles::NetworkChunkFilesReady(const std::string& job, const std::string& chunk,
                                          const CancelToken& token) const {
  // Without a current prefetch the loader goes on at once.
  return current ? current->WhenReady(NetworkChunkKey(job, chunk), token) : Task<>::Done();
}

Task<> ChunkFiles::ObserveNetworkChunkPrefetch(std::shared_ptr<Prefetch> prefetch,
                                               std::shared_ptr<ContentDeliverySession> session) {
  const std::int64_t started = LoadProfiler::Timestamp();
  LoadProfiler::Detail note;
  try {
    co_await prefetch->Run(PerfFlags::prefetchWide ? WideWorkers : Prefetch::DefaultWorkers);
  } catch (const std::exception&) {
    // The note also marks the run as failed for the last step, which then schedules no
    // preparation.
    note = "incomplete";  // the waiting loaders receive the error themselves
  }
  LoadProfiler::SpanSince("world", "prefetch files", started, prefetch->TotalBytes(), prefetch->FileCount(), note);
  try {
    // Runs after an incomplete prefetch as well. An error here is logged and does not prevent the
    // step below.
    co_await RunOnWorker([session] { session->SaveVerificationIndex(); });
  } catch (const Error& error) {
    LogWarning("OVVerify ledger not saved · ", error.what());
  }
  // The network has nothing to do while the chunks are built.
  if (!note && prefetch == current && !stream.Opening()) circle.ScheduleCircularPreparation();
}

}  // namespace orvessa
