/*
 * Turns the chunks of a catalog file into one plain file on disk and returns its path. Ensure
 * tries the cheap answers first: the process-wide memo, the stamp in the downloader's ledger, then
 * a match under the assembly gate. When none of them holds, it fetches the chunks into the cache,
 * joins them in a neighbour file with a suffix, checks the hash and publishes the result under the
 * target name. Leases on both names keep calls for one file apart, while the memo is shared by all
 * assemblers of the process.
 */
#include "content/delivery/chunked_file_assembler.h"

#include <algorithm>

#include "content/cache/incoming_file.h"
#include "content/cache/recent_checks.h"
#include "content/delivery/content_delivery_index.h"
#include "content/measured_stage.h"
#include "content/parallel_steps.h"
#include "content/trust/release_names.h"
#include "measure/load_profiler.h"
#include "measure/perf_flags.h"
#include "runtime/buffers.h"
#include "runtime/reset.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int ParallelChunkFetches = 3;
constexpr std::string_view TemporarySuffix = ".assembling";

// Created on first use and never destroyed. The runtime reset empties the object instead of
// replacing it, so references handed out earlier stay valid.
RecentChecks& RecentlyEnsured() {
  static auto* checks = [] {
    AddRuntimeReset([] { RecentlyEnsured().Clear(); });
    return new RecentChecks({.seconds = 30, .capacity = 65'536});
  }();
  return *checks;
}

}  // namespace

ChunkedFileAssembler::ChunkedFileAssembler(const FilePath& folder, std::shared_ptr<AssetBlobDownloader> owner,
                                           Bytes requiredHeader, std::string scope)
    : root(FullPath(folder)),
      downloader(std::move(owner)),
      header(std::move(requiredHeader)),
      scopePrefix(std::move(scope)) {
  if (!downloader) throw NullArgumentError("downloader");
  ValidateScopePrefix(scopePrefix);
  Demand(IsBelow(root, downloader->CacheRoot()), "Assembly root must be inside the private blob cache");
}

Task<FilePath> ChunkedFileAssembler::Ensure(CatalogDeliveryFile file, bool offline, CancelToken token,
                                            FileProgressSink progress) {
  // Must come before the path is joined to the root, because this check refuses paths that would
  // climb out of it.
  ContentDeliveryIndex::ValidateFile(file);
  const FilePath target = root / file.path;
  // Reports the file as complete even though nothing was fetched, so a progress display still ends
  // at its total. A cancelled call throws here although the file exists.
  const auto found = [&] {
    token.ThrowIfCancelled();
    const int chunks = static_cast<int>(file.chunks.size());
    if (progress) progress({chunks, chunks, file.bytes, file.bytes});
    return target;
  };
  // Answers on the caller's thread without a lease and without looking at the disk. That is why
  // whoever deletes or moves a file has to call ForgetEnsured.
  if (PerfFlags::ensureMemo && RecentlyEnsured().Holds(target.native(), file.sha256)) co_return found();

  co_await ToWorker();
  const auto lease = [&](const FilePath& path) {
    return MeasuredWait(AssetLoadStage::FileLeaseWait, downloader->AssemblyFiles().Acquire(path.native(), token),
                        token);
  };
  // Held until the coroutine ends. A second call for the same target waits here and can then find
  // the finished file with the check below.
  const Permit targetLease = co_await lease(target);
  if (co_await IsAssembled(&file, target, token)) co_return found();

  // The temporary of "maps/a" is "maps/a.assembling", which could also be the target of another
  // entry, so that name needs a lease too. Each call goes from a name to a longer one, so two
  // calls cannot wait for each other in a circle.
  const Permit temporaryLease = co_await lease(WithSuffix(target, TemporarySuffix));
  // Done before the assembly gate is taken, so that a slow download does not hold up the assembly
  // of other files. The pointer refers to this coroutine's own copy of the file, which outlives
  // the awaited call.
  co_await FetchChunks(&file, offline, token, progress);
  const Permit gate =
      co_await MeasuredWait(AssetLoadStage::AssemblyGateWait, downloader->AssemblyGate().Acquire(token), token);
  CacheLinks.MakeFolder(target.parent_path());
  // Something may still lie at the target, such as a file that failed the match in IsAssembled. It
  // gets one more match and is deleted if that fails. The memo forgets it before the deletion, so
  // that it does not vouch for a path whose file is gone.
  if (CacheLinks.CheckFile(target)) {
    if (downloader->VerifiedFiles().Matches(target, file.sha256, file.bytes, token)) co_return found();
    ForgetEnsured(target);
    DeleteFile(target);
  }
  Assemble(file, target, token);
  co_return target;
}

// Ignores case and trailing dots and spaces, as Windows does, so "A.Assembling. " counts as a
// temporary. For a name of nothing but dots and spaces the search gives npos, npos + 1 wraps to 0,
// and the empty rest yields false.
bool ChunkedFileAssembler::IsTemporary(const FilePath& path) {
  const std::string& name = path.native();
  return ToLower(name.substr(0, name.find_last_not_of(" .") + 1)).ends_with(TemporarySuffix);
}

void ChunkedFileAssembler::ForgetEnsured(const FilePath& path) { RecentlyEnsured().Forget(path.native()); }

// Tries the stamp without the gate and takes the gate for the full match only if a file exists.
// The memo is fed by the stamp match alone, so a file confirmed by the second way enters it on a
// later call at the earliest. `file` must stay alive until the task ends.
Task<bool> ChunkedFileAssembler::IsAssembled(const CatalogDeliveryFile* file, FilePath target, CancelToken token) {
  VerifiedFileIndex& ledger = downloader->VerifiedFiles();
  CacheLinks.CheckTree(target.parent_path());
  // A file with the name of a temporary may be overwritten by its neighbour's assembly at any time.
  if (!IsTemporary(target) && ledger.MatchesStamp(target, file->sha256, file->bytes, token)) {
    if (PerfFlags::ensureMemo) RecentlyEnsured().Remember(target.native(), file->sha256);
    co_return true;
  }
  if (!CacheLinks.CheckFile(target)) co_return false;
  const Permit gate =
      co_await MeasuredWait(AssetLoadStage::AssemblyGateWait, downloader->AssemblyGate().Acquire(token), token);
  // Repeated because the folders may have changed during the wait for the gate.
  CacheLinks.CheckTree(target.parent_path());
  co_return ledger.Matches(target, file->sha256, file->bytes, token);
}

Task<> ChunkedFileAssembler::FetchChunks(const CatalogDeliveryFile* file, bool offline, CancelToken token,
                                         FileProgressSink progress) {
  // Shared by the parallel steps, which hold just a pointer to it. It lives in the frame of
  // FetchChunks and so has to outlast the last step.
  struct Fetches {
    ChunkedFileAssembler* owner;
    const CatalogDeliveryFile* file;
    bool offline;
    FileProgressSink progress;
    ContentFileProgress state;
    std::mutex gate;

    static Task<> FetchOne(Fetches* all, int index, CancelToken token) {
      const DeliveredFile& blob = all->file->chunks[index].blob;
      co_await all->owner->downloader->Fetch(AssetBlobIdentity(blob), token, !all->offline, all->owner->scopePrefix);
      // Taken after the await, so it is not held during a download. Calling the sink under the
      // lock keeps its calls one at a time and the counts rising, but a slow sink delays the other
      // steps.
      const std::lock_guard lock(all->gate);
      ++all->state.readyChunks;
      all->state.readyBytes += blob.bytes;
      if (all->progress) all->progress(all->state);
    }
  };

  const Permit preparing = co_await downloader->AssemblyPreparations().Acquire(token);
  const int count = static_cast<int>(file->chunks.size());
  Fetches fetches{this, file, offline, progress, {0, count, 0, file->bytes}};
  if (progress) progress(fetches.state);
  co_await RunParallelSteps(count, ParallelChunkFetches, std::bind_front(Fetches::FetchOne, &fetches), token);
}

// Expects the caller to hold the leases of the target and its temporary as well as the assembly
// gate. If a step before the dismissal throws, the guard removes the temporary.
void ChunkedFileAssembler::Assemble(const CatalogDeliveryFile& file, const FilePath& target, const CancelToken& token) {
  auto working = AssetLoadDiagnostics::Measure(AssetLoadStage::AssemblyWork, token);
  const std::int64_t started = LoadProfiler::Timestamp();
  const FilePath temporary = WithSuffix(target, TemporarySuffix);
  CacheLinks.CheckFile(temporary);
  IncomingFile output(temporary, IncomingFile::Fresh);
  // Disk faults are swallowed because the guard can run while another exception is on its way, and
  // a second one would end the process.
  AtExit discard([&] { IgnoringDiskFaults([&] { DeleteFile(temporary); }); });

  // With a single chunk, the file's hash is that of the chunk.
  const bool whole = file.chunks.size() == 1 && file.chunks[0].blob.sha256 == file.sha256;
  for (const CatalogChunkReference& chunk : file.chunks) AppendChunk(output, chunk.blob, !whole, token);
  Demand(output.HasHash(file.sha256, token), "Assembled asset size/hash differs");
  // AppendChunk compares just the bytes that arrive, so a file shorter than the header would pass
  // there. This line refuses it.
  Demand(file.bytes >= std::ssize(header), "Asset header differs");
  output.Flush();
  // The last look at the token, since Publish is not given one.
  token.ThrowIfCancelled();
  output.Publish(target, file.sha256, downloader->VerifiedFiles());
  discard.Dismiss();
  LoadProfiler::SpanSince("assemble", file.path, started, file.bytes, static_cast<int>(file.chunks.size()));
  working.Complete();
}

void ChunkedFileAssembler::AppendChunk(IncomingFile& output, const DeliveredFile& blob, bool checkHash,
                                       const CancelToken& token) {
  File chunk = VerifiedFileIndex::OpenSharedRead(downloader->CacheRoot() / blob.path, token);
  Demand(chunk.Size() == blob.bytes, "Cached chunk size changed");
  const PooledBuffer buffer = RentBuffer(TransferBufferBytes);
  // Position in the output at which this chunk must end. For the second chunk of a 20 MiB file
  // that is 8 + 8 = 16 MiB.
  const std::int64_t end = output.Size() + blob.bytes;
  FastSha256 hash;
  while (const std::size_t count = chunk.Read(buffer)) {
    token.ThrowIfCancelled();
    const ByteSpan piece = buffer.Span().first(count);
    Demand(output.Size() + std::ssize(piece) <= end, "Cached chunk grew during assembly");
    // The output size tells how much of the header has been compared, so the header may be spread
    // over several reads or chunks. With a header of 16 bytes and a first read of 10, bytes 0 to 9
    // are compared now and 10 to 15 with the next piece.
    if (output.Size() < std::ssize(header)) {
      const ByteSpan wanted = ByteSpan(header).subspan(output.Size());
      const std::size_t common = std::min(wanted.size(), count);
      Demand(std::ranges::equal(wanted.first(common), piece.first(common)), "Asset header differs");
    }
    // Hashes the same buffer that is appended, so a change of the cached file between checking and
    // copying cannot slip in.
    if (checkHash) hash.Append(piece);
    output.Append(piece);
  }
  Demand(output.Size() == end && (!checkHash || hash.Finish().Matches(blob.sha256)),
         "Cached chunk size/hash changed during assembly");
}

}  // namespace orvessa
