/*
 * Opens one catalog release and answers queries from its databases. Both ways of opening parse the
 * signed manifest into an index and then read the descriptor blob; the constructor refuses the
 * pair if their files differ. A look-up takes the one permit of `operations`, has the assembler
 * provide the shared database and the matching shard, and reads while it still holds the permit.
 * Closing raises a flag first and then queues for the same permit, so the reader is not disposed
 * of under a running operation.
 */
#include "data/catalog/catalog_content_session.h"

#include <algorithm>

#include "content/trust/release_names.h"
#include "content/trust/signed_json.h"

namespace orvessa {
namespace {

constexpr const char *Role = "catalog", *Dependencies = "Catalog session dependencies";

CatalogDeliveryIndex IndexOf(const AcceptedAssetRelease& release) {
  return CatalogDeliveryIndex(FromSignedJson<CatalogDeliveryManifest>(release.ManifestBytes()));
}

// A valid descriptor repeats no path, so with an equal count its files are exactly those of the manifest.
void DemandSameFiles(const CatalogDescriptor& descriptor, const CatalogDeliveryIndex& index) {
  // The one extra file is the shared database: a descriptor with 3 shards needs a manifest with 4
  // files.
  Demand(index.FileCount() == descriptor.shards.size() + 1, "Catalog descriptor/file count differs");
  const auto match = [&](const CatalogFile& file) {
    // Throws for a path that the manifest lacks, so a missing file fails here and not at the
    // comparison.
    const CatalogDeliveryFile& delivered = index.File(file.path);
    Demand(delivered.sha256 == file.sha256 && delivered.bytes == file.bytes,
           "Catalog source/delivery identity differs");
  };
  match(descriptor.shared);
  for (const CatalogRange& range : descriptor.shards) match(range.file);
}

void CheckLocale(std::string_view locale) {
  if (!IsCatalogLocale(locale)) throw ArgumentError("Unknown catalog locale");
}

}  // namespace

CatalogContentSession::Opening CatalogContentSession::Open(std::shared_ptr<ReleaseFetcher> releases,
                                                           std::shared_ptr<AssetReleaseStore> store, bool offline,
                                                           CancelToken token) {
  if (!releases || !store) throw NullArgumentError(Dependencies);
  co_await ToWorker();
  const std::optional<AcceptedAssetRelease> release = co_await releases->Latest(Role, store, offline, token);
  Demand(release.has_value(), "No authenticated catalog release has been accepted");
  // The scope prefix is empty here, so the assembler names its folder by version alone, without
  // the manifest hash.
  co_return co_await OpenIndexed(releases->Downloader(), *release, IndexOf(*release), {}, offline, token);
}

CatalogContentSession::Opening CatalogContentSession::OpenFromAccepted(std::shared_ptr<AssetBlobDownloader> downloader,
                                                                       AcceptedAssetRelease release,
                                                                       std::string scopePrefix, bool offline,
                                                                       CancelToken token) {
  if (!downloader) throw NullArgumentError(Dependencies);
  Demand(release.Kind() == Role, "Catalog role required");
  co_await ToWorker();
  CatalogDeliveryIndex index = IndexOf(release);
  // The expected prefix is computed from the release itself, so the scope of another version or
  // sequence is refused before any blob is read with it.
  Demand(scopePrefix == ScopePrefix(Role, index.Version(), release.Sequence()),
         "Catalog scope does not bind version and sequence");
  co_return co_await OpenIndexed(downloader, release, std::move(index), scopePrefix, offline, token);
}

CatalogContentSession::Opening CatalogContentSession::OpenIndexed(std::shared_ptr<AssetBlobDownloader> downloader,
                                                                  AcceptedAssetRelease release,
                                                                  CatalogDeliveryIndex index, std::string scopePrefix,
                                                                  bool offline, CancelToken token) {
  // The flag is inverted for this call, whereas the assembler takes `offline` as it is.
  const Bytes descriptor = co_await downloader->ReadVerifiedBlob(index.Descriptor(), token, !offline, scopePrefix);
  token.ThrowIfCancelled();
  co_return std::make_shared<CatalogContentSession>(
      downloader, release, std::move(index), FromSignedJson<CatalogDescriptor>(descriptor), scopePrefix, offline);
}

// The order in which the class declares its members matters: `assembler` reads `manifestHash`, and
// `reader` reads the root of `assembler`. The callback checks a file against the hash and size it
// is given, and holds a shared pointer, so the downloader lives at least as long as the callback.
CatalogContentSession::CatalogContentSession(const std::shared_ptr<AssetBlobDownloader>& downloader,
                                             const AcceptedAssetRelease& release, CatalogDeliveryIndex index,
                                             CatalogDescriptor descriptor, const std::string& scopePrefix, bool offline)
    : sequence(release.Sequence()),
      manifestHash(release.ManifestHash()),
      offline(offline),
      assembler(downloader, std::move(index), scopePrefix, manifestHash),
      reader(assembler.Root(), std::move(descriptor),
             [downloader](const FilePath& path, const CatalogFile& file, const CancelToken& token) {
               return downloader->VerifiedFiles().Matches(path, file.sha256, file.bytes, token);
             }) {
  // Uses the members, because the parameters have been moved from by now. A mismatch throws, and
  // no session comes into being.
  DemandSameFiles(reader.Descriptor(), assembler.Index());
}

// Scans the descriptor without taking the permit. A true result does not mean that the files have
// been assembled.
bool CatalogContentSession::HasLocale(std::string_view locale) const {
  return std::ranges::count(reader.Descriptor().shards, locale, &CatalogRange::locale) > 0;
}

// Holds the permit through the whole loop, so look-ups wait until the last file is ready or one
// fails. A known locale without shards is no error: just the shared file is assembled then.
Task<> CatalogContentSession::PrepareLocale(std::string locale, CancelToken token, LocaleProgress progress) {
  CheckLocale(locale);
  co_await ToWorker();
  const Permit turn = co_await operations.Acquire(token);
  // Checked after the wait, because Close may have been called in the meantime.
  ThrowIfClosing();
  std::vector<const CatalogFile*> files{&reader.Descriptor().shared};
  for (const CatalogRange& range : reader.Descriptor().shards)
    if (range.locale == locale) files.push_back(&range.file);
  std::int64_t readyBytes = 0, totalBytes = 0;
  for (const CatalogFile* file : files) totalBytes += file->bytes;

  const int total = static_cast<int>(files.size());
  // With two shards the observer gets 0 of 3 before any work, then 1, 2 and 3, each after its file
  // is ready.
  if (progress) progress(0, total, 0, totalBytes);
  for (int done = 0; done < total; ++done) {
    co_await assembler.Ensure(files[done]->path, offline, token);
    readyBytes += files[done]->bytes;
    if (progress) progress(done + 1, total, readyBytes, totalBytes);
  }
}

Task<std::vector<CatalogEntity>> CatalogContentSession::Lookup(CatalogQuery query, CancelToken token,
                                                               std::function<void(CatalogLoadProgress)> observer) {
  co_await ToWorker();
  // The permit must stay in scope until the reader has returned; if it were dropped earlier,
  // Retire could dispose of the reader during the query.
  const Permit turn = co_await Prepare(query, token, std::move(observer));
  co_return reader.Lookup(query, token);
}

Task<std::vector<CatalogDisplayRecord>> CatalogContentSession::LookupDisplay(CatalogQuery query, CancelToken token) {
  co_await ToWorker();
  const Permit turn = co_await Prepare(query, token, {});
  co_return reader.LookupDisplay(query, token);
}

// Returns the permit it took, so there is no gap between preparing the files and reading them. An
// id that no shard covers is not an error: nothing is assembled, the observer is not called, and
// the reader is still asked.
Task<Permit> CatalogContentSession::Prepare(CatalogQuery query, CancelToken token,
                                            std::function<void(CatalogLoadProgress)> observer) {
  if (!IsCatalogKind(query.kind)) throw ArgumentError("Unknown catalog kind");
  CheckLocale(query.locale);
  Permit turn = co_await operations.Acquire(token);
  ThrowIfClosing();
  if (const CatalogRange* range = reader.Descriptor().Find(query.kind, query.locale, query.id)) {
    if (observer) observer({0});
    co_await assembler.Ensure(SharedCatalogFile, offline, token);
    if (observer) observer({1});
    co_await assembler.Ensure(range->file.path, offline, token);
    if (observer) observer({2});
    // Close may have raised the flag while the files were assembled. The permit holds back the
    // disposal, not the flag.
    ThrowIfClosing();
  }
  co_return turn;
}

// Later calls return the task of the first one, so Retire is started once. Callers that arrive
// together wait in call_once until `closed` is set.
Task<> CatalogContentSession::Close() {
  std::call_once(closeOnce, [this] { closed = Retire(); });
  return closed;
}

Task<> CatalogContentSession::Retire() {
  // Raised before queueing for the permit, so that operations already waiting ahead fail at their
  // check instead of running first.
  closing = true;
  co_await ToWorker();
  const Permit turn = co_await operations.Acquire();
  reader.Dispose();
}

void CatalogContentSession::ThrowIfClosing() const {
  if (closing) throw DisposedError("CatalogContentSession");
}

}  // namespace orvessa
