/*
 * Turns the items in a character's two hands into weapon models hung on its skeleton, and into the
 * prefixes that pick its clips. Observe drops the previous state, lets Choose decide which weapons
 * are shown and which pose family applies, then starts Attach, which loads, stages and publishes
 * one weapon after another. What belongs to the current appearance sits in hands and is reset by
 * Abandon, which also cancels the running Attach. Initialize has to come first, because Observe
 * returns at once without a rig.
 */
#include "actors/dressing/avatar_equipment.h"

#include <algorithm>

#include "actors/dressing/built_in_bindings.h"
#include "data/tables/built_in_table.h"
#include "data/tables/pose_tables.h"
#include "engine/render/renderer.h"
#include "import/pacing/visual_publication_scheduler.h"
#include "measure/game_performance.h"
#include "models/templates/bone_names.h"
#include "runtime/log.h"
#include "runtime/text.h"
#include "state/world/world_entity.h"

namespace orvessa {
namespace {

using enum AvatarAppearancePhase;

constexpr int DeliveredSchema = 3;
constexpr std::size_t MostCachedActions = 32, MostRodVertices = 65536;

SceneObject* Named(const SceneObject& root, std::string_view name) {
  for (SceneObject* child : root.Children()) {
    const std::string_view leaf = BoneLeaf(child->name);
    if (leaf.size() == name.size() && EqualsNoCase(leaf, name)) return child;
    if (SceneObject* below = Named(*child, name)) return below;
  }
  return nullptr;
}

// Returns the vertex farthest from the hand, in the rod's space. Nothing when some vertices cannot be read.
std::optional<Vec3> RodTip(const SceneObject& rod, const SceneObject& hand) {
  const auto scope = GamePerformance::Measure("Actors.FishingRodTip");
  std::vector<Renderer*> renderers;
  rod.Collect(renderers, Include::Everything);
  std::optional<Vec3> tip;
  std::vector<Vec3> vertices;
  std::size_t seen = 0;
  float farthest = 0;
  for (const Renderer* renderer : renderers) {
    const auto* rigid = dynamic_cast<const MeshRenderer*>(renderer);
    const auto* skinned = dynamic_cast<const SkinnedRenderer*>(renderer);
    const Ref<Mesh> mesh = rigid ? rigid->mesh : skinned ? skinned->mesh : nullptr;
    if (!mesh) continue;
    // The limit applies to the sum over the rod's meshes: 40000 and then 30000 vertices make
    // 70000, above 65536, so there is no tip at all rather than one taken from part of the rod.
    if (!mesh->Data() || (seen += mesh->VertexCount()) > MostRodVertices) return std::nullopt;
    MeshData posed;
    if (skinned) skinned->Bake(posed, SkinnedRenderer::Baked::InOwnSpace);
    (skinned ? posed : *mesh->Data()).Read(Attribute::Position, vertices);
    for (const Vec3& vertex : vertices) {
      const Vec3 place = MovePoint(renderer->Owner().LocalToWorld(), vertex);
      if (!IsFinite(place)) return std::nullopt;
      const float distance = glm::distance(place, hand.Position());
      // Distances are compared in world space, while the tip is kept in the rod's space. On a tie
      // the earlier vertex stays: with 0.2, 1.5 and 1.5 the second one is kept.
      if (distance <= farthest) continue;
      farthest = distance;
      tip = MovePoint(rod.WorldToLocal() * renderer->Owner().LocalToWorld(), vertex);
    }
  }
  return tip;
}

// True for weapons that are not shown: a second bow, the other half of a pair, and a rod that is not alone in the right
// hand.
bool Redundant(const ExternalWeaponBinding& weapon, int slot, const std::vector<ExternalWeaponBinding>& chosen) {
  if (weapon.family == "FishingRod") return slot != AvatarEquipment::RightHandSlot;
  return std::ranges::any_of(chosen, [&](const ExternalWeaponBinding& other) {
    return WeaponVisualBinding::Paired(weapon.family) ? other.itemId == weapon.itemId
                                                      : weapon.family == "Bow" && other.family == "Bow";
  });
}

}  // namespace

const ExternalWeaponBinding* AvatarEquipment::LocalWeaponBinding(int item) {
  return item < 1 ? nullptr : FindRow(BuiltInWeapons(), item);
}

bool AvatarEquipment::IsBowAppearance(const WorldEntity& actor) {
  int right = 0, left = 0;
  if (actor.equipment) {
    right = actor.equipment->Effective(RightHandSlot);
    left = actor.equipment->Effective(LeftHandSlot);
  } else if (actor.npcEquipment) {
    right = actor.npcEquipment->rightHandItemId;
    left = actor.npcEquipment->leftHandItemId;
  }
  const auto isBow = [](int item) { return LocalWeaponBinding(item) && LocalWeaponBinding(item)->family == "Bow"; };
  return isBow(right) || isBow(left) || WeaponPose::Shoots(right);
}

void AvatarEquipment::Initialize(SceneObject& model, LoadPartTemplate loader, WeaponLookup appearanceLookup) {
  if (!loader) throw NullArgumentError("loader");
  rig = model;
  load = std::move(loader);
  lookup = std::move(appearanceLookup);
  // Reads the built-in table now, so that invalid data raises its DataError here rather than
  // during a later Observe.
  if (!lookup) BuiltInWeapons();
}

void AvatarEquipment::Observe(const EquipmentAppearance& equipment) {
  const auto scope = GamePerformance::Measure("Actors.EquipmentObserve");
  const bool same = current == equipment;
  if (!rig || (same && !retry.Due(clock.Now()))) return;
  if (!same) retry.Reset();
  retry.Started();
  GamePerformance::Increment("Actors.EquipmentChanges");
  // Stored before Choose runs, so if Choose throws, another call with the same equipment has to
  // pass the retry check first.
  current = equipment;
  // Has to come before Choose, which adds to the counters in hands, and before pending.Token(),
  // which must belong to the new source.
  Abandon();
  error.clear();
  phase = Lookup;
  failurePhase = Unknown;
  std::vector<ExternalWeaponBinding> weapons;
  try {
    weapons = Choose();
  } catch (const std::exception& failure) {
    failurePhase = std::exchange(phase, Failed);
    error = failure.what();
    GamePerformance::Increment("Actors.EquipmentLookupFailed");
    throw;
  }
  GamePerformance::Increment("Actors.EquipmentExpectedItems", hands.expectedItems);
  GamePerformance::Increment("Actors.EquipmentVisualOverrides", hands.visualOverrides);
  GamePerformance::Increment("Actors.EquipmentExpectedAttachments", hands.expectedAttachments);
  if (hands.expectedItems == 0) GamePerformance::Increment("Actors.EquipmentEmptyAppearances");
  Attach(std::move(weapons), pending.Token()).Detach();
}

void AvatarEquipment::Retire() {
  Abandon();
  rig = nullptr;
}

void AvatarEquipment::Abandon() {
  ++generation;
  std::exchange(pending, CancelSource()).Cancel();
  // A cancelled Attach returns without clearing this flag, so it is cleared here.
  loading = false;
  hands = {};
  attached.ReleaseAll();
}

// A supplied lookup is the only source: when it finds nothing, the built-in catalog is not tried.
// An item without a binding gives nothing, but a binding for a different item throws.
std::optional<ExternalWeaponBinding> AvatarEquipment::Look(int item) {
  std::optional<ExternalWeaponBinding> weapon;
  if (lookup) {
    weapon = lookup(item);
  } else if (const ExternalWeaponBinding* local = LocalWeaponBinding(item)) {
    weapon = *local;
  }
  if (!weapon) return weapon;
  if (weapon->itemId != item) throw DataError("Weapon appearance binding identity differs");
  WeaponVisualBinding::Validate(DeliveredSchema, *weapon);
  return weapon;
}

// Fills hands and returns the weapons to attach. The right hand goes first, so a chosen left-hand
// weapon replaces the family unless it is a shield. A sword with a shield keeps the sword's family
// and sets the shield flag.
std::vector<ExternalWeaponBinding> AvatarEquipment::Choose() {
  std::vector<ExternalWeaponBinding> chosen;
  int familyItem = 0;
  for (const int slot : {RightHandSlot, LeftHandSlot}) {
    const int item = current->Effective(slot);
    if (item < 1) continue;
    // Counted before the redundancy check, so a paired weapon with the same item in both hands
    // counts as two expected items but adds its attachments once.
    ++hands.expectedItems;
    hands.visualOverrides += current->Visual(slot) > 0;
    const std::optional<ExternalWeaponBinding> weapon = Look(item);
    if (!weapon) {
      ++hands.missingBindings;
      hands.missingRightHandBinding |= slot == RightHandSlot;
      GamePerformance::Increment("Actors.EquipmentBindingMissing");
    }
    if (!weapon || Redundant(*weapon, slot, chosen)) continue;
    chosen.push_back(*weapon);
    hands.expectedAttachments += WeaponVisualBinding::PartCount(weapon->attachments);
    if (weapon->family == "shield") {
      hands.shield = true;
    } else {
      hands.family = weapon->family;
      familyItem = item;
    }
  }
  hands.poseFamily = WeaponPose::Family(hands.family, familyItem);
  hands.idlePrefix = WeaponPose::Idle(hands.family, familyItem);
  return chosen;
}

// Anything that makes it outdated cancels the token, which is checked after every wait.
Task<> AvatarEquipment::Attach(std::vector<ExternalWeaponBinding> weapons, CancelToken token) {
  const std::int64_t started = Nanoseconds();
  loading = true;
  try {
    for (const ExternalWeaponBinding& weapon : weapons) co_await AttachOne(weapon, token);
    token.ThrowIfCancelled();
    // A binding that is missing for the left hand alone still ends as Ready; only the right hand
    // leads to MissingBinding.
    phase = hands.expectedItems == 0 ? Empty : hands.missingRightHandBinding ? MissingBinding : Ready;
    if (phase == Ready && hands.expectedAttachments > 0)
      AppearancePublicationLatency::Record(AppearancePublicationLatency::Of::Weapon, started);
  } catch (const std::exception& failure) {
    // After a cancellation, the phase, error, loading flag and retry state belong to a newer run
    // or to Retire, so nothing may be written here.
    if (token.IsCancelled()) co_return;
    attached.ReleaseStaged();
    retry.Failed(failure, clock.Now());
    // The phase at the time of the throw tells which step failed: ModelLoad while the template was
    // awaited, otherwise Bind.
    failurePhase = std::exchange(phase, Failed);
    GamePerformance::Increment(failurePhase == ModelLoad ? "Actors.EquipmentModelLoadFailed"
                                                         : "Actors.EquipmentBindFailed");
    error = failure.what();
    LogWarning("OVEquipment · ", error);
  }
  loading = false;
}

// Stages each part once it is loaded, but publishes in one call after the loop, so a weapon of
// several parts is not published half done. After the loop, bone and instance still refer to the
// last part.
Task<> AvatarEquipment::AttachOne(ExternalWeaponBinding weapon, CancelToken token) {
  Ref<SceneObject> bone, instance;
  for (const WeaponVisualPart& part : WeaponVisualBinding::Parts(weapon)) {
    token.ThrowIfCancelled();
    phase = Bind;
    // Looked up before the load, so a missing bone fails without requesting a model.
    bone = FindBone(part.leftHand, weapon.family == "shield");
    GamePerformance::Increment("Actors.EquipmentLoadRequests");
    phase = ModelLoad;
    const Ref<SceneObject> original = co_await load(part.job, token);
    token.ThrowIfCancelled();
    phase = Bind;
    const auto slot = co_await VisualPublicationScheduler::WaitAsync(token);
    token.ThrowIfCancelled();
    const auto scope = GamePerformance::Measure("Actors.EquipmentAttach");
    instance = attached.Stage(original, *bone, Concat("Equipped ", weapon.itemId), part.leftHand, rig->Layer());
  }
  const auto slot = co_await VisualPublicationScheduler::WaitAsync(token);
  token.ThrowIfCancelled();
  GamePerformance::Increment("Actors.EquipmentAttached", attached.Publish());
  // With a rod on the right and another weapon on the left, Choose has replaced hands.family, so
  // the rod is not recorded and HasFishingRod stays false.
  if (weapon.family != "FishingRod" || hands.family != "FishingRod") co_return;
  hands.rod = instance;
  hands.rodHand = bone;
  hands.rodTip = RodTip(*instance, *bone);
}

// A shield prefers its own socket and falls back to the weapon bone of the part's side.
SceneObject& AvatarEquipment::FindBone(bool left, bool shield) const {
  const auto scope = GamePerformance::Measure("Actors.EquipmentFindBone");
  const std::string_view name = left ? "Weapon_L_Bone" : "Weapon_R_Bone";
  if (SceneObject* socket = shield ? Named(*rig, "Shield_L_Bone") : nullptr) return *socket;
  if (SceneObject* bone = Named(*rig, name)) return *bone;
  GamePerformance::Increment("Actors.EquipmentBoneMissing");
  throw DataError(Concat("Source attachment bone absent: ", name));
}

// The stored tip is relative to the rod, so it is transformed anew on each call and follows the
// rod's movement.
std::optional<Vec3> AvatarEquipment::TryFishingLineOrigin() const {
  if (!HasFishingRod() || !hands.rodTip) return std::nullopt;
  const Vec3 tip = MovePoint(hands.rod->LocalToWorld(), *hands.rodTip);
  return IsFinite(tip) ? std::optional(tip) : std::nullopt;
}

// ---- Clips

const std::string& AvatarEquipment::Remember(Texts& cache, std::string_view action, std::string text) {
  // Adding to a map leaves references to its entries valid, so cached texts can be returned by
  // reference. Once 32 are cached, further texts share one string that the next such call
  // overwrites.
  if (cache.size() < MostCachedActions) return cache.emplace(action, std::move(text)).first->second;
  return uncached = std::move(text);
}

// With pose family "1HS", "run" gives "run_1HS_", "atk" gives "Atk01_1HS_", and "wait" with a
// shield gives "wait_shield_". Family "Fist" uses the word "Hand" whatever its pose family is. The
// listed shared actions are returned as they are, without an underscore.
const std::string& AvatarEquipment::AnimationPrefix(std::string_view action) {
  constexpr std::string_view SameForAllWeapons[] = {"Death",    "Cast",      "Falling", "Swim",
                                                    "SwimWait", "SwimDeath", "Strider", "wyvern"};
  if (const std::string* cached = FindRow(hands.prefixes, action)) return *cached;
  if (std::ranges::find(SameForAllWeapons, action) != std::end(SameForAllWeapons))
    return Remember(hands.prefixes, action, std::string(action));
  std::string_view word = hands.family == "Fist" ? std::string_view("Hand") : hands.poseFamily;
  if (action == "wait" && hands.shield && word == "1HS") word = "shield";
  return Remember(hands.prefixes, action, Concat(action == "atk" ? "Atk01" : action, '_', word, '_'));
}

// Keeps paired weapons apart from others that have the same prefix: "run_1HS_" becomes
// "run_1HS_|paired". Other weapons use the prefix itself as the key.
const std::string& AvatarEquipment::AnimationSelectionKey(std::string_view action) {
  if (!WeaponVisualBinding::Paired(hands.family)) return AnimationPrefix(action);
  if (const std::string* cached = FindRow(hands.selectionKeys, action)) return *cached;
  return Remember(hands.selectionKeys, action, AnimationPrefix(action) + "|paired");
}

// Counts changes from present to missing, not calls: with a paired weapon, the reports false,
// false, true, false count twice. Other weapons are never marked as missing.
void AvatarEquipment::ReportPoseSelection(bool available) {
  const bool missing = !available && WeaponVisualBinding::Paired(hands.family);
  if (!std::exchange(hands.poseMissing, missing) && missing)
    GamePerformance::Increment("Actors.PairedWeaponPoseMissing");
}

}  // namespace orvessa
