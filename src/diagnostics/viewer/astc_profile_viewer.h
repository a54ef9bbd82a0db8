#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "host/geometry/astc_profile_geometry_loader.h"
#include "host/host_configuration.h"
#include "host/host_state.h"

namespace engine {
struct DeviceFacts;
}

namespace orvessa {

// Shows the single geometry of a signed ASTC profile, so that a developer can judge its textures on a device. The
// host's status line describes its progress.
class ASTCProfileViewer final : public MainTasks {
 public:
  // Access to the viewer whose content is replaced.
  struct Stage {
    std::function<void()> unload;  // removes the model and the region that are shown
    std::function<void(Ref<SceneObject> target, float distance, float maximum, float minimumHeight)> setTarget;
  };

  ASTCProfileViewer(HostState& host, const HostSettings& settings, const DeviceFacts& facts, FilePath persistentRoot,
                    Stage stage);
  ~ASTCProfileViewer();

  // Does nothing without a configured profile, or while a model or a region is loading.
  Task<> ShowASTCProfile(bool offline);
  bool IsConfigured() const { return settings.astcProfile.has_value(); }
  bool IsLoading() const { return request.has_value(); }
  // Call also when the application is paused.
  void Cancel();
  bool IsShowing() const { return bool(root); }
  void Unload();

 private:
  Task<PreparedASTCProfile> Prepare(bool offline, CancelToken token);
  Task<> Show(PreparedASTCProfile profile, CancelToken token);

  HostState& host;
  const HostSettings& settings;
  const DeviceFacts& facts;
  const FilePath persistentRoot;
  const Stage stage;
  ASTCProfileGeometryLoader loader;
  std::shared_ptr<AssetBlobDownloader> downloader;
  std::optional<CancelSource> request;
  LoadedImport import;
  Owned<SceneObject> root;  // declared after the import, so that it is destroyed first
};

}  // namespace orvessa
