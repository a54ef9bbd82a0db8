#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/animation/clip_player.h"
#include "engine/scene/scene_object.h"
#include "import/pacing/loaded_import.h"
#include "models/previews/model_animation_bank.h"
#include "runtime/collections.h"
#include "runtime/task.h"

namespace orvessa {

// A model in the scene that imports only the clip that it plays. Main thread. The destructor cancels running loads.
class SelectiveModelAnimation final : public MainTasks {
 public:
  // The model comes under the parent. `root` is the local folder of the bank's blobs.
  static Task<std::unique_ptr<SelectiveModelAnimation>> Load(std::string root, Snapshot<ModelAnimationBank> bank,
                                                             Ref<SceneObject> parent, CancelToken token);
  ~SelectiveModelAnimation();

  // Plays the clip once it is loaded. A newer call cancels this one; after a failure the current clip continues.
  Task<> Select(std::string name, ClipWrap wrap, CancelToken token);
  void ReleaseClip();

  const std::vector<std::string>& Names() const { return bank->Names(); }
  ClipPlayer* Animation() const { return animation.Get(); }
  const std::string& ActiveName() const { return activeName; }
  // Number of clips that the player has, including those added by other code.
  int BoundClipCount() const { return animation ? int(animation->States().size()) : 0; }

  static Task<Bytes> Read(std::string root, DeliveredFile blob, CancelToken token);

 private:
  SelectiveModelAnimation(std::string root, Snapshot<ModelAnimationBank> bank, LoadedImport geometry,
                          Owned<SceneObject> model);
  bool Owns(const ClipState* state) const;

  const std::string root;
  const Snapshot<ModelAnimationBank> bank;
  const LoadedImport geometryImport;
  LoadedImport clipImport;
  Owned<SceneObject> model;  // declared after the imports, so that it is destroyed first
  Ref<ClipPlayer> animation;
  std::optional<CancelSource> request;  // cancels the latest selection
  std::string activeName;
};

}  // namespace orvessa
