#pragma once

#include <optional>
#include <unordered_map>

#include "state/combat/combat_events.h"

namespace orvessa {

// Reuse times of the own skills, as reported by their uses, and the short time around an own cast during which the
// client does not request it again.
class CombatSkillCooldowns {
 public:
  static constexpr std::size_t MaximumGroups = 4096;
  static constexpr double CastAnswerSeconds = 0.8, CastTailSeconds = 0.15;

  struct Reuse {
    double left, length;  // seconds
  };

  // Never shortens a reuse time. Skills of one group share it; a negative group means none.
  void Observe(const ServerSkillUse& use, int localPlayerId, double now);
  std::optional<Reuse> Progress(int skillId, int reuseGroup, double now) const;
  // Returns the remaining reuse time in whole seconds, rounded up.
  int Remaining(int skillId, int reuseGroup, double now) const;

  bool OwnCasting(double now) const { return running && now < running->time + CastTailSeconds; }
  bool CastBusy(int skillId, double now) const;
  void CastRequested(int skillId, double now) { requested = {skillId, now}; }
  void CastStarted(int skillId, double ends);
  void CastRefused(double now);
  void CastEnded() { running = requested = std::nullopt; }
  void Reset() { *this = {}; }

 private:
  struct Deadline {
    double at, length;
  };
  struct Cast {
    int skillId;
    double time;  // end of the running cast, or the moment of the request
  };

  static int Key(int skillId, int reuseGroup) { return reuseGroup >= 0 ? reuseGroup : skillId; }

  std::unordered_map<int, Deadline> deadlines;
  std::optional<Cast> running, requested;
};

}  // namespace orvessa
