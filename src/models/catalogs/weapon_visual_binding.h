#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvessa {

struct WeaponVisualAttachment {
  std::string job;
  bool leftHand = false;
};
void Fields(auto& json, WeaponVisualAttachment& attachment) {
  json("job", attachment.job);
  json("left_hand", attachment.leftHand);
}
using WeaponVisualPart = WeaponVisualAttachment;
// Only a paired weapon has them.
using WeaponVisualAttachments = std::optional<std::vector<WeaponVisualAttachment>>;

struct ExternalWeaponBinding {
  int itemId = 0;
  std::string job, family;
  bool leftHand = false;
  WeaponVisualAttachments attachments;
};
void Fields(auto& json, ExternalWeaponBinding& binding) {
  json("item_id", binding.itemId);
  json("job", binding.job);
  json("family", binding.family);
  json("left_hand", binding.leftHand);
  json("attachments", binding.attachments);
}

// How a weapon item is drawn: with which models, in which hands.
struct WeaponVisualBinding {
  static bool Paired(std::string_view family) { return family == "Dual" || family == "Fist"; }
  static bool CarriedLeft(std::string_view family, bool left) { return left || family == "Bow"; }
  static int PartCount(const WeaponVisualAttachments& attachments);
  // RangeError for an index that the weapon has not.
  static WeaponVisualPart Part(std::string_view job, bool left, const WeaponVisualAttachments& attachments, int index);
  // All of them, each in the hand that carries it.
  static std::vector<WeaponVisualPart> Parts(const ExternalWeaponBinding& binding);
  // "weapon-" and a positive number as it is usually written.
  static bool ModelJob(std::string_view text);

  // DataError unless it is well formed for a weapons file of that schema. Without `containsModel` any job may be named.
  static void Validate(int schema, const ExternalWeaponBinding& binding,
                       const std::function<bool(const std::string&)>& containsModel = {});
};

}  // namespace orvessa
