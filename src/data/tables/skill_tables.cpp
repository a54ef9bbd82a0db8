/*
 * Answers which skills and actions may be used automatically, which skills are debuffs and which
 * are aimed at the ground. Each question has its own resource, read by a Read function through
 * SharedTable. Plain id lists are sorted for binary search, and lists that carry values become
 * maps.
 */
#include "data/tables/skill_tables.h"

#include <algorithm>
#include <unordered_map>

#include "data/tables/built_in_table.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

// Serves all the files here, each of which uses some of the lists. An absent list stays empty as
// an optional, so the readers can tell it from an empty list.
struct SkillRows {
  std::optional<std::vector<int>> skills, actions, kinds;
};
void Fields(auto& json, SkillRows& rows) {
  json("skills", rows.skills);
  json("actions", rows.actions);
  json("kinds", rows.kinds);
}

// The binary searches below need ascending ids, and the files need not be sorted.
std::vector<int> Sorted(std::vector<int> ids) {
  std::ranges::sort(ids);
  return ids;
}

struct AutoUse {
  std::vector<int> skills, actions;
};
// Without skills, or without an action list, both results are empty. An action list that is
// present but empty is accepted.
AutoUse ReadAutoUse() {
  const auto rows = ReadTableOrEmpty<SkillRows>("Mobile/AutoUse/catalog");
  if (!rows.skills || rows.skills->empty() || !rows.actions) return {};
  return {Sorted(*rows.skills), Sorted(*rows.actions)};
}

// The lists run in parallel: the kind at position 3 belongs to the skill at position 3. Different
// lengths give an empty map, since the pairing would be unclear.
std::unordered_map<int, int> ReadOutsideUse() {
  const auto rows = ReadTableOrEmpty<SkillRows>("Mobile/AutoUse/outside-use");
  std::unordered_map<int, int> kinds;
  if (!rows.skills || !rows.kinds || rows.skills->size() != rows.kinds->size()) return kinds;
  for (std::size_t at = 0; at < rows.skills->size(); ++at) kinds[(*rows.skills)[at]] = (*rows.kinds)[at];
  return kinds;
}

std::vector<int> ReadDebuffs() {
  return Sorted(ReadTableOrEmpty<SkillRows>("Mobile/Effects/debuff-skills").skills.value_or(std::vector<int>()));
}

// The list is flat, with three numbers per skill: the id and the two values of its Reach. Six
// numbers make two skills, and seven are rejected. An Error ends in a warning and an empty map.
std::unordered_map<int, GroundSkillCatalog::Reach> ReadGroundSkills() {
  constexpr std::size_t RowSize = 3;
  std::unordered_map<int, GroundSkillCatalog::Reach> skills;
  try {
    const auto rows = ReadTable<SkillRows>("Mobile/Items/ground-skills");
    if (!rows)
      LogWarning("Ground skill list is missing");
    else if (!rows->skills || rows->skills->size() % RowSize != 0)
      LogWarning("Ground skill list is malformed");
    else
      for (const auto row : RowsOf<RowSize>(*rows->skills)) skills[row[0]] = {row[1], row[2]};
  } catch (const Error& error) {
    LogWarning("Ground skill list: ", error.Message());
  }
  return skills;
}

}  // namespace

// Enough as a test, because ReadAutoUse returns no skills when its file is incomplete.
bool AutoUseCatalog::Loaded() { return SkillCount() > 0; }
int AutoUseCatalog::SkillCount() { return static_cast<int>(SharedTable<ReadAutoUse>().skills.size()); }
int AutoUseCatalog::ActionCount() { return static_cast<int>(SharedTable<ReadAutoUse>().actions.size()); }

bool AutoUseCatalog::SkillAllowed(int skillId) {
  return std::ranges::binary_search(SharedTable<ReadAutoUse>().skills, skillId);
}

bool AutoUseCatalog::ActionAllowed(int actionId) {
  return std::ranges::binary_search(SharedTable<ReadAutoUse>().actions, actionId);
}

// A skill without an entry gets None.
int AutoUseOutsideFarmCatalog::Kind(int skillId) {
  const int* kind = FindRow(SharedTable<ReadOutsideUse>(), skillId);
  return kind ? *kind : None;
}

bool DebuffSkillCatalog::IsDebuff(int skillId) {
  return std::ranges::binary_search(SharedTable<ReadDebuffs>(), skillId);
}

const GroundSkillCatalog::Reach* GroundSkillCatalog::Find(int skillId) {
  return FindRow(SharedTable<ReadGroundSkills>(), skillId);
}

}  // namespace orvessa
