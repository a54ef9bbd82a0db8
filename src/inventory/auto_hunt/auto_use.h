#pragma once

#include <map>

#include "inventory/panel/panel_page.h"

namespace orvessa {

// Access to the fight for the automatic use of skills.
class AutoUseCombat {
 public:
  virtual ~AutoUseCombat() = default;
  virtual bool Selecting() const = 0;
  virtual bool CommandPending() const = 0;
  virtual bool Casting() const = 0;
  virtual bool Attacking() const = 0;
  virtual bool Engaged(std::int32_t id) const = 0;
  // True if the actor has a body in the scene.
  virtual bool Presented(std::int32_t id) const = 0;
  virtual void AutoSelect(std::int32_t id) = 0;
  // True while a merchant is waiting for the player, even behind another window.
  virtual bool Shopping() const = 0;
};

// While the server does not hunt, the client keeps the marked buffs active and the toggles switched on, and sweeps
// corpses.
class AutoUse final : public MainTasks {
 public:
  static constexpr double AutoUseTickSeconds = 0.25, AutoUseEntryDelaySeconds = 4, AutoUseEffectWaitSeconds = 8;
  static constexpr double AutoUseRetrySeconds = 6, AutoUseLongRetrySeconds = 120;
  static constexpr int AutoUseQuickRetries = 3, AutoUseToggleFailures = 2;
  static constexpr int AutoSweepRange = 600, AutoSweepAttempts = 2;
  static constexpr double SelfBuffSelectSeconds = 3, SelfBuffCastStartSeconds = 1.2;

  AutoUse(PanelSlot& slot, AutoUseCombat& combat) : slot(slot), combat(combat) {}
  ~AutoUse() { StopTasks(); }

  // Once a frame.
  void StepAutoUseOutsideFarm();
  void Reset() { stay = {}; }

 private:
  struct AutoUseSkill {
    std::int32_t id;
    int kind;
  };
  struct AutoUseTrack {
    std::optional<double> castAt;  // set while the effect of a cast is awaited
    double retryAt = 0;
    int failures = 0;
  };
  // A buff that needs the player as its target: selects the player, casts the buff, and restores the old target.
  struct SelfBuff {
    std::int32_t skill, restore;
    double phaseStarted;
    bool sent = false, castSeen = false;
  };
  // State of one character's stay in the world.
  struct Stay {
    std::int32_t playerId = 0;
    double since = 0;
    std::map<std::int32_t, AutoUseTrack> tracks{};
    std::map<std::int32_t, int> sweepTries{};  // number of attempts by corpse
    std::optional<SelfBuff> selfBuff{};
  };

  WorldStores& Stores() const { return slot.Client().stores; }
  const WorldEntity* LivingOther(std::int32_t id) const;
  bool Busy() const { return combat.Selecting() || combat.CommandPending() || combat.Casting(); }
  bool Fighting() const;
  bool NpcServiceOpen() const;
  bool HasOwnEffect(std::int32_t skillId, bool endless) const;
  bool AutoUseReady(std::int32_t skillId) const;
  void RefreshAutoUseSkills();
  Task<> AutoCast(std::int32_t skillId);
  void CastBuff(std::int32_t skillId);
  bool Due(const AutoUseSkill& skill);
  void StepAutoBuffs();
  // These two return true if they have used the tick.
  bool StepSelfBuff();
  bool StepAutoSweep();
  void FinishSelfBuff();
  bool SweepableCorpse(std::int32_t id) const;
  std::int32_t NearestSweepableCorpse() const;

  PanelSlot& slot;
  AutoUseCombat& combat;
  std::vector<AutoUseSkill> skills;
  std::int64_t shortcutsRevision = -1;
  double nextTick = 0;
  Stay stay;
};

}  // namespace orvessa
