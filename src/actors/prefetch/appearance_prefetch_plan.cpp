/*
 * Turns the items one player wears into a list of model ids by asking two lookups what each item
 * is bound to. Weapons go in before armor, and both pass through Add, which drops duplicates and
 * enforces the bound. An item whose lookup finds nothing is only counted. The armor pass depends
 * on slot order, because parts claimed or hidden by earlier slots decide what later ones add.
 */
#include "actors/prefetch/appearance_prefetch_plan.h"

#include <set>

#include "actors/dressing/avatar_armor.h"
#include "actors/dressing/avatar_equipment.h"
#include "actors/prefetch/appearance_prefetch_queue.h"

namespace orvessa {
namespace {

constexpr int WeaponSchema = 3;
constexpr const char* Legs = "l";

void Add(AppearancePrefetchPlan& plan, const std::string& modelId) {
  if (std::ranges::count(plan.models, modelId)) return;
  // Tested after the duplicate check, so a plan with twelve models still accepts one of them
  // again, and only a thirteenth different model throws.
  if (plan.models.size() >= AppearancePrefetchQueue::MaximumModelsPerActor)
    throw InvalidOperationError("Appearance exceeds preparation bound");
  plan.models.push_back(modelId);
}

void AddWeapons(AppearancePrefetchPlan& plan, const WeaponLookup& weapons, const EquipmentAppearance& appearance) {
  bool holdsBow = false;
  for (const int slot : {AvatarEquipment::RightHandSlot, AvatarEquipment::LeftHandSlot}) {
    const int item = appearance.Effective(slot);
    if (item < 1) continue;
    const std::optional<ExternalWeaponBinding> weapon = weapons(item);
    plan.missingBindings += !weapon;
    if (!weapon) continue;
    WeaponVisualBinding::Validate(WeaponSchema, *weapon);
    if (weapon->family == "FishingRod" && (slot != AvatarEquipment::RightHandSlot || weapon->leftHand)) continue;
    // The exchange sets the flag at the first bow. With bows in both hands only the right one adds
    // models, because that slot is visited first.
    if (weapon->family == "Bow" && std::exchange(holdsBow, true)) continue;
    for (const WeaponVisualPart& part : WeaponVisualBinding::Parts(*weapon)) Add(plan, part.job);
  }
}

}  // namespace

Task<AppearancePrefetchPlan> AppearancePrefetchPlan::Resolve(WeaponLookup weapons, ArmorLookup armor,
                                                             std::string profile, EquipmentAppearance appearance,
                                                             CancelToken token) {
  AppearancePrefetchPlan plan;
  AddWeapons(plan, weapons, appearance);
  std::set<std::string> covered, hidden;
  bool legsOwned = false;  // covered by a robe
  for (const int slot : ArmorAppearanceRules::Slots) {
    const int item = appearance.Effective(slot);
    if (item < 1 || (slot == AvatarArmor::LegSlot && legsOwned)) continue;
    const std::optional<ArmorBinding> binding = co_await armor(profile, slot, item, token);
    token.ThrowIfCancelled();
    plan.missingBindings += !binding;
    if (!binding) continue;
    hidden.insert(binding->hide.begin(), binding->hide.end());
    for (const ArmorBindingPart& part : binding->parts) {
      // Hidden parts matter for the leg slot alone. Its own hide list has already been merged, so
      // it counts here too.
      if (slot == AvatarArmor::LegSlot && hidden.contains(part.part)) continue;
      // The first slot to claim a part wins, and a later binding for that part adds no model.
      if (covered.insert(part.part).second) Add(plan, part.job);
    }
    // Once set, this skips the leg lookup altogether, so a leg item without a binding is not
    // counted as missing then.
    legsOwned |= slot == AvatarArmor::ChestSlot && (std::ranges::count(binding->hide, Legs) ||
                                                    std::ranges::count(binding->parts, Legs, &ArmorBindingPart::part));
  }
  co_return plan;
}

}  // namespace orvessa
