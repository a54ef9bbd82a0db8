/*
 * Draws a full-screen developers' panel and runs the asynchronous operations that fill it. Open
 * and OpenAuthenticated choose the source and go through Run, which holds `busy` for the whole
 * operation, turns an exception into `status` and, if the panel was closed meanwhile, releases the
 * sources. OpenDelivery builds the downloader and the release store, and passes them to the
 * derived panel's OpenRelease. Close cancels and drops the content at once, but leaves the sources
 * to Run while an operation may still be reading them. OnGui draws from this state, and its
 * buttons start these same methods.
 */
#include "diagnostics/inspection/inspection_panel.h"

#include <algorithm>

#include "content/transfer/asset_transport_policy.h"
#include "content/transfer/release_fetcher.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/resources.h"
#include "ui/toolkit/mobile_ui_theme.h"

namespace orvessa {
namespace {

using Theme = MobileUITheme;

// A unit is one pixel at 160 dpi. Where the density is unknown, the screen counts as 600 units
// high instead.
constexpr float DpiOfUnits = 160, HeightInUnits = 600, Margin = 12, Padding = 8, Gap = 4;
constexpr double TransferTimeout = 120;

}  // namespace

void InspectionPanel::ConfigureDelivery(const Uri& origin, const AssetReleaseKey& key) {
  if (busy || isOpen) throw InvalidOperationError(kind.busyRefusal);
  if (!AssetTransportPolicy::IsContentDirectory(origin)) throw ArgumentError(kind.originRefusal, "origin");
  // Constructed only so that a bad key throws here, before `delivery` is replaced.
  const AssetManifestVerifier valid(key);
  delivery = {origin, key};
}

// ---- Opening and closing

std::string InspectionPanel::LocalFolder() const {
  if (!engine.device.facts.isEditor) return (place.persistentRoot / kind.localFolder).string();
  // Resolves ".." in the editor folder by text alone, without asking the file system.
  return (ResourceFolder() / kind.editorFolder).lexically_normal().string();
}

Task<> InspectionPanel::Open() {
  if (busy) return Task<>::Done();
  if (isOpen) Close();
  authenticated = false;
  // Set before Run, which releases the sources at its end if the panel is not open.
  isOpen = true;
  root = LocalFolder();
  return Run([this](CancelToken token) { return OpenLocal(std::move(token)); });
}

Task<> InspectionPanel::OpenAuthenticated(bool offline) {
  if (busy) return Task<>::Done();
  if (!delivery) throw InvalidOperationError(kind.notConfigured);
  if (isOpen) Close();
  authenticated = true;
  isOpen = true;
  return Run([this, offline](CancelToken token) { return OpenDelivery(offline, std::move(token)); });
}

Task<> InspectionPanel::OpenDelivery(bool offline, CancelToken token) {
  // A release of the previous sources may still be under way, and the new downloader works in the
  // same cache folder.
  co_await Retired();
  token.ThrowIfCancelled();
  status = offline ? L::T(kind.openingSaved) : L::T(kind.checking);
  downloader = std::make_shared<AssetBlobDownloader>(
      delivery->origin, place.persistentRoot / kind.cacheFolder,
      DownloaderOptions{.transferTimeout = TransferTimeout, .network = place.network});
  root = downloader->CacheRoot().string();
  const auto store = std::make_shared<AssetReleaseStore>(place.persistentRoot / kind.stateFolder, delivery->key);
  co_await OpenRelease(std::make_shared<ReleaseFetcher>(downloader), store, offline, token);
}

Task<> InspectionPanel::Run(std::function<Task<>(CancelToken)> action) {
  if (busy) co_return;
  busy = true;
  const CancelToken token = operation.emplace().Token();
  try {
    co_await action(token);
  } catch (const CancelledError&) {
    // The panel was closed during the operation.
  } catch (const std::exception& error) {
    status = L::T(kind.failed) + error.what();
    LogException("[Inspection] The content cannot be shown", error);
  }
  operation.reset();
  // Close leaves the release to this point while `busy` is set. `busy` falls only afterwards, so
  // that no new operation starts on sources that are being released.
  if (!isOpen) co_await ReleaseDelivery();
  busy = false;
}

void InspectionPanel::Close() {
  isOpen = false;
  // The copy outlives the reset of `operation` in Run, should cancelling resume the operation at
  // once.
  if (const std::optional<CancelSource> running = operation) running->Cancel();
  Drop();
  texture = {};
  if (!busy) ReleaseDelivery().Detach();
}

Task<> InspectionPanel::ReleaseDelivery() {
  // The exchange leaves null behind, so a second call disposes nothing.
  if (const auto ending = std::exchange(downloader, nullptr)) ending->Dispose();
  return Task<>::Done();
}

void InspectionPanel::OnPause(bool paused) {
  // An idle panel stays open over a pause; only running work is given up.
  if (paused && busy) Close();
}

// The panel's own operation has ended by now, but work that it started elsewhere may still run.
void InspectionPanel::OnDestroy() {
  if (operation) operation->Cancel();
  if (downloader) downloader->Dispose();
}

// ---- Drawing

float InspectionPanel::UnitScale(const DeviceFacts& facts) {
  // 320 dpi gives 2. Without a density, a height of 1080 gives 1080 / 600 = 1.8. 120 dpi would
  // give 0.75 and is raised to 1.
  return std::max(1.f, facts.dpi > 0 ? facts.dpi / DpiOfUnits : float(facts.height) / HeightInUnits);
}

// Also sets the scale of the GUI, so it must run before anything is placed. The safe area counts
// from the bottom of the screen, the GUI from the top: with a height of 2400, a safe area that
// ends at 2300 and a scale of 2, y is (2400 - 2300) / 2 + 12 = 62.
Rect InspectionPanel::PlaceOnScreen() {
  const DeviceFacts& facts = engine.device.facts;
  const float scale = engine.gui.scale = UnitScale(facts);
  const Rect& safe = facts.safeArea;
  return {safe.x / scale + Margin, (float(facts.height) - safe.MaxY()) / scale + Margin,
          safe.width / scale - 2 * Margin, safe.height / scale - 2 * Margin};
}

void InspectionPanel::OnGui() {
  if (!isOpen) return;
  gui::Gui& gui = engine.gui;
  if (font) gui.skin.font = font;
  Theme::ApplyFormSkin();
  const Rect area = PlaceOnScreen();
  const Rect window{area.x - Padding, area.y - Padding, area.width + 2 * Padding, area.height + 2 * Padding};
  gui.Box(window, gui.skin.box);
  Theme::WindowBackdrop(window);
  {
    const gui::Gui::Scope column = gui.Column(area);
    // Drawn before the controls are disabled, so that the panel can be closed during an operation.
    if (Theme::Button(gui.Next(ControlHeight), L::T("Вернуться к 3D-ресурсам"))) return Close();
    Theme::Text(gui.Next(kind.statusHeight), status);
    gui.enabled = !busy;
    if (delivery) DrawDelivery();
    // A press in DrawDelivery has closed and reopened the panel, so DrawControls must cope with
    // content that is not loaded yet.
    if (isOpen) DrawControls();
    gui.enabled = true;
    // Takes one unit of the column to learn where the controls end; the results get the rest of
    // the area.
    const float top = gui.Next(1).y;
    DrawResults({area.x, top, area.width, area.MaxY() - top});
  }
  DrawPreview(area);
}

void InspectionPanel::DrawDelivery() {
  const gui::Gui::Scope row = engine.gui.Row(ControlHeight, {0, 0});
  const bool newest = Theme::Button(engine.gui.Next(), L::T(kind.refresh));
  const bool saved = Theme::Button(engine.gui.Next(), L::T("Открыть сохранённые"));
  if (!newest && !saved) return;
  Close();
  OpenAuthenticated(saved).Detach();
}

int InspectionPanel::DrawStepper(std::string_view previous, std::string_view text, std::string_view next) {
  const gui::Gui::Scope row = engine.gui.Row(ControlHeight, {0, 0, 0});
  const bool back = Theme::Button(engine.gui.Next(), previous);
  // A copy, so that centring does not change the theme's shared label style.
  gui::Style middle = Theme::Styles().label;
  middle.align = TextAlign::MiddleCenter;
  engine.gui.Text(engine.gui.Next(), text, middle);
  return Theme::Button(engine.gui.Next(), next) - back;
}

// Flips the picture: the rows of a delivered picture begin at the top.
void InspectionPanel::DrawPreview(const Rect& area) {
  // The row of delivery buttons moves the picture down by 48 + 2 * 4 = 56 units.
  const float top = kind.previewTop + (delivery ? ControlHeight + 2 * Gap : 0);
  if (!texture || area.height <= top) return;
  const float side = std::min(area.width, area.height - top);
  // Fits the longer side and keeps the proportions: 1024×512 pixels in a side of 300 become
  // 300×150 units.
  const Vec2 pixels(texture->Width(), texture->Height()), size = pixels * std::min(side / pixels.x, side / pixels.y);
  engine.gui.Picture({area.x + (area.width - size.x) / 2, area.y + top, size.x, size.y}, {texture, {0, 1, 1, -1}});
}

}  // namespace orvessa
