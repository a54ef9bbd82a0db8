#pragma once

#include <optional>
#include <unordered_map>

#include "state/combat/combat_events.h"

namespace orvessa {

// Until when the own skills cannot be used again, as their uses have told; and the short time around an own cast in
// which it is not asked for twice.
class CombatSkillCooldowns {
 public:
  static constexpr std::size_t MaximumGroups = 4096;
  static constexpr double CastAnswerSeconds = 0.8, CastTailSeconds = 0.15;

  struct Reuse {
    double left, length;  // seconds
  };

  // A reuse is never shortened. Skills of one group share theirs; a negative group is none.
  void Observe(const ServerSkillUse& use, int localPlayerId, double now);
  std::optional<Reuse> Progress(int skillId, int reuseGroup, double now) const;
  // Whole seconds, rounded up.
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
    double time;  // of the running one's end, and of the request
  };

  static int Key(int skillId, int reuseGroup) { return reuseGroup >= 0 ? reuseGroup : skillId; }

  std::unordered_map<int, Deadline> deadlines;
  std::optional<Cast> running, requested;
};

}  // namespace orvessa
