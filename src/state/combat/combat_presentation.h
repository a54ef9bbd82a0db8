#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

#include "state/combat/actor_combat_presentation.h"
#include "state/combat/combat_cue.h"
#include "state/id_index.h"

namespace orvessa {

class CombatStore;
class WorldState;

// The abnormal states that are shown on an actor.
struct AbnormalVisualEffects {
  std::int32_t objectId = 0;
  IdList effects;

  static AbnormalVisualEffects Read(ByteSpan packet);
  void Apply(WorldState& world) const;
};

// Gives the server's combat events their timing: keeps the timers of the actors, and queues a cue for every impact,
// release and charge. Everything is stamped with the arrival of its packet, so a backlog keeps its real spacing. Main
// thread only.
class CombatPresentation {
 public:
  static constexpr int MaximumQueuedCues = 64;
  static constexpr int MaximumEventTargets = 16;  // of one attack or launch

  // To be called with every packet after the stores have applied it. Returns true for a combat event that had not been
  // presented yet. `combat` may be null.
  bool Observe(WorldState& world, const CombatStore* combat, ByteSpan packet, double now, double ageSeconds);

  // Takes the oldest cue. When the queue is full, a new cue replaces the oldest.
  std::optional<CombatCue> TryCue();
  int PendingCues() const { return cueCount; }
  std::int64_t DroppedCues() const { return droppedCues; }
  // Empties the queue; the timers of the actors stay.
  void DiscardCues();
  // `world` may be null.
  void Reset(WorldState* world);

  // Time from one attack of the actor to the next.
  static double AttackSeconds(const WorldEntity& actor);
  // Duration of a swing, and the moment within it when its hit number `hit` lands.
  static double AttackCycleSeconds(double interval, AttackPresentationKind kind);
  static double AttackHitSeconds(double interval, AttackPresentationKind kind, int hit);

  std::function<bool(const WorldEntity&)> bowAttacker;  // when it is empty, nobody has a bow

 private:
  struct Moment;
  // A skill without a cast time is shown on its caster when it is used; its launch must not show it there again.
  struct InstantRelease {
    std::weak_ptr<WorldEntity> actor;
    std::int32_t skill = 0;
    double received = 0;
    std::int64_t lifetime = 0;
  };
  struct SeenRevisions {
    std::shared_ptr<const void> combat;  // the store that they belong to
    std::int64_t attack = 0, use = 0, launch = 0, cancel = 0;
  };
  static constexpr int InstantSlots = 64;

  bool ObserveActors(const Moment& at, ByteSpan packet);
  void ObserveLifecycle(const Moment& at, int opcode);
  bool ObserveCombat(const Moment& at, const CombatStore& combat, int opcode);
  void PresentAttack(const Moment& at, const ServerAttack& attack);
  void PresentUse(const Moment& at, const ServerSkillUse& use);
  void PresentLaunch(const Moment& at, const ServerSkillLaunch& launch);
  AttackPresentationKind AttackKind(const ServerAttack& attack, const WorldEntity& actor) const;
  void Enqueue(const Moment& at, CombatCue cue);

  void IndexWorld(const WorldState& world);
  void Targets(std::int32_t actor, std::int32_t target);
  void RememberInstant(const std::shared_ptr<WorldEntity>& actor, std::int32_t skill, double received);
  void ForgetInstant(const WorldEntity& actor, std::int32_t skill);
  bool WasInstant(WorldEntity& actor, std::int32_t skill, double received);

  std::array<CombatCue, MaximumQueuedCues> cues;
  int firstCue = 0, cueCount = 0;
  std::int64_t droppedCues = 0;
  SeenRevisions seen;
  std::array<InstantRelease, InstantSlots> instantReleases;
  int nextInstantRelease = 0;
  IdIndex targetedBy;
  std::shared_ptr<const void> indexedWorld;
};

}  // namespace orvessa
