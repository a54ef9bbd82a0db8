/*
 * Declares the opcodes and builders of the three skill enchant requests; each builder returns
 * finished bytes or throws.
 */
#pragma once

#include "state/inventory/inventory_records.h"
#include "state/requests.h"
#include "state/skill_enchant/skill_enchant_store.h"

namespace orvessa {

struct SkillEnchantRequest {
  enum : int { Info = Extended(0x0E), Enchant = Extended(0x0F), Detail = Extended(0x43) };
};

// Errors carry a message for the player.
struct SkillEnchantRequests {
  static Bytes Info(const KnownSkill& skill);
  static Bytes Detail(const SkillEnchantTarget& target, std::int32_t type);
  // Needs details with a supported type and a chance above 0.
  static Bytes Enchant(const SkillEnchantDetails& details);
};

}  // namespace orvessa
