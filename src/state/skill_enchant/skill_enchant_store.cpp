/*
 * Turns the server's skill enchant packets into the list of targets, the routes, the details and
 * the last result. Each packet is read into local values and checked to its end before any member
 * changes, so a failed check leaves the earlier data in place. A list discards routes, details and
 * result, routes discard the details, and details discard the result, so what is shown never
 * belongs to an earlier choice.
 */
#include "state/skill_enchant/skill_enchant_store.h"

#include <algorithm>
#include <set>

namespace orvessa {
namespace {

std::int32_t ReadIdentity(WireReader& reader) { return ReadId(reader, "Invalid skill enchant identity"); }
// Refuses 0; a field that may be 0 is read with H directly, as the present sub-level in
// ApplyRoutes is.
std::int32_t ReadShortIdentity(WireReader& reader) {
  const int value = reader.H();
  Demand(value >= 1, "Invalid skill enchant identity");
  return value;
}
bool ReadFlag(WireReader& reader) { return CheckedFlag(reader.D(), "Invalid skill enchant flag"); }

}  // namespace

bool SkillEnchantStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid skill enchant frame");
  const auto read = [&](auto apply) {
    WireReader reader = BodyOf(packet);
    (this->*apply)(reader);
    // Comes after the parsing, so a packet that throws is not counted.
    ++revision;
    return true;
  };
  switch (PacketKey(packet)) {
    case SkillEnchantOpcode::List: return read(&SkillEnchantStore::ApplyList);
    case SkillEnchantOpcode::Routes: return read(&SkillEnchantStore::ApplyRoutes);
    case SkillEnchantOpcode::Details: return read(&SkillEnchantStore::ApplyDetails);
    case SkillEnchantOpcode::Result: return read(&SkillEnchantStore::ApplyResult);
    default: return false;
  }
}

void SkillEnchantStore::ApplyList(WireReader& reader) {
  Demand(reader.D() == 0, "Unsupported NPC enchant list mode");
  std::vector<SkillEnchantTarget> next;
  // A list can hold up to 8190 targets, so a set finds duplicates; the short lists below are
  // simply searched.
  std::set<std::tuple<int, int, int>> seen;
  for (int left = reader.Count(MaximumTargets); left > 0; --left) {
    // The braces guarantee that the three reads run from left to right, in the order of the
    // packet.
    next.push_back({ReadIdentity(reader), ReadShortIdentity(reader), ReadShortIdentity(reader)});
    Demand(seen.emplace(next.back().skillId, next.back().level, next.back().subLevel).second,
           "Duplicate skill enchant target");
  }
  reader.End();
  targets = std::move(next);
  routes.reset();
  details.reset();
  lastResult.reset();
  isOpen = true;
}

void SkillEnchantStore::ApplyRoutes(WireReader& reader) {
  SkillEnchantRoutes next{ReadIdentity(reader), ReadShortIdentity(reader), reader.H(), ReadFlag(reader)};
  Demand(!ReadFlag(reader), "Skill route switching unavailable");
  std::vector<SkillEnchantTarget> steps;
  for (int left = reader.Count(MaximumRoutes); left > 0; --left) {
    const SkillEnchantTarget step{next.skillId, ReadShortIdentity(reader), ReadShortIdentity(reader)};
    // Each step must keep the skill's present level, since only the sub-level differs between
    // steps, and no step may appear twice.
    Demand(step.level == next.level && std::ranges::count(steps, step) == 0, "Invalid skill enchant route");
    steps.push_back(step);
  }
  reader.End();
  // The flag and the list must agree: a skill that can be enchanted needs at least one step, and
  // one that cannot must have none.
  Demand(next.canEnchant != steps.empty(), "Enchant routes disagree with availability");
  routes = next;
  targets = std::move(steps);
  details.reset();
  isOpen = true;
}

void SkillEnchantStore::ApplyDetails(WireReader& reader) {
  constexpr int WholeChance = 100;
  SkillEnchantDetails next{.enchantType = reader.D()};
  Demand(SkillEnchantType::IsSupported(next.enchantType), "Unsupported skill enchant operation");
  next.skillId = ReadIdentity(reader);
  next.level = ReadShortIdentity(reader);
  next.subLevel = ReadShortIdentity(reader);
  next.spCost = reader.Q();
  next.chance = reader.D();
  Demand(next.spCost >= 0 && Between(next.chance, 0, WholeChance), "Invalid skill enchant cost/chance");
  for (int left = reader.Count(MaximumRequirements); left > 0; --left) {
    const SkillEnchantRequirement need{ReadIdentity(reader), reader.D()};
    Demand(need.count >= 0, "Invalid skill enchant requirement");
    Demand(std::ranges::count(next.requirements, need.itemId, &SkillEnchantRequirement::itemId) == 0,
           "Duplicate skill enchant requirement");
    next.requirements.push_back(need);
  }
  reader.End();
  details = std::make_shared<const SkillEnchantDetails>(std::move(next));
  lastResult.reset();
  isOpen = true;
}

// Leaves targets, routes, details and the open state as they are.
void SkillEnchantStore::ApplyResult(WireReader& reader) {
  const SkillEnchantResult result{ReadFlag(reader)};
  reader.End();
  lastResult = std::make_shared<const SkillEnchantResult>(result);
}

void SkillEnchantStore::Close() {
  // Only a change from open to closed counts, so a second Close leaves the revision alone.
  if (std::exchange(isOpen, false)) ++revision;
}

void SkillEnchantStore::Reset() {
  // Saved first because the assignment below sets the revision to 0; 8 thus becomes 9.
  const std::int64_t next = revision + 1;
  *this = {};
  revision = next;
}

}  // namespace orvessa
