/*
 * Keeps the time at which each skill or reuse group is ready again, and the player's running and
 * requested casts. Observe stores deadlines that Progress and Remaining later compare with `now`,
 * so callers must take their times from one clock.
 */
#include "state/combat/combat_skill_cooldowns.h"

#include <algorithm>

#include "runtime/numbers.h"

namespace orvessa {

void CombatSkillCooldowns::Observe(const ServerSkillUse& use, int localPlayerId, double now) {
  if (!std::isfinite(now)) throw RangeError("That is no time", "now");
  if (use.casterId != localPlayerId || use.reuseMilliseconds == 0) return;
  const int key = Key(use.skillId, use.reuseGroup);
  // A full table first loses its expired entries. If that frees nothing and the key is new, the
  // entry that would expire soonest makes room.
  if (deadlines.size() >= MaximumGroups)
    std::erase_if(deadlines, [now](const auto& entry) { return entry.second.at <= now; });
  if (deadlines.size() >= MaximumGroups && !deadlines.contains(key))
    deadlines.erase(std::ranges::min_element(deadlines, {}, [](const auto& entry) { return entry.second.at; }));
  const double length = use.reuseMilliseconds / 1000.0;
  const Deadline next{now + length, length};
  // An existing entry gives way only to a later deadline: if 20 is known, a new 15 changes neither
  // the time nor the length.
  if (Deadline& known = deadlines.try_emplace(key, next).first->second; next.at > known.at) known = next;
}

std::optional<CombatSkillCooldowns::Reuse> CombatSkillCooldowns::Progress(int skillId, int reuseGroup,
                                                                          double now) const {
  const auto found = deadlines.find(Key(skillId, reuseGroup));
  if (found == deadlines.end() || found->second.at <= now) return std::nullopt;
  return Reuse{found->second.at - now, found->second.length};
}

int CombatSkillCooldowns::Remaining(int skillId, int reuseGroup, double now) const {
  if (!std::isfinite(now)) throw RangeError("That is no time", "now");
  const std::optional<Reuse> reuse = Progress(skillId, reuseGroup, now);
  return reuse ? TruncateTo<int>(std::ceil(reuse->left)) : 0;
}

bool CombatSkillCooldowns::CastBusy(int skillId, double now) const {
  const bool asked = requested && requested->skillId == skillId;
  // During an own cast both the running and the requested skill are busy. Otherwise a request
  // blocks its skill for 0.8 s at most.
  return OwnCasting(now) ? asked || running->skillId == skillId : asked && now - requested->time < CastAnswerSeconds;
}

void CombatSkillCooldowns::CastStarted(int skillId, double ends) {
  running = {skillId, ends};
  if (requested && requested->skillId == skillId) requested.reset();
}

void CombatSkillCooldowns::CastRefused(double now) {
  if (!OwnCasting(now)) requested.reset();
}

}  // namespace orvessa
