#pragma once

#include <memory>
#include <vector>

#include "measure/base.h"
#include "runtime/collections.h"
#include "state/opcodes.h"
#include "state/packet_checks.h"

namespace orvessa {

struct SkillEnchantOpcode {
  enum : int { List = Extended(0x29), Routes = Extended(0x2A), Details = Extended(0x5F), Result = Extended(0xA8) };
};

// Servers refuse the types 2 and 3 everywhere.
struct SkillEnchantType {
  enum : std::int32_t { Normal = 0, Blessed = 1, Immortal = 4 };
  static constexpr bool IsSupported(std::int32_t type) { return type == Normal || type == Blessed || type == Immortal; }
};

// A sub-level holds the route and the step on it: 2003 is the third step of the second route.
constexpr int EnchantRouteOf(int subLevel) { return subLevel / 1000; }
constexpr int EnchantStepOf(int subLevel) { return subLevel % 1000; }

// An enchanted skill, or the next step of a route.
struct SkillEnchantTarget {
  std::int32_t skillId = 0, level = 0, subLevel = 0;

  bool operator==(const SkillEnchantTarget&) const = default;
};

struct SkillEnchantRoutes {
  std::int32_t skillId = 0, level = 0;
  std::int32_t subLevel = 0;  // at present; 0: none
  bool canEnchant = false;

  bool operator==(const SkillEnchantRoutes&) const = default;
};

struct SkillEnchantRequirement {
  std::int32_t itemId = 0;
  std::int64_t count = 0;

  bool operator==(const SkillEnchantRequirement&) const = default;
};

// The cost and the chance of one step.
struct SkillEnchantDetails {
  std::int32_t enchantType = 0, skillId = 0, level = 0, subLevel = 0;
  std::int64_t spCost = 0;
  std::int32_t chance = 0;  // percent
  std::vector<SkillEnchantRequirement> requirements;

  bool Available() const { return chance > 0; }
  bool operator==(const SkillEnchantDetails&) const = default;
};

struct SkillEnchantResult {
  bool success = false;

  bool operator==(const SkillEnchantResult&) const = default;
};

// The server's offers for the enchanting of skills. New details and results are recognised by their new object.
class SkillEnchantStore {
 public:
  static constexpr int MaximumTargets = 8190, MaximumRoutes = 6, MaximumRequirements = 2;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  void Close();
  void Reset();

  bool IsOpen() const { return isOpen; }
  // The enchanted skills, or the steps of the routes.
  const std::vector<SkillEnchantTarget>& Targets() const { return targets; }
  const std::optional<SkillEnchantRoutes>& Routes() const { return routes; }
  const Snapshot<SkillEnchantDetails>& Details() const { return details; }
  const Snapshot<SkillEnchantResult>& LastResult() const { return lastResult; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const SkillEnchantStore&) const = default;

 private:
  void ApplyList(WireReader& reader);
  void ApplyRoutes(WireReader& reader);
  void ApplyDetails(WireReader& reader);
  void ApplyResult(WireReader& reader);

  bool isOpen = false;
  std::vector<SkillEnchantTarget> targets;
  std::optional<SkillEnchantRoutes> routes;
  Snapshot<SkillEnchantDetails> details;
  Snapshot<SkillEnchantResult> lastResult;
  std::int64_t revision = 0;
};

}  // namespace orvessa
