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

// Where the panels store their downloads, and the network that they use.
struct InspectionPlace {
  Engine& engine;
  FilePath persistentRoot;
  std::shared_ptr<HttpTransport> network;  // null: the system's own
};

// Properties in which the panels differ.
struct InspectionKind {
  const char *localFolder, *editorFolder, *cacheFolder, *stateFolder;
  const char *refresh, *checking, *openingSaved, *failed;  // marked texts; `failed` is the beginning of a status
  const char *busyRefusal, *originRefusal, *notConfigured;
  float statusHeight = 48;
  float previewTop = 0;  // without the row for the delivery
};

// A developers' panel for inspecting delivered content: either a prepared folder on the device, whose files are checked
// against its manifest, or a signed release, which is downloaded to a cache of its own. The panel covers the screen
// while it is open. Only one operation runs at a time; further requests are ignored.
class InspectionPanel : public Component {
 public:
  // Returns the number of pixels per unit of the developers' panels.
  static float UnitScale(const DeviceFacts& facts);

  void ConfigureFont(std::shared_ptr<const Font> interfaceFont) { font = std::move(interfaceFont); }
  // An invalid configuration throws, and changes nothing.
  void ConfigureDelivery(const Uri& origin, const AssetReleaseKey& key);

  // Open and OpenAuthenticated complete when the panel shows its content or the reason for a failure.
  Task<> Open();
  // `offline` opens the last accepted release. Throws InvalidOperationError without a configured delivery.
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

  // Runs an operation, unless one is running already. A failure becomes the status.
  Task<> Run(std::function<Task<>(CancelToken)> action);

  virtual Task<> OpenLocal(CancelToken token) = 0;
  virtual Task<> OpenRelease(std::shared_ptr<ReleaseFetcher> releases, std::shared_ptr<AssetReleaseStore> store,
                             bool offline, CancelToken token) = 0;
  // Releases what is shown.
  virtual void Drop() = 0;
  // Releases the sources that the content was read from. Never fails.
  virtual Task<> ReleaseDelivery();
  // Completes when the last ReleaseDelivery has ended.
  virtual Task<> Retired() { return Task<>::Done(); }

  // Draws the controls in a column as wide as the panel.
  virtual void DrawControls() = 0;
  // Draws below the controls; enabled even while an operation runs.
  virtual void DrawResults(const Rect& /*room*/) {}
  // Draws two buttons with a text between them. Returns -1 or 1 for a press, else 0.
  int DrawStepper(std::string_view previous, std::string_view text, std::string_view next);

  const InspectionKind& kind;
  Engine& engine;
  std::string status;
  std::string root;  // folder of the files that are shown
  std::shared_ptr<AssetBlobDownloader> downloader;
  Owned<Texture> texture;  // the preview
  bool authenticated = false;

 private:
  std::string LocalFolder() const;
  Task<> OpenDelivery(bool offline, CancelToken token);
  Rect PlaceOnScreen();
  void DrawDelivery();
  void DrawPreview(const Rect& area);

  const InspectionPlace place;
  std::optional<ReleaseSource> delivery;
  std::shared_ptr<const Font> font;
  std::optional<CancelSource> operation;
  bool isOpen = false, busy = false;
};

}  // namespace orvessa
