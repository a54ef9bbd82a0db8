#pragma once

#include <optional>
#include <string_view>

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// Height of an avatar's head above its feet, kept on the avatar. The camera circles that point and names float above
// it. The height is measured once; the point then follows the body when that is lifted or scaled.
class AvatarCameraFocus final : public Component {
 public:
  enum class Measure { RestPose, IdlePoseToo };  // IdlePoseToo: for models whose head bone may be missing or misplaced

  // Returns the avatar's component, adding it if there is none.
  static AvatarCameraFocus& Of(SceneObject& avatar);
  static bool HeadName(std::string_view name);

  // Measures the height and attaches the focus to the body, or to the avatar itself without one. Only the first call
  // counts.
  void Calibrate(SceneObject* stableVisualRoot, Measure measure = Measure::RestPose);
  // Straight above the avatar; the avatar's own position until it is calibrated.
  Vec3 Position() const;
  // How far the head is below the focus now, as when one sits. None without a head.
  std::optional<float> TryLiveHeadDrop();

  bool UsesSourceHead() const { return usesSourceHead; }
  bool UsesSourceBindPose() const { return usesSourceBindPose; }
  bool UsesIdlePose() const { return usesIdlePose; }

 private:
  struct Extent;

  // Heights are in the avatar's space.
  std::optional<float> BindPoseHead() const;
  std::optional<float> LiveHead() const;
  std::optional<float> TopOfRenderers() const;
  std::optional<Extent> TryIdleExtent() const;
  std::optional<Extent> MeasureIdle() const;
  float HeightOf(Vec3 world) const { return MovePoint(Owner().WorldToLocal(), world).y; }
  void SetPoint(float height);

  Ref<SceneObject> reference, liveHead;
  Vec3 localPoint{};  // the focus, in the space of `reference`
  bool calibrated = false, liveHeadSearched = false;
  bool usesSourceHead = false, usesSourceBindPose = false, usesIdlePose = false;
};

}  // namespace orvessa
