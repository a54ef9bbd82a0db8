/*
 * Shows UI atlases page by page, from a prepared folder or from a signed release. OpenLocal and
 * OpenRelease fetch the list of atlases and lead to LoadAtlas, which obtains a descriptor and
 * leads to LoadPage, which creates the preview texture. SelectAtlas and SelectPage enter this
 * chain at their own level through the base class's Run, so only one load is active.
 * `authenticated` chooses at each level between the session and the manifest with its table of
 * blobs.
 */
#include "diagnostics/inspection/ui_atlas_inspection.h"

#include "content/local/local_asset_reader.h"
#include "data/catalog/ui_content_session.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "protocol/localization.h"
#include "runtime/json.h"

namespace orvessa {
namespace {

// Must outlive the panel, because the base class keeps only a reference.
constexpr InspectionKind Atlases{.localFolder = "UIDelivery",
                                 .editorFolder = "../../converted/ui-delivery",
                                 .cacheFolder = "UIAssetCache",
                                 .stateFolder = "UIReleaseState",
                                 .refresh = L::N("Обновить интерфейс"),
                                 .checking = L::N("Проверяем обновление интерфейса…"),
                                 .openingSaved = L::N("Открываем сохранённый интерфейс…"),
                                 .failed = L::N("Не удалось открыть UI: "),
                                 .busyRefusal = "Close UI inspection before changing delivery configuration",
                                 .originRefusal = "Invalid configured UI origin",
                                 .notConfigured = "UI release configuration is absent",
                                 .previewTop = 210};

}  // namespace

UIAtlasInspection::UIAtlasInspection(InspectionPlace place) : InspectionPanel(Atlases, std::move(place)) {}

int UIAtlasInspection::AtlasCount() const {
  // Gives 0 until the session has opened, so DrawControls can already run while a release is being
  // opened.
  if (authenticated) return session ? session->AtlasCount() : 0;
  return int(manifest.atlases.size());
}

// Call only while AtlasCount is above 0; neither the session nor the index is checked here.
const std::string& UIAtlasInspection::AtlasID() const {
  return authenticated ? session->AtlasID(selectedAtlas) : manifest.atlases[selectedAtlas].id;
}

// ---- Reading

Task<> UIAtlasInspection::OpenLocal(CancelToken token) {
  status = L::T("Загрузка списка атласов…");
  const Bytes text =
      co_await LocalAssetReader::Read(root, "manifest.json", UIDeliveryData::MaxManifestBytes, /*exact=*/false, token);
  auto [read, table] = co_await RunOnWorker([text] {
    UIDeliveryManifest decoded = FromJson<UIDeliveryManifest>(AsText(text));
    // The table of the manifest's files is kept in `blobs`; descriptors and the files that they
    // name are later checked against it.
    BlobTable known = UIDeliveryData::ValidateManifest(decoded);
    return std::pair(std::move(decoded), std::move(known));
  });
  token.ThrowIfCancelled();
  manifest = std::move(read);
  blobs = std::move(table);
  selectedAtlas = 0;
  co_await LoadAtlas(token);
}

Task<> UIAtlasInspection::OpenRelease(std::shared_ptr<ReleaseFetcher> releases,
                                      std::shared_ptr<AssetReleaseStore> store, bool offline, CancelToken token) {
  session = co_await UIContentSession::Open(std::move(releases), std::move(store), offline, token);
  token.ThrowIfCancelled();
  selectedAtlas = 0;
  co_await LoadAtlas(token);
}

// Takes `blob` by value: the caller passes a part of `manifest`, which Drop may clear during the
// read. The reference is checked before its path is used, the content after it has been read.
Task<Bytes> UIAtlasInspection::ReadBlob(DeliveredFile blob, CancelToken token) {
  ValidateReference(blob, blobs);
  Bytes bytes = co_await LocalAssetReader::Read(root, blob.path, blob.bytes, /*exact=*/true, token);
  bytes = co_await RunOnWorker([bytes = std::move(bytes), blob]() mutable {
    VerifyBytes(bytes, blob);
    return std::move(bytes);
  });
  token.ThrowIfCancelled();
  co_return bytes;
}

Task<> UIAtlasInspection::LoadAtlas(CancelToken token) {
  // Cleared before the first wait, so the page controls disappear and a failure does not leave the
  // previous atlas on show.
  atlas.reset();
  texture = {};
  status = Concat(L::T("Загрузка атласа "), AtlasID(), "…");
  UIAtlasDescriptor descriptor;
  if (authenticated) {
    // Kept as a member, because LoadPage passes it back to the session for every page of this
    // atlas.
    selection = co_await session->LoadAtlas(selectedAtlas, token);
    descriptor = selection->descriptor;
  } else {
    const Bytes text = co_await ReadBlob(manifest.atlases[selectedAtlas].descriptor, token);
    // The worker gets its own copy of the table, since Close may clear `blobs` on the main thread
    // meanwhile.
    descriptor = co_await RunOnWorker([text, known = blobs] {
      UIAtlasDescriptor decoded = FromJson<UIAtlasDescriptor>(AsText(text));
      UIDeliveryData::ValidateAtlas(decoded, known);
      return decoded;
    });
  }
  token.ThrowIfCancelled();
  atlas = std::move(descriptor);
  selectedPage = 0;
  co_await LoadPage(token);
}

Task<> UIAtlasInspection::LoadPage(CancelToken token) {
  const DeviceFacts& facts = engine.device.facts;
  if (!facts.textures.contains(TextureFormat::Astc6x6))
    throw NotSupportedError(L::T("Устройство не поддерживает ASTC 6×6; нужна отдельная версия текстур"));
  // A copy, because Close resets `atlas` while this method waits. `at` throws for an atlas without
  // pages, and the error becomes the status.
  const UIAtlasPage page = atlas->pages.at(selectedPage);
  if (std::max(page.width, page.height) > facts.maxTextureSize)
    throw NotSupportedError(L::T("Размер страницы превышает возможности устройства"));
  status = L::T("Загрузка страницы…");
  // Comes before the read below, which takes the file of a release from the cache folder in
  // `root`.
  if (authenticated) co_await session->EnsurePage(selection, selectedPage, token);
  token.ThrowIfCancelled();

  // Only the first mip is read and shown.
  const DeliveredFile& blob = page.astcMips.at(0).blob;
  const Bytes file = co_await LocalAssetReader::Read(root, blob.path, blob.bytes, /*exact=*/true, token);
  const Bytes payload = co_await RunOnWorker(
      [file, blob, page] { return UIDeliveryData::ReadASTCPayload(file, blob, page.width, page.height); });
  token.ThrowIfCancelled();
  texture = Texture::Create({.name = Concat(AtlasID(), "/page-", page.page),
                             .format = TextureFormat::Astc6x6,
                             .width = page.width,
                             .height = page.height},
                            payload);
  status = L::F("Страница {0} · {1}×{2} · {3} КиБ · mip 0", page.page, page.width, page.height,
                std::ssize(payload) / Kibibyte);
}

// ---- Choosing

Task<> UIAtlasInspection::SelectAtlas(int delta) {
  const int count = AtlasCount();
  if (IsBusy() || count == 0) return Task<>::Done();
  // Wraps in both directions: with 4 atlases, a step of 1 from index 3 gives (3 + 1 + 4) % 4 = 0.
  // LoadAtlas then starts at the first page.
  selectedAtlas = (selectedAtlas + delta + count) % count;
  return Run([this](CancelToken token) { return LoadAtlas(std::move(token)); });
}

Task<> UIAtlasInspection::SelectPage(int delta) {
  // `atlas` is empty while a descriptor is loading and after that has failed, so there is no page
  // to choose.
  if (IsBusy() || !atlas) return Task<>::Done();
  const int count = int(atlas->pages.size());
  selectedPage = (selectedPage + delta + count) % count;
  // LoadPage does not remove the old picture itself, whereas LoadAtlas does.
  texture = {};
  return Run([this](CancelToken token) { return LoadPage(std::move(token)); });
}

// The session stays, since a cancelled load may still be using it; ReleaseDelivery resets it once
// no operation runs.
void UIAtlasInspection::Drop() {
  atlas.reset();
  manifest = {};
  blobs.clear();
  selection.reset();
}

Task<> UIAtlasInspection::ReleaseDelivery() {
  // Reset before the base class disposes of the downloader that the session's fetcher was built
  // on.
  session.reset();
  return InspectionPanel::ReleaseDelivery();
}

void UIAtlasInspection::DrawControls() {
  if (AtlasCount() > 0) {
    // Detached, because Run already turns a failure into the status.
    if (const int step = DrawStepper(L::T("< Атлас"), AtlasID(), L::T("Атлас >"))) SelectAtlas(step).Detach();
  }
  // AtlasCount can be above 0 without a loaded descriptor; the user can then still step to another
  // atlas.
  if (!atlas) return;
  const std::string place = Concat(selectedPage + 1, '/', atlas->pages.size());
  if (const int step = DrawStepper(L::T("< Страница"), place, L::T("Страница >"))) SelectPage(step).Detach();
}

}  // namespace orvessa
