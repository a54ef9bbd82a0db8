#pragma once

#include <span>
#include <vector>

#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// Where a piece of armor has joints that the body lacks, or that hang elsewhere in it, the armor keeps its own. This
// copies the body's pose onto them after the clips have run.
class NativeArmorPoseBridge final : public Component {
 public:
  static constexpr int Order = -10;
  // Sampled whether seen or not, so that a piece which has just appeared never shows its bind pose.
  static constexpr int WarmFrames = 2;

  // `matched` holds the body's bone for each of the skin's joints, `exact` whether it has the same name. The joints
  // that the skin must keep are put into `matched`; only then does the skin get a bridge.
  static void Bind(SkinnedRenderer& skin, std::span<Ref<SceneObject>> matched, const std::vector<bool>& exact,
                   std::span<const Ref<SceneObject>> bodyBones);

  // The renderer that draws the skin in its stead, if one does.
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
