/*
 * Decides which joints of an armor skeleton the body's bones can replace, and copies local poses
 * from the body to the others and to the joints above them. Bind does this split once for a skin,
 * writes the kept joints into the caller's list and takes a first sample. OnLateUpdate then
 * repeats the sample, except while the skin is out of view.
 */
#include "actors/dressing/native_armor_pose_bridge.h"

#include <algorithm>

#include "measure/game_performance.h"

namespace orvessa {
namespace {

constexpr int NoJoint = -1;

int IndexOf(std::span<const Ref<SceneObject>> joints, Ref<SceneObject> joint) {
  const auto found = std::ranges::find(joints, joint);
  return found == joints.end() ? NoJoint : int(found - joints.begin());
}

// The nearest of `joints` above `node`.
int ParentAmong(std::span<const Ref<SceneObject>> joints, const SceneObject& node) {
  for (SceneObject* above = node.Parent(); above; above = above->Parent())
    if (const int index = IndexOf(joints, above); index != NoJoint) return index;
  return NoJoint;
}

}  // namespace

void NativeArmorPoseBridge::Bind(SkinnedRenderer& skin, std::span<Ref<SceneObject>> matched,
                                 const std::vector<bool>& exact, std::span<const Ref<SceneObject>> bodyBones) {
  const auto scope = GamePerformance::Measure("Animation.BindArmorPose");
  if (skin.Owner().Find<NativeArmorPoseBridge>()) throw InvalidOperationError("Armor skeleton already bound");
  const std::vector<Ref<SceneObject>>& joints = skin.bones;
  const int count = int(joints.size());
  std::vector<int> parents(count);
  for (int joint = 0; joint < count; ++joint) {
    // IndexOf gives the first place of a joint, so a repeated one finds an index other than its
    // own.
    if (IndexOf(joints, joints[joint]) != joint) throw DataError("Repeated native armor joint");
    parents[joint] = ParentAmong(joints, *joints[joint]);
  }

  // A joint is kept when its place in the body, or that of a joint above it, differs from the armor.
  std::vector<bool> differs(count);
  for (int joint = 0; joint < count; ++joint) {
    const int inBody = ParentAmong(bodyBones, *matched[joint]);
    const Ref<SceneObject> bodyParent = inBody == NoJoint ? nullptr : bodyBones[inBody];
    // Suppose the body has a twist bone between forearm and hand and the armor has none: the
    // hand's parent in the body is then not the forearm's match, so the hand differs.
    differs[joint] = !exact[joint] || bodyParent != (parents[joint] == NoJoint ? nullptr : matched[parents[joint]]);
  }
  std::vector<int> retained;
  for (int joint = 0; joint < count; ++joint) {
    int above = joint;
    while (above != NoJoint && !differs[above]) above = parents[above];
    if (above != NoJoint) retained.push_back(joint);
  }
  if (retained.empty()) return;

  NativeArmorPoseBridge& bridge = skin.Owner().Add<NativeArmorPoseBridge>();
  bridge.own = skin;
  bridge.retainedBones = int(retained.size());
  std::vector<bool> walked(count);
  // A kept joint moves with those above it, so they need the body's pose too. Joints without an
  // exact match get no track and keep their own local pose.
  for (const int kept : retained) {
    for (int joint = kept; joint != NoJoint && !walked[joint]; joint = parents[joint]) {
      walked[joint] = true;
      if (exact[joint]) bridge.tracks.push_back({joints[joint], matched[joint]});
    }
  }
  // Must follow the loop above, which took the body's bones from `matched`; a kept joint would
  // otherwise copy itself.
  for (const int kept : retained) matched[kept] = joints[kept];
  bridge.Sample();
}

void NativeArmorPoseBridge::SetDrawnBy(Ref<Renderer> renderer) {
  drawnBy = renderer;
  warm = WarmFrames;
}

void NativeArmorPoseBridge::OnLateUpdate() {
  const Renderer* drawing = drawnBy ? drawnBy.Get() : own.Get();
  // After the warm frames, only a renderer that is running and was not seen stops the sampling;
  // with none, or one that is not running, it goes on.
  if (warm > 0) {
    --warm;
  } else if (drawing && drawing->IsRunning() && !drawing->WasSeen()) {
    return GamePerformance::Increment("animation.armor_bridge_skipped");
  }
  Sample();
}

void NativeArmorPoseBridge::Sample() {
  const auto scope = GamePerformance::Measure("Animation.ArmorPoseBridge");
  GamePerformance::Increment("animation.armor_bridge_samples");
  GamePerformance::Increment("animation.armor_tracks_visited", std::ssize(tracks));
  for (const Track& track : tracks)
    if (track.native && track.source) track.native->SetLocal(track.source->Local());
}

}  // namespace orvessa
