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
// Present only for paired weapons.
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

// Rules for drawing a weapon item: its models, and the hands that hold them.
struct WeaponVisualBinding {
  static bool Paired(std::string_view family) { return family == "Dual" || family == "Fist"; }
  static bool CarriedLeft(std::string_view family, bool left) { return left || family == "Bow"; }
  static int PartCount(const WeaponVisualAttachments& attachments);
  // RangeError for an index that the weapon has not.
  static WeaponVisualPart Part(std::string_view job, bool left, const WeaponVisualAttachments& attachments, int index);
  // Returns all parts, each with the hand that holds it.
  static std::vector<WeaponVisualPart> Parts(const ExternalWeaponBinding& binding);
  // True for "weapon-" followed by a positive number without leading zeros.
  static bool ModelJob(std::string_view text);

  // Throws DataError unless the binding is valid for a weapons file of that schema. Without `containsModel` any job is
  // allowed.
  static void Validate(int schema, const ExternalWeaponBinding& binding,
                       const std::function<bool(const std::string&)>& containsModel = {});
};

}  // namespace orvessa
