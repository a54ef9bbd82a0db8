#pragma once

#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>

#include "engine/gui/gui.h"
#include "engine/render/texture.h"
#include "engine/scene/component.h"
#include "host/host_configuration.h"
#include "runtime/files.h"

namespace engine {
class Font;
struct DeviceFacts;
}  // namespace engine

namespace orvessa {

class AssetBlobDownloader;
class AssetReleaseStore;
class ReleaseFetcher;

// Where the panels keep what they download, and by which way they do.
struct InspectionPlace {
  Engine& engine;
  FilePath persistentRoot;
  std::shared_ptr<HttpTransport> network;  // none: the system's own
};

// In what the panels differ.
struct InspectionKind {
  const char *localFolder, *editorFolder, *cacheFolder, *stateFolder;
  const char *refresh, *checking, *openingSaved, *failed;  // marked texts; the last one begins a status
  const char *busyRefusal, *originRefusal, *notConfigured;
  float statusHeight = 48;
  float previewTop = 0;  // without the row of the delivery
};

// A developers' panel that looks into delivered content: into a prepared folder on the device, whose files it checks
// against the folder's manifest, or into a signed release, which it fetches into a cache of its own. It covers the
// screen while it is open. One operation runs at a time, and what is asked for meanwhile is ignored.
class InspectionPanel : public Component {
 public:
  // Pixels in one unit of the developers' panels.
  static float UnitScale(const DeviceFacts& facts);

  void ConfigureFont(std::shared_ptr<const Font> interfaceFont) { font = std::move(interfaceFont); }
  // What is refused throws and changes nothing.
  void ConfigureDelivery(const Uri& origin, const AssetReleaseKey& key);

  // These end when the panel shows its content, or why it cannot.
  Task<> Open();
  // Offline: the release that was accepted last. InvalidOperationError without a configured delivery.
  Task<> OpenAuthenticated(bool offline);
  void Close();

  bool IsOpen() const { return isOpen; }
  bool IsBusy() const { return busy; }
  const std::string& Status() const { return status; }
  Ref<Texture> Preview() const { return texture; }

  void OnGui() override;
  void OnPause(bool paused) override;
  void OnDestroy() override;

 protected:
  static constexpr float ControlHeight = 48;

  InspectionPanel(const InspectionKind& kind, InspectionPlace place)
      : kind(kind), engine(place.engine), place(std::move(place)) {}

  // Never two at a time; a failure becomes the status.
  Task<> Run(std::function<Task<>(CancelToken)> action);

  virtual Task<> OpenLocal(CancelToken token) = 0;
  virtual Task<> OpenRelease(std::shared_ptr<ReleaseFetcher> releases, std::shared_ptr<AssetReleaseStore> store,
                             bool offline, CancelToken token) = 0;
  // Lets go of what is shown.
  virtual void Drop() = 0;
  // Lets go of what it was read from. Never fails.
  virtual Task<> ReleaseDelivery();
  // The end of the last release of that kind.
  virtual Task<> Retired() { return Task<>::Done(); }

  // In a column as wide as the panel.
  virtual void DrawControls() = 0;
  // Below the controls, enabled also while an operation runs.
  virtual void DrawResults(const Rect& /*room*/) {}
  // Two buttons with a text between them: -1, 1, or 0 for none.
  int DrawStepper(std::string_view previous, std::string_view text, std::string_view next);

  const InspectionKind& kind;
  Engine& engine;
  std::string status;
  std::string root;  // of the files that are shown
  std::shared_ptr<AssetBlobDownloader> downloader;
  Owned<Texture> texture;  // the preview
  bool authenticated = false;

 private:
  std::string LocalFolder() const;
  Task<> OpenDelivery(bool offline, CancelToken token);
  Rect PlaceOnScreen();
  void DrawDelivery();
  Rect PlaceOfPreview(const Rect& area) const;
  void DrawPreview(const Rect& room);

  const InspectionPlace place;
  std::optional<ReleaseSource> delivery;
  std::shared_ptr<const Font> font;
  std::optional<CancelSource> operation;
  bool isOpen = false, busy = false;
};

}  // namespace orvessa
