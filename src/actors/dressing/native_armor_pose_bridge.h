#pragma once

#include <span>
#include <vector>

#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// Copies the body's pose, after the clips have run, to joints that a piece of armor keeps for itself because the body
// lacks them or has them in another place.
class NativeArmorPoseBridge final : public Component {
 public:
  static constexpr int Order = -10;
  // Frames that are sampled even out of view, so that new armor never shows its bind pose.
  static constexpr int WarmFrames = 2;

  // `matched` holds the body's bone for each of the skin's joints, `exact` whether it has the same name. The joints
  // that the skin must keep are put into `matched`; only then does the skin get a bridge.
  static void Bind(SkinnedRenderer& skin, std::span<Ref<SceneObject>> matched, const std::vector<bool>& exact,
                   std::span<const Ref<SceneObject>> bodyBones);

  // Sets the renderer that draws the skin in its place, if there is one.
  void SetDrawnBy(Ref<Renderer> renderer);
  int RetainedBones() const { return retainedBones; }

  void OnEnable() override { warm = WarmFrames; }
  void OnLateUpdate() override;

 private:
  struct Track {
    Ref<SceneObject> native, source;
  };

  void Sample();

  std::vector<Track> tracks;
  Ref<Renderer> own, drawnBy;
  int warm = WarmFrames, retainedBones = 0;
};

}  // namespace orvessa
