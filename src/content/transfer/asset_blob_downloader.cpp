/*
 * Brings single blobs into a cache folder and lets a file take its final name only after its
 * SHA-256 has matched. Fetch either has an archive install the blob or takes the blob's lease,
 * looks on disk and then downloads with retries. Each Attempt resumes the ".part" file if its
 * stored entity tag allows it, and Receive writes, verifies and publishes. ReadVerifiedBlob adds a
 * check while reading and replaces a damaged file once. Lock order matters: lease first, then the
 * caller's turn, then a transfer slot.
 */
#include "content/transfer/asset_blob_downloader.h"

#include <limits>

#include "content/cache/incoming_file.h"
#include "content/measured_stage.h"
#include "content/transfer/asset_headers.h"
#include "content/transfer/asset_transport_policy.h"
#include "content/transfer/gathered_body.h"
#include "content/trust/release_names.h"
#include "measure/load_profiler.h"
#include "runtime/buffers.h"

namespace orvessa {
namespace {

// The transport's timeout ends a slow request first, so that it is retried; the deadline of the whole fetch is the last
// resort.
constexpr double AttemptDeadlineGrace = 30;
// Blobs up to this size are received into memory. Storing an entity tag costs about as much as storing such a blob, so
// it is done only when its transfer is interrupted.
constexpr std::int64_t SmallBlobBytes = 256 * Kibibyte;
constexpr const char* AbsentOffline = "Verified asset is absent from the offline cache";

Uri CheckedOrigin(Uri origin) {
  if (!AssetTransportPolicy::IsContentDirectory(origin)) {
    throw ArgumentError("An application-configured HTTPS directory origin is required");
  }
  return origin;
}

DownloaderOptions CheckedOptions(DownloaderOptions options) {
  // Written as a negated range so that NaN, for which both comparisons are false, is refused too.
  if (!(options.transferTimeout >= AssetHttpTransport::ShortestTimeout &&
        options.transferTimeout <= AssetHttpTransport::LongestTimeout)) {
    throw RangeError("Invalid transfer timeout", "transferTimeout");
  }
  return options;
}

FilePath MadeRoot(const FilePath& path) {
  FilePath root = FullPath(path);
  CacheLinks.MakeFolder(root);
  return root;
}

}  // namespace

// State of one fetch, while it holds the blob's lease.
struct AssetBlobDownloader::Job {
  AssetBlobIdentity blob;
  std::string scope;
  CancelSource deadline;
  FilePath target;
  Semaphore* turns;
  Permit turn, slot;  // `turn` is the caller's, for all attempts; `slot` the downloader's, for one
  // This and the next two members are initialized from `target` and `deadline`, which must stay
  // declared above them.
  FilePath partial = WithSuffix(target, ".part");
  FilePath validator = WithSuffix(target, ".etag");
  CancelToken token = deadline.Token();

  // Lets the next blob use the network while this one is written to the device.
  void LeaveNetwork() {
    // Can run twice for a small blob, and Attempt releases the slot once more at its end, so
    // releasing an empty permit must do nothing.
    slot.Release();
    turn.Release();
  }

  void Reset() const {
    DeleteFile(partial);
    DeleteFile(validator);
  }

  // Returns the stored entity tag; empty when there is none that allows resuming.
  std::string ReadETag() const {
    const std::int64_t size = SizeOf(validator);
    if (size == 0 || std::cmp_greater(size, MaxHeaderLength)) return {};
    const Bytes tag = ReadFile(validator, MaxHeaderLength);
    return IsStrongEntityTag(AsText(tag)) ? std::string(AsText(tag)) : "";
  }

  // Not flushed: a lost or cut tag only means that the blob starts again.
  void WriteETag(std::string_view tag) const {
    // CreateNew needs the name to be free. Deleting first also ensures that a weak or missing tag
    // leaves no older one behind.
    DeleteFile(validator);
    if (IsStrongEntityTag(tag)) File(validator, File::Mode::CreateNew).Write(AsBytes(tag));
  }

  // Returns the offset in the blob at which the response body begins.
  std::int64_t StartOf(const HttpResponse& response, std::int64_t offset, const std::string& tag) const {
    const auto range = response.headers.Find("Content-Range");
    // A full response starts at 0 even if a range was requested; Receive then begins a fresh file
    // and the stored part is given up.
    if (response.status == HttpOk) {
      Demand(!range, "Unexpected asset Content-Range");
      return 0;
    }
    if (response.status != HttpPartial) throw AssetHttpStatusError(response.status);
    // With 400 of 1000 bytes stored, the range must be the rest from offset 400 and the tag must
    // equal the stored one. Otherwise bytes of two different contents could be joined.
    if (offset > 0 && range && ContentRange::Parse(*range).value().IsRestOf(offset, blob.Bytes()) &&
        response.headers.Find("ETag") == tag) {
      return offset;
    }
    Reset();
    throw DataError("Invalid resumed asset range or validator");
  }
};

// The archive transport reuses the network of the blob transport but has the longest timeout, so
// `transport` must be constructed before it.
AssetBlobDownloader::AssetBlobDownloader(Uri trustedOrigin, const FilePath& privateCacheRoot, DownloaderOptions given)
    : origin(CheckedOrigin(std::move(trustedOrigin))),
      options(CheckedOptions(std::move(given))),
      root(MadeRoot(privateCacheRoot)),
      transport(std::make_shared<AssetHttpTransport>(origin, options.transferTimeout, AssetHttpTransport::Mode::Blobs,
                                                     options.network)),
      archiveTransport(std::make_shared<AssetHttpTransport>(origin, AssetHttpTransport::LongestTimeout,
                                                            AssetHttpTransport::Mode::Archives, transport->Network())),
      verifiedFiles(root),
      installation(root) {}

Task<FilePath> AssetBlobDownloader::Fetch(AssetBlobIdentity blob, CancelToken token, bool allowDownload,
                                          std::string scope, Semaphore* turns) {
  ValidateScopePrefix(scope);
  co_await ToWorker();
  // Computed up front because `blob` is moved into the job below, while `target` is still needed
  // for the result.
  const FilePath target = root / blob.Path();
  // Blobs served from archives take neither lease nor partial file here; the install function
  // brings the file to its place.
  if (const auto install = ArchiveOf(blob)) {
    CacheLinks.CheckTree(target.parent_path());
    CacheLinks.CheckFile(target);
    if (Holds(blob, token)) co_return target;
    installation.Forget(blob.Hash());
    if (!allowDownload) throw IoError(AbsentOffline);
    co_await install(token);
    co_return target;
  }

  // Two callers wanting the same blob queue here, and the second then finds the file of the first
  // on disk. The wait may be long, hence the new check for disposal after it.
  const Permit lease =
      co_await MeasuredWait(AssetLoadStage::BlobGateWait, blobLeases.Acquire(blob.Path(), token), token);
  ThrowIfDisposed();
  Job job{std::move(blob), std::move(scope), CancelSource(token, transport->Lifetime()), target, turns};
  job.deadline.CancelAfter(options.transferTimeout);
  try {
    if (FindOnDisk(job)) co_return target;
    if (!allowDownload) throw IoError(AbsentOffline);
    int attempt = 0;
    co_await RetryTransient<void>([&] { return Attempt(&job, ++attempt); }, job.blob.Path(), job.token,
                                  options.backoff);
  } catch (const CancelledError& error) {
    // The job's token also fires at the deadline. If neither the caller nor Dispose caused the
    // cancellation, it is reported as an I/O error with the timeout as its cause.
    if (token.IsCancelled() || disposed) throw;
    throw IoError("Asset download timed out: " + job.blob.Path(),
                  std::make_exception_ptr(TimeoutError(error.Message(), std::current_exception())));
  }
  co_return target;
}

Task<bool> AssetBlobDownloader::IsCached(AssetBlobIdentity blob, CancelToken token) {
  co_await ToWorker();
  co_return Holds(blob, token);
}

Task<Bytes> AssetBlobDownloader::ReadVerifiedBlob(DeliveredFile reference, CancelToken token, bool allowDownload,
                                                  std::string scope) {
  const AssetBlobIdentity blob(reference);
  co_await ToWorker();
  // Runs at most twice: the first damaged file is deleted and fetched again, the second is deleted
  // and its error rethrown. Without permission to download, the first damage is already final.
  for (bool again = false;; again = true) {
    const FilePath path = co_await Fetch(blob, token, allowDownload, scope);
    std::exception_ptr damage;
    try {
      co_return VerifiedBlobReader::ReadBlocking(path, reference, token);
    } catch (const Error& error) {
      if (!IsDamage(error)) throw;
      // Kept for later because a coroutine cannot use co_await inside a catch block.
      damage = std::current_exception();
    }
    // Prevents deleting the file while a Fetch holds the same blob. The lease ends with this
    // round, before the next Fetch asks for it.
    const Permit lease =
        co_await MeasuredWait(AssetLoadStage::BlobGateWait, blobLeases.Acquire(blob.Path(), token), token);
    installation.Forget(blob.Hash());
    verifiedFiles.Forget(path);
    CacheLinks.CheckFile(path);
    DeleteFile(path);
    if (again || !allowDownload) std::rethrow_exception(damage);
  }
}

// The receipt stays valid until a damaged file is found, so that a player who interrupts the verification can still
// start offline.
void AssetBlobDownloader::RequireFullVerification() { verifiedFiles.Clear(); }

void AssetBlobDownloader::Dispose() {
  // Set before the transports stop, so that a fetch cancelled by them is recognized as disposed
  // and not reported as timed out.
  disposed = true;
  transport->Dispose();
  archiveTransport->Dispose();
}

void AssetBlobDownloader::ServeFromArchives(ArchiveLookup lookup) {
  const std::lock_guard lock(archiveGate);
  archiveLookup = std::move(lookup);
}

void AssetBlobDownloader::ThrowIfDisposed() const {
  if (disposed) throw DisposedError("AssetBlobDownloader");
}

bool AssetBlobDownloader::Holds(const AssetBlobIdentity& blob, const CancelToken& token) {
  return verifiedFiles.Matches(root / blob.Path(), blob.Hash(), blob.Bytes(), token);
}

std::function<Task<>(CancelToken)> AssetBlobDownloader::ArchiveOf(const AssetBlobIdentity& blob) {
  const std::lock_guard lock(archiveGate);
  // The lookup runs under the lock and must not call ServeFromArchives; the function it returns is
  // run later, without the lock.
  return archiveLookup ? archiveLookup(blob) : nullptr;
}

bool AssetBlobDownloader::FindOnDisk(const Job& job) {
  CacheLinks.MakeFolder(job.target.parent_path());
  const auto published = CacheLinks.CheckFile(job.target), partial = CacheLinks.CheckFile(job.partial);
  CacheLinks.CheckFile(job.validator);
  if (published && MeasuredCheck(AssetLoadStage::BlobVerify, job.token, [&] { return Holds(job.blob, job.token); })) {
    return true;
  }
  installation.Forget(job.blob.Hash());
  if (published) DeleteFile(job.target);
  // A shorter partial file is left for Attempt to resume. One of full size, left by a stop between
  // the last byte and publishing, is verified below and needs no request.
  if (!partial || partial->size != job.blob.Bytes()) return false;

  IncomingFile file(job.partial, IncomingFile::Resumed);
  if (!MeasuredCheck(AssetLoadStage::BlobVerify, job.token, [&] { return file.HasHash(job.blob.Hash(), job.token); })) {
    job.Reset();
    return false;
  }
  // The run that wrote these bytes may have ended before flushing them, so this is done before the
  // file gets its final name.
  file.Flush();
  Publish(job, file);
  return true;
}

Task<> AssetBlobDownloader::Attempt(Job* job, int attempt) {
  // Waiting for a turn or a slot must not use up the time of the transfer, so the deadline is
  // suspended until both are held.
  job->deadline.CancelAfter(std::numeric_limits<double>::infinity());
  // A turn kept from a failed attempt is reused; one given up by LeaveNetwork is acquired again.
  if (job->turns && !job->turn) job->turn = co_await job->turns->Acquire(job->token);
  job->slot = co_await MeasuredWait(AssetLoadStage::TransferWait, transfers.Acquire(job->token), job->token);
  // Frees the slot on failure too, so other blobs can use it during the pause before a retry.
  const AtExit ended([job] { job->slot.Release(); });
  job->deadline.CancelAfter(options.transferTimeout + AttemptDeadlineGrace);

  std::int64_t offset = SizeOf(job->partial);
  const std::string tag = offset > 0 ? job->ReadETag() : "";
  // Resuming needs a tag and at least one missing byte. A part of 400 bytes without a tag, or of
  // 1000 for a blob of 1000, is dropped and the blob starts at 0.
  if (offset > 0 && (offset >= job->blob.Bytes() || tag.empty())) {
    job->Reset();
    offset = 0;
  }
  HttpResponse response;
  {
    auto waiting = AssetLoadDiagnostics::Measure(AssetLoadStage::HttpHeaders, job->token);
    response = co_await transport->Send(transport->RequestFor(job->scope + job->blob.Path(), offset, tag), job->token);
    waiting.Complete();
  }
  const std::int64_t start = job->StartOf(response, offset, tag), expected = job->blob.Bytes() - start;
  // A response without a length passes here; ReceiveBody then stops an excess and Receive notices
  // a shortfall.
  Demand(response.length.value_or(expected) == expected, "Asset response length differs from manifest");

  const std::int64_t began = LoadProfiler::Timestamp();
  try {
    co_await Receive(job, std::move(response), start);
  } catch (const DataError&) {
    // Data found to be wrong must not be resumed. Other failures, such as a lost connection, leave
    // the partial file for the next attempt.
    job->Reset();
    throw;
  }
  LoadProfiler::SpanSince("download", job->blob.Path(), began, expected, attempt);
}

Task<> AssetBlobDownloader::Receive(Job* job, HttpResponse response, std::int64_t start) {
  std::optional<IncomingFile> file;
  {
    auto receiving = AssetLoadDiagnostics::Measure(AssetLoadStage::HttpBodyDisk, job->token);
    const bool small = job->blob.Bytes() <= SmallBlobBytes;
    if (small) {
      const auto gathered = std::make_shared<GatheredBody>(std::move(response.body), job->blob.Bytes() - start);
      // A small blob that is gathered whole frees the network before its file is even opened.
      if (co_await gathered->Gather(job->token)) job->LeaveNetwork();
      response.body = gathered;
    }
    file.emplace(job->partial, start == 0 ? IncomingFile::Fresh : IncomingFile::Resumed);
    // The file must end where the body begins, or the new bytes would be appended at the wrong
    // offset.
    Demand(file->Size() == start, "Partial asset changed during transfer");
    const auto keepTag = [&] { job->WriteETag(response.headers.Find("ETag").value_or("")); };
    // Stored ahead of the body for a larger blob, so that even a killed process leaves a part that
    // can be resumed.
    if (!small) keepTag();
    AtExit interrupted([&] {
      // This runs while another error is under way, and a disk fault here must not take its place.
      if (small) IgnoringDiskFaults(keepTag);
    });
    const auto arrived = [&](std::int64_t bytes) { receiving.ReceivedBytes(bytes); };
    co_await ReceiveBody(response.body, &*file, job->blob.Bytes(), "Asset response exceeds manifest size", arrived,
                         job->token);
    // An early end is not an error for ReceiveBody. Throwing before Dismiss lets the tag of a
    // small blob be stored for resuming.
    if (file->Size() != job->blob.Bytes()) throw IoError("Asset transfer interrupted before expected size");
    interrupted.Dismiss();
    job->LeaveNetwork();
    co_await file->FlushAside();
    receiving.Complete();
  }
  // Hashes the whole file, including bytes from earlier attempts, and not just the latest
  // response.
  Demand(MeasuredCheck(AssetLoadStage::BlobVerify, job->token,
                       [&] { return file->HasHash(job->blob.Hash(), job->token); }),
         "Asset SHA-256 differs from manifest");
  job->token.ThrowIfCancelled();
  Publish(*job, *file);
}

// Callers must have matched the hash and flushed the file, since nothing here checks it again.
void AssetBlobDownloader::Publish(const Job& job, IncomingFile& file) {
  // The tag is deleted first: a complete file does not need it, and nothing would remove it once the blob is published.
  DeleteFile(job.validator);
  file.Publish(job.target, job.blob.Hash(), verifiedFiles);
}

Task<> ReceiveBody(std::shared_ptr<Reader> body, IncomingFile* file, std::int64_t size, const char* excess,
                   std::function<void(std::int64_t)> arrived, CancelToken token) {
  const PooledBuffer buffer = RentBuffer(TransferBufferBytes);
  while (const std::size_t count = co_await body->Read(buffer, token)) {
    // Compared with the room left before appending, so the file cannot outgrow `size`: with 900 of
    // 1000 bytes present, a piece of 200 is refused.
    Demand(std::cmp_less_equal(count, size - file->Size()), excess);
    file->Append(buffer.Span().first(count));
    AssetTransferActivity::Touch();
    arrived(static_cast<std::int64_t>(count));
  }
}

}  // namespace orvessa
