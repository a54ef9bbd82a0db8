/*
 * Works out which models a weapon item is drawn with and in which hands, and checks bindings
 * against the rules of their schema. A weapon either lists its attachments or counts as one part
 * made from its own job. Validate relies on ModelJob for names, on HasBothHands for pairs and on
 * Parts for the jobs to look up.
 */
#include "models/catalogs/weapon_visual_binding.h"

#include <algorithm>

#include "measure/base.h"
#include "runtime/demand.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

constexpr std::string_view JobPrefix = "weapon-";
constexpr std::string_view Families[] = {"1HS", "2HS", "Bow", "Pole", "shield", "FishingRod", "Dual", "Fist"};

bool HasBothHands(const ExternalWeaponBinding& binding) {
  if (binding.leftHand || !binding.attachments || binding.attachments->size() != 2) return false;
  // The order matters: right hand first, then left. For "weapon-12" the left job may be
  // "weapon-12" or "weapon-12-left".
  const WeaponVisualAttachment &right = binding.attachments->front(), &left = binding.attachments->back();
  return right.job == binding.job && !right.leftHand && left.leftHand &&
         (left.job == binding.job || left.job == binding.job + "-left");
}

}  // namespace

int WeaponVisualBinding::PartCount(const WeaponVisualAttachments& attachments) {
  return attachments ? static_cast<int>(attachments->size()) : 1;
}

WeaponVisualPart WeaponVisualBinding::Part(std::string_view job, bool left, const WeaponVisualAttachments& attachments,
                                           int index) {
  if (index < 0 || index >= PartCount(attachments)) throw RangeError("index");
  // Uses `left` as given; the rule that a bow is carried left is applied in Parts, not here.
  return attachments ? (*attachments)[index] : WeaponVisualPart{std::string(job), left};
}

std::vector<WeaponVisualPart> WeaponVisualBinding::Parts(const ExternalWeaponBinding& binding) {
  if (binding.attachments) return *binding.attachments;
  return {{binding.job, CarriedLeft(binding.family, binding.leftHand)}};
}

bool WeaponVisualBinding::ModelJob(std::string_view text) {
  if (!text.starts_with(JobPrefix)) return false;
  const int number = ParseDigits<int>(text.substr(JobPrefix.size())).value_or(0);
  // Writing the number out again exposes other spellings: "weapon-007" gives 7, and "weapon-7"
  // differs from the text.
  return number > 0 && text == Concat(JobPrefix, number);
}

void WeaponVisualBinding::Validate(int schema, const ExternalWeaponBinding& binding,
                                   const std::function<bool(const std::string&)>& containsModel) {
  // Before schema 3 the job must carry the item's own number, so item 12 needs "weapon-12"; schema
  // 3 accepts any ModelJob.
  Demand(schema >= 1 && schema <= 3 && binding.itemId >= 1 &&
             (schema == 3 ? ModelJob(binding.job) : binding.job == Concat(JobPrefix, binding.itemId)) &&
             std::ranges::count(Families, binding.family) && !(binding.family == "FishingRod" && binding.leftHand),
         "Invalid weapon visual binding");
  if (Paired(binding.family)) {
    // Schema 1 therefore cannot contain a paired weapon.
    Demand(schema >= 2 && HasBothHands(binding), "Paired weapon requires exact right and left source attachments");
  } else {
    Demand(!binding.attachments, "Single weapon cannot declare paired attachments");
  }
  if (!containsModel) return;
  for (const WeaponVisualPart& part : Parts(binding))
    Demand(containsModel(part.job), "Weapon attachment absent from model set");
}

}  // namespace orvessa
