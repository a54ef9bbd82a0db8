/*
 * Opens one role's accepted release and serves its jobs and files. Either way of opening decodes
 * the manifest into an index before a session exists. LoadJob reads a job's descriptor as a
 * verified blob, checks it against the index and keeps it in a bounded cache. EnsureFile looks up
 * the file in that job and leaves fetching and joining to the assembler, which works in a folder
 * that belongs to the role and version.
 */
#include "content/delivery/content_delivery_session.h"

#include <atomic>

#include "content/delivery/bank_metadata_stats.h"
#include "content/measured_stage.h"
#include "content/trust/release_names.h"
#include "content/trust/signed_json.h"

namespace orvessa {
namespace {

constexpr int MaxLoadedJobs = 64;
constexpr std::int64_t ModelDescriptorBudget = 16 * Mebibyte;
constexpr int SmallDeviceMegabytes = 3072, MediumDeviceMegabytes = 6144;
constexpr const char* Dependencies = "Content session dependencies";

// Holds until SizeTileDescriptorBudget is called. A session reads it once, in its constructor, so
// a later change affects new sessions only.
std::atomic<std::int64_t> tileDescriptorBudget = 48 * Mebibyte;

}  // namespace

Task<std::shared_ptr<ContentDeliverySession>> ContentDeliverySession::Open(std::string role,
                                                                           std::shared_ptr<ReleaseFetcher> releases,
                                                                           std::shared_ptr<AssetReleaseStore> store,
                                                                           bool offline, CancelToken token) {
  if (!ContentDeliveryIndex::IsContentRole(role)) throw ArgumentError("Unknown content role");
  if (!releases || !store) throw NullArgumentError(Dependencies);
  co_await ToWorker();
  const std::optional<AcceptedAssetRelease> release = co_await releases->Latest(role, store, offline, token);
  Demand(release.has_value(), "No authenticated content release has been accepted");
  // Stops a cancelled call before the manifest is decoded.
  token.ThrowIfCancelled();
  // Without a scope prefix or capabilities, and with the default renderer version 1, which the
  // constructor accepts as it is.
  co_return std::make_shared<ContentDeliverySession>(releases->Downloader(), *release,
                                                     ContentDeliveryIndex::Decode(release->ManifestBytes(), role),
                                                     Options{.offline = offline});
}

std::shared_ptr<ContentDeliverySession> ContentDeliverySession::OpenFromAccepted(
    const std::string& role, std::shared_ptr<AssetBlobDownloader> downloader, const AcceptedAssetRelease& release,
    Options options) {
  if (!downloader) throw NullArgumentError(Dependencies);
  Demand(release.Kind() == role, "Accepted release belongs to another content role");
  // Decoded before the scope is checked, because the expected prefix contains the version from the
  // manifest.
  ContentDeliveryIndex index = ContentDeliveryIndex::Decode(release.ManifestBytes(), role);
  Demand(options.scopePrefix == ScopePrefix(role, index.Version(), release.Sequence()),
         "Content scope differs from its authenticated role/version/sequence");
  return std::make_shared<ContentDeliverySession>(std::move(downloader), release, std::move(index), std::move(options));
}

ContentDeliverySession::ContentDeliverySession(std::shared_ptr<AssetBlobDownloader> owner,
                                               const AcceptedAssetRelease& release, ContentDeliveryIndex roleIndex,
                                               Options given)
    : downloader(std::move(owner)),
      index(std::move(roleIndex)),
      options(std::move(given)),
      sequence(release.Sequence()),
      loadedJobs(MaxLoadedJobs, index.Role() == "models" ? ModelDescriptorBudget : TileDescriptorBudget()) {
  // Version 1 needs no capabilities. With another one, a release without capabilities is refused
  // just like one whose capabilities do not support it.
  Demand(options.rendererAbi == 1 ||
             (options.capabilities && options.capabilities->SupportsRendererABI(options.rendererAbi)),
         "Content renderer is not linked to this client");
  // Reads the members, since the parameters have been moved from. A release with a scope gets a
  // further folder named by its manifest hash, so two releases with the same content version do
  // not share assembled files. The folder lies below the cache root, as the assembler demands.
  FilePath root = downloader->CacheRoot() / "content" / index.Role() / index.Version();
  if (!options.scopePrefix.empty()) root /= release.ManifestHash();
  assembler = std::make_shared<ChunkedFileAssembler>(root, downloader, Bytes(), options.scopePrefix);
}

// Looks in the cache twice: first without waiting, then again under the gate, because another call
// may have loaded the job in the meantime. The gate has a single permit, so descriptors of
// different jobs are also loaded one after the other.
Task<Snapshot<ContentJobIndex>> ContentDeliverySession::LoadJob(std::string id, CancelToken token) {
  token.ThrowIfCancelled();
  if (auto loaded = loadedJobs.TryGet(id)) co_return loaded;
  // Throws for an unknown id before anything is read. The reference points into the session's
  // index, so the session must outlive the call.
  const ContentDeliveryJob& job = index.Job(id);
  co_await ToWorker();
  const Permit turn = co_await MeasuredWait(AssetLoadStage::MetadataGateWait, metadataGate.Acquire(token), token);
  token.ThrowIfCancelled();
  if (auto loaded = loadedJobs.TryGet(id)) co_return loaded;

  // Declared outside the block so that the measured stage ends with the read and does not include
  // the parsing.
  Bytes descriptor;
  {
    auto reading = AssetLoadDiagnostics::Measure(AssetLoadStage::DescriptorRead, token);
    descriptor = co_await downloader->ReadVerifiedBlob(job.descriptor, token, !options.offline, options.scopePrefix);
    reading.Complete();
  }
  BankMetadataStats::CountJobDescriptor(job.descriptor.sha256, std::ssize(descriptor));
  // Checks the descriptor against the job from the signed index. If that throws, nothing has been
  // put into the cache and the next call reads it again.
  auto loaded = std::make_shared<const ContentJobIndex>(FromSignedJson<ContentJobDescriptor>(descriptor), job);
  token.ThrowIfCancelled();
  // Charged with the size of the descriptor as delivered, not with the memory of the parsed
  // objects. The caller gets its own shared pointer, so the job stays valid for it even if the
  // cache drops the entry.
  loadedJobs.Put(id, loaded, job.descriptor.bytes);
  co_return loaded;
}

Task<FilePath> ContentDeliverySession::EnsureFile(std::string id, std::string relative, CancelToken token,
                                                  FileProgressSink progress) {
  // Keeps the job alive while File returns a reference into it. A path that the descriptor does
  // not list throws there, before the assembler is asked.
  const Snapshot<ContentJobIndex> job = co_await LoadJob(std::move(id), token);
  co_return co_await assembler->Ensure(job->File(relative), options.offline, token, std::move(progress));
}

// The constructor has made sure that the capabilities support it.
bool ContentDeliverySession::GeometryOnlyEnabled() const {
  return options.rendererAbi == GameReleaseCapabilities::GeometryOnlyABI;
}

std::int64_t ContentDeliverySession::TileDescriptorBudget() { return tileDescriptorBudget; }

// The limits belong to the smaller class: 3072 gives 24 MiB, 4096 gives 40 MiB, and 6145 gives 64
// MiB.
void ContentDeliverySession::SizeTileDescriptorBudget(int deviceMegabytes) {
  tileDescriptorBudget = Mebibyte * (deviceMegabytes <= SmallDeviceMegabytes    ? 24
                                     : deviceMegabytes <= MediumDeviceMegabytes ? 40
                                                                                : 64);
}

}  // namespace orvessa
