/*
 * Plans which models go to which bones of an NPC for the items in its two hands. PlanFor looks up
 * and checks each item's weapon, and PartsOf finds an anchor for each of its parts: a shield
 * socket, the joint that the NPC's mount describes or, without a mount, a bone with a fixed name.
 * Unusable data throws DataError, which PlanFor turns into a problem text, so that the other hand
 * is still planned.
 */
#include "actors/dressing/npc_hands.h"

#include <algorithm>
#include <set>

#include "measure/game_performance.h"
#include "models/templates/bone_names.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int DeliveredSchema = 3;
constexpr std::size_t MostSkins = 16;
constexpr float LargestScale = 100;

std::string_view SlotName(bool left) { return left ? "LHAND" : "RHAND"; }

// Compares without regard to case, and treats '_' as ' '.
bool IsNamed(const SceneObject& node, std::string_view expected) {
  const std::string_view leaf = BoneLeaf(node.name);
  // `expected` must be in lower case with spaces: a leaf "Sword_Bone" becomes "sword bone" and
  // matches. Neither change alters the length, so the sizes can be compared first.
  return leaf.size() == expected.size() && ToLower(Replace(leaf, "_", " ")) == expected;
}

bool IsValid(const WorldNPCHandMount& mount) {
  try {
    WorldNPCCatalog::ValidateMount(mount);
    return true;
  } catch (const DataError&) {
    return false;
  }
}

// The joint that the mount describes, if this skin has it.
SceneObject* ExactJoint(const SkinnedRenderer& skin, const WorldNPCHandMount& mount) {
  if (skin.mesh->BindPoses().size() != skin.bones.size()) throw DataError("NPC skin bind-pose/joint count differs");
  // The mount's indices mean something only in a skeleton of the size it was made for, so a skin
  // of another size is passed over, not treated as an error.
  if (std::ssize(skin.bones) != mount.boneCount) return nullptr;
  const Ref<SceneObject> joint = skin.bones[mount.boneIndex], parent = skin.bones[mount.parentIndex];
  if (!joint || !parent || joint->name != mount.boneName || parent->name != mount.parentName) return nullptr;
  const std::set<Ref<SceneObject>> bones(skin.bones.begin(), skin.bones.end());
  if (bones.size() != skin.bones.size()) throw DataError("Repeated NPC skin joint identity");
  // Nodes that are not bones of the skin are skipped. If a helper node lies between hand and
  // forearm, the forearm still counts as the hand's parent.
  SceneObject* above = joint->Parent();
  while (above && !bones.contains(above)) above = above->Parent();
  return above == parent.Get() ? joint.Get() : nullptr;
}

}  // namespace

NpcHands::NpcHands(SceneObject& rig, WeaponLookup lookup, const WorldNPCBinding* binding)
    : rig(rig), lookup(std::move(lookup)) {
  if (!binding) return;
  rightMount = binding->rightHandMount;
  leftMount = binding->leftHandMount;
  if (!binding->jobId.empty()) where = " (" + binding->jobId + ")";
}

NpcHands::Plan NpcHands::PlanFor(int rightItem, int leftItem) const {
  const auto scope = GamePerformance::Measure("Actors.NpcEquipmentPlan");
  Plan plan;
  for (const bool left : {false, true}) {
    const int item = left ? leftItem : rightItem;
    if (item == 0) continue;
    try {
      const std::optional<ExternalWeaponBinding> weapon = lookup(item);
      if (!weapon) throw DataError(Concat("NPC hand item has no model binding: ", item));
      if (weapon->itemId != item) throw DataError(Concat("NPC weapon binding identity differs: ", item));
      WeaponVisualBinding::Validate(DeliveredSchema, *weapon);
      // A paired weapon in the right hand already brings the parts for both sides, so the same
      // item in the left hand would show them twice.
      if (left && item == rightItem && WeaponVisualBinding::Paired(weapon->family)) continue;
      // PartsOf finishes before anything is added, so a weapon that fails on its second part
      // leaves no first part in the plan.
      std::ranges::move(PartsOf(*weapon, left), std::back_inserter(plan.parts));
    } catch (const DataError& problem) {
      if (std::ranges::find(plan.problems, problem.Message()) == plan.problems.end())
        plan.problems.push_back(problem.Message());
    }
  }
  return plan;
}

std::vector<NpcHands::Planned> NpcHands::PartsOf(const ExternalWeaponBinding& weapon, bool leftSlot) const {
  std::vector<Planned> parts;
  for (const WeaponVisualPart& part : WeaponVisualBinding::Parts(weapon)) {
    // The left slot moves a weapon to the left hand only if it is not paired; the parts of a
    // paired one name their own side, whichever slot holds it.
    const bool left = part.leftHand || (leftSlot && !WeaponVisualBinding::Paired(weapon.family));
    const std::optional<WorldNPCHandMount>& mount = left ? leftMount : rightMount;
    SceneObject* anchor = weapon.family == "shield" ? ShieldSocket() : nullptr;
    // The default hand is only for NPCs without a mount for this side. A mount that fits no skin
    // throws instead of falling back to it.
    if (!anchor) anchor = mount ? &MountedHand(*mount, left) : &DefaultHand(left);
    // A scale of 0 or less, above 100 or NaN counts as 1. A valid one also applies to a part on
    // the shield socket.
    const bool scaled = mount && mount->weaponScale > 0 && mount->weaponScale <= LargestScale;
    parts.push_back({weapon.itemId, part.job, anchor, scaled ? mount->weaponScale : 1, left});
  }
  return parts;
}

std::vector<SkinnedRenderer*> NpcHands::Skins() const {
  std::vector<SkinnedRenderer*> skins;
  rig->Collect(skins, Include::Everything);
  // Counts the skins before those without a mesh are removed, so these use up the limit too.
  if (skins.size() > MostSkins) throw DataError("NPC skin inspection16 cap");
  std::erase_if(skins, [](const SkinnedRenderer* skin) { return !skin->mesh; });
  return skins;
}

SceneObject* NpcHands::ShieldSocket() const {
  std::vector<SceneObject*> nodes;
  rig->Collect(nodes, Include::Everything);
  std::erase_if(nodes, [](const SceneObject* node) {
    return !IsNamed(*node, "shield bone") && !IsNamed(*node, "shield l bone");
  });
  if (nodes.size() > 1) GamePerformance::Increment("Actors.NpcShieldSocketAmbiguous");
  // Two sockets are treated like none, and the shield then goes to the hand.
  return nodes.size() == 1 ? nodes.front() : nullptr;
}

SceneObject& NpcHands::DefaultHand(bool left) const {
  GamePerformance::Increment("Actors.NpcEquipmentClassDefaultMount");
  // Skins often share a skeleton. The set counts a bone that several of them use once, so only
  // different bones of the same name are ambiguous.
  std::set<Ref<SceneObject>> hands;
  for (const SkinnedRenderer* skin : Skins())
    for (const Ref<SceneObject>& bone : skin->bones)
      if (bone && IsNamed(*bone, left ? "bow bone" : "sword bone")) hands.insert(bone);
  if (hands.size() > 1) throw DataError(Concat("Ambiguous class-default NPC hand bone: ", SlotName(left), where));
  if (hands.empty())
    throw DataError(Concat("Source NPC attachment metadata absent: ", SlotName(left), " (no ",
                           left ? "Bow Bone" : "Sword Bone", ")", where));
  return **hands.begin();
}

SceneObject& NpcHands::MountedHand(const WorldNPCHandMount& mount, bool left) const {
  // Checked before the skins are searched, because ExactJoint uses the mount's indices as they
  // are.
  if (!IsValid(mount)) throw DataError(Concat("Invalid NPC source hand frame: ", SlotName(left), where));
  std::set<SceneObject*> hands;
  for (const SkinnedRenderer* skin : Skins())
    if (SceneObject* joint = ExactJoint(*skin, mount)) hands.insert(joint);
  if (hands.size() > 1) throw DataError(Concat("Ambiguous source NPC hand rig: ", SlotName(left), where));
  if (hands.empty())
    throw DataError(
        Concat("Exact native NPC hand joint/parent absent: ", SlotName(left), " / ", mount.boneName, where));
  return **hands.begin();
}

}  // namespace orvessa
