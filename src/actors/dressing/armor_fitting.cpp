/*
 * Attaches cloaks, hair and head gear to an actor's skeleton. The constructor records the trunk's
 * bones with their bind poses, and the fitting methods use these to place parts in the bind pose,
 * whatever pose the actor is in at the moment. Cloaks and hair are hung by moving their topmost
 * joints under bones of the body, and every such move is noted in `moved`. RestoreJoints undoes
 * the moves of one instance from those notes.
 */
#include "actors/dressing/armor_fitting.h"

#include <algorithm>

#include "actors/dressing/armor_skin_binding.h"
#include "data/tables/pose_tables.h"
#include "engine/animation/clip_player.h"

namespace orvessa {
namespace {

using ArmorSkinBinding::BoneName;

constexpr std::string_view HeadBone = "bip01_head", HeadTopBone = "bip01_headnub", ShoulderBone = "bip01_spine2";
// Position of a mask, as shares of the face's box: from its bottom, and from its centre.
constexpr float EyeLevel = 0.62f, EyeDepth = 0.45f;

std::vector<SkinnedRenderer*> SkinsOf(const SceneObject& root) {
  std::vector<SkinnedRenderer*> skins;
  root.Collect(skins, Include::Everything);
  return skins;
}

// Bones and bind poses are matched by index, so Hang relies on this having been checked.
bool HasBindPoses(const SkinnedRenderer& skin) {
  return skin.mesh && skin.mesh->BindPoses().size() == skin.bones.size();
}

// Grows each side of the box by `times` its longest extent.
void Widen(SkinnedRenderer& skin, float times) {
  // Extents of 0.2, 0.5 and 0.1 with `times` 2 move each side out by 1.0.
  const Vec3 half = skin.localBounds.extents;
  skin.localBounds.Grow(times * std::max({half.x, half.y, half.z}));
  skin.boundsFollowPose = false;
}

}  // namespace

void SilenceClips(const SceneObject& instance) {
  std::vector<ClipPlayer*> players;
  instance.Collect(players, Include::Everything);
  for (ClipPlayer* player : players) player->SetEnabled(false);
}

ArmorFitting::ArmorFitting(const SceneObject& rig, SkinnedRenderer& trunk, std::string profile)
    : trunk(trunk), profile(std::move(profile)) {
  // A trunk without a mesh leaves the skeleton empty, so later searches by name find nothing. Null
  // bones are skipped as well.
  const std::span<const Mat4> bindPoses = trunk.mesh ? trunk.mesh->BindPoses() : std::span<const Mat4>();
  for (std::size_t index = 0; index < std::min(bindPoses.size(), trunk.bones.size()); ++index)
    if (const Ref<SceneObject> bone = trunk.bones[index]) skeleton.push_back({BoneName(*bone), bone, bindPoses[index]});
  // The first skin with a mesh and a name ending in _f supplies the face's box, in the coordinates
  // of that mesh.
  for (const SkinnedRenderer* skin : SkinsOf(rig))
    if (!face && skin->mesh && BoneName(skin->Owner()).ends_with("_f")) face = skin->mesh->bounds;
}

const ArmorFitting::Bone* ArmorFitting::Find(std::string_view name) const {
  const auto found = std::ranges::find(skeleton, name, &Bone::name);
  return found == skeleton.end() ? nullptr : &*found;
}

const ArmorFitting::Bone& ArmorFitting::Head(std::string_view forWhat) const {
  if (const Bone* head = Find(HeadBone)) return *head;
  throw DataError(std::string(forWhat).append(HeadBone));
}

// Looks for a bone of the same name first, and falls back on the one whose place in the bind pose
// is nearest.
const ArmorFitting::Bone& ArmorFitting::CloakMount(const SceneObject& joint, const Mat4& bindPose) const {
  std::string name = BoneName(joint);
  if (name == "cape_dummy") name = ShoulderBone;
  if (const Bone* named = Find(name)) return *named;
  if (skeleton.empty()) throw DataError("Cloak mount bone absent: " + name);
  // A bind pose leads from the mesh to the joint, so the last column of its inverse is the joint's
  // place in the mesh.
  const Vec3 place(glm::inverse(bindPose)[3]);
  return *std::ranges::min_element(skeleton, {}, [&](const Bone& bone) { return glm::distance(bone.Place(), place); });
}

// Finds the joints at the top of each chain: for a chain a, b, c only the index of a is returned,
// since b and c move along with it.
std::vector<std::size_t> ArmorFitting::LooseJoints(const SkinnedRenderer& skin) const {
  std::vector<std::size_t> loose;
  for (std::size_t index = 0; index < skin.bones.size(); ++index) {
    const Ref<SceneObject> joint = skin.bones[index];
    if (!joint || std::ranges::find(skin.bones, Ref(joint->Parent())) != skin.bones.end()) continue;
    // Skins of one part may share joints. A joint that has been hung already has a bone of the
    // body as its parent and would look loose again, so it is left out here.
    if (std::ranges::find(moved, joint, &MovedJoint::joint) == moved.end()) loose.push_back(index);
  }
  return loose;
}

void ArmorFitting::Hang(SceneObject& instance, const SkinnedRenderer& skin, std::size_t index, const Bone& bone) {
  SceneObject& joint = *skin.bones[index];
  // Has to be noted before the joint is moved, because the old parent and local pose are read from
  // it here.
  moved.push_back({instance, joint, joint.Parent(), joint.Local()});
  joint.SetParent(&*bone.object);
  // Goes from the joint to the mesh and on to the bone, which keeps the distance they had in the
  // bind pose. Without rotation, a joint at height 1.7 on a bone at 1.5 ends up 0.2 above it.
  joint.SetLocal(PoseOf(bone.bindPose * glm::inverse(skin.mesh->BindPoses()[index])));
}

void ArmorFitting::FitCloak(SceneObject& instance) {
  for (SkinnedRenderer* skin : SkinsOf(instance)) {
    if (!HasBindPoses(*skin)) throw DataError("Cloak bind matrix count");
    for (const std::size_t joint : LooseJoints(*skin))
      Hang(instance, *skin, joint, CloakMount(*skin->bones[joint], skin->mesh->BindPoses()[joint]));
    Widen(*skin, 2);
  }
}

void ArmorFitting::FitLook(SceneObject& instance) {
  const Bone& head = Head("Hair mount bone absent: ");
  for (SkinnedRenderer* skin : SkinsOf(instance)) {
    if (!HasBindPoses(*skin)) throw DataError("Hair bind matrix count");
    // If the body has a bone for every name, the skin is bound to the trunk's skeleton. A single
    // unknown name makes all its loose joints hang from the head instead; null bones do not count
    // as unknown.
    if (std::ranges::all_of(skin->bones, [&](Ref<SceneObject> bone) { return !bone || Find(BoneName(*bone)); })) {
      ArmorSkinBinding::Bind(*skin, *trunk, profile);
      continue;
    }
    for (const std::size_t joint : LooseJoints(*skin)) Hang(instance, *skin, joint, head);
    Widen(*skin, 1);
  }
  SilenceClips(instance);
}

Vec3 ArmorFitting::HeadGearAnchor(std::string_view letter, const Bone& head) const {
  // Only this letter uses the face, and without a known face it is placed like the others, at the
  // top of the head.
  if (letter == "e" && face) {
    const Vec3 size = 2.0f * face->extents;
    // The side of the head bone on which the face lies tells which way is forward along z.
    const float forward = face->center.z < head.Place().z ? -1 : 1;
    // For a face box 0.2 high and deep that starts at height 1.5, the height is 1.5 + 0.62 * 0.2 =
    // 1.624, and the depth is 0.09 in front of the centre.
    return {face->center.x, face->Min().y + EyeLevel * size.y, face->center.z + forward * EyeDepth * size.z};
  }
  const Bone* top = Find(HeadTopBone);
  return (top ? *top : head).Place();
}

void ArmorFitting::FitHeadGear(SceneObject& instance, std::string_view letter, std::string_view mesh,
                               const Pose& original) {
  const Bone& head = Head("Accessory mount bone absent: ");
  std::optional<Mat4> placement = HeadGearPlacement::Find(mesh);
  // The anchor is in the mesh's coordinates, and the head's bind pose brings it into the head's
  // space. A placement found in the table is used without this step.
  if (!placement) placement = head.bindPose * Place({HeadGearAnchor(letter, head)});
  instance.SetParent(&*head.object);
  instance.SetLocal(PoseOf(*placement * Place(original)));
}

void ArmorFitting::RestoreJoints(Ref<SceneObject> instance) {
  // Undoes the latest move first. Entries whose joint no longer exists are passed over, and are
  // erased with the rest at the end.
  for (auto entry = moved.rbegin(); entry != moved.rend(); ++entry) {
    if (entry->instance != instance || !entry->joint) continue;
    // A joint whose part is gone would stay on the body for good.
    if (!entry->parent || entry->parent->IsDying()) {
      Destroy(entry->joint);
      continue;
    }
    entry->joint->SetParent(entry->parent.Get());
    entry->joint->SetLocal(entry->pose);
  }
  std::erase_if(moved, [&](const MovedJoint& entry) { return entry.instance == instance; });
}

}  // namespace orvessa
