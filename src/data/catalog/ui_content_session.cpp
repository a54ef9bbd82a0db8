/*
 * Opens one accepted UI release and hands out its atlases, pages and glyph tables. Open and
 * OpenFromAccepted build a session from the signed manifest of a release; LoadAtlas then reads an
 * atlas descriptor, and the selection that it returns is what EnsurePage and ReadPage require.
 * Blob requests pass on the session's offline flag and scope prefix. The session's own fields are
 * const after construction, so overlapping calls have no changing state of its own to protect.
 */
#include "data/catalog/ui_content_session.h"

#include "content/trust/release_names.h"
#include "content/trust/signed_json.h"

namespace orvessa {
namespace {

constexpr const char *Role = "ui", *Dependencies = "UI session dependencies";

template <class T>
const T& At(const std::vector<T>& list, int index) {
  if (index < 0 || index >= std::ssize(list)) throw RangeError("The index lies outside the list", "index");
  return list[index];
}

}  // namespace

const UIAtlasPage& UIAtlasSelection::Page(int index) const { return At(descriptor.pages, index); }

Task<std::shared_ptr<UIContentSession>> UIContentSession::Open(std::shared_ptr<ReleaseFetcher> releases,
                                                               std::shared_ptr<AssetReleaseStore> store, bool offline,
                                                               CancelToken token) {
  if (!releases || !store) throw NullArgumentError(Dependencies);
  co_await ToWorker();
  const std::optional<AcceptedAssetRelease> release = co_await releases->Latest(Role, store, offline, token);
  // Latest can come back without a release, and there is nothing to build a session from in that
  // case.
  Demand(release.has_value(), "No authenticated UI release has been accepted");
  token.ThrowIfCancelled();
  co_return std::make_shared<UIContentSession>(releases->Downloader(), *release, "", offline);
}

std::shared_ptr<UIContentSession> UIContentSession::OpenFromAccepted(std::shared_ptr<AssetBlobDownloader> downloader,
                                                                     const AcceptedAssetRelease& release,
                                                                     std::string scopePrefix, bool offline) {
  if (!downloader) throw NullArgumentError(Dependencies);
  // Checked before the manifest is decoded, so a release of another role fails without that work.
  Demand(release.Kind() == Role, "Accepted release belongs to another UI role");
  // The prefix is copied rather than moved, because the check below still needs it. That check has
  // to follow the construction: the version is known only once the manifest is decoded.
  const auto session = std::make_shared<UIContentSession>(std::move(downloader), release, scopePrefix, offline);
  Demand(scopePrefix == ScopePrefix(Role, session->manifest.version, release.Sequence()),
         "UI scope differs from its authenticated version/sequence");
  return session;
}

// Members are initialised in the order of their declaration in the header, so `manifest` must stay
// declared before `blobs`, which is computed from it.
UIContentSession::UIContentSession(std::shared_ptr<AssetBlobDownloader> downloader, const AcceptedAssetRelease& release,
                                   std::string scopePrefix, bool offline)
    : downloader(std::move(downloader)),
      manifest(FromSignedJson<UIDeliveryManifest>(release.ManifestBytes())),
      blobs(UIDeliveryData::ValidateManifest(manifest)),
      scopePrefix(std::move(scopePrefix)),
      offline(offline),
      sequence(release.Sequence()) {}

const std::string& UIContentSession::AtlasID(int index) const { return At(manifest.atlases, index).id; }

Task<Snapshot<UIAtlasSelection>> UIContentSession::LoadAtlas(int index, CancelToken token) {
  const UIAtlasReference& atlas = At(manifest.atlases, index);
  co_await ToWorker();
  const Bytes text = co_await downloader->ReadVerifiedBlob(atlas.descriptor, token, !offline, scopePrefix);
  // The owner is held weakly: a selection does not keep its session alive, but OwnPage can still
  // recognise which session made it.
  UIAtlasSelection selection{atlas.id, Shared(this), FromJson<UIAtlasDescriptor>(AsText(text))};
  // Checks the descriptor against the manifest's blob table before a selection is handed out.
  UIDeliveryData::ValidateAtlas(selection.descriptor, blobs);
  token.ThrowIfCancelled();
  co_return std::make_shared<const UIAtlasSelection>(std::move(selection));
}

Task<UIAtlasPage> UIContentSession::EnsurePage(Snapshot<UIAtlasSelection> selection, int index, CancelToken token) {
  // The reference stays valid across the wait, because the coroutine holds its own copy of the
  // snapshot that contains the page.
  const UIAtlasPage& page = OwnPage(selection, index);
  co_await downloader->Fetch(AssetBlobIdentity(page.astcMips[0].blob), token, !offline, scopePrefix);
  token.ThrowIfCancelled();
  co_return page;
}

Task<DeliveredFile> UIContentSession::EnsureGlyphTable(int index, CancelToken token) {
  const DeliveredFile& table = At(manifest.glyphTables, index).table;
  co_await downloader->Fetch(AssetBlobIdentity(table), token, !offline, scopePrefix);
  token.ThrowIfCancelled();
  co_return table;
}

Task<Bytes> UIContentSession::ReadPage(Snapshot<UIAtlasSelection> selection, int index, CancelToken token) {
  const UIAtlasPage& page = OwnPage(selection, index);
  const DeliveredFile& blob = page.astcMips[0].blob;
  co_await ToWorker();
  const Bytes container = co_await downloader->ReadVerifiedBlob(blob, token, !offline, scopePrefix);
  token.ThrowIfCancelled();
  co_return UIDeliveryData::ReadASTCPayload(container, blob, page.width, page.height);
}

// Rejects a null selection, one from another session and one whose session is gone, since an
// expired owner locks to null. Without this, a page of one release could be requested under the
// scope of another.
const UIAtlasPage& UIContentSession::OwnPage(const Snapshot<UIAtlasSelection>& selection, int index) {
  Demand(selection && selection->owner.lock().get() == this, "Atlas belongs to another release session");
  return selection->Page(index);
}

}  // namespace orvessa
