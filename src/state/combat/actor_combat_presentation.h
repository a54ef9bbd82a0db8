#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <span>

#include "state/combat/combat_events.h"
#include "state/id_list.h"

namespace orvessa {

enum class AttackPresentationKind : std::int32_t { Simple, Dual, Bow };
enum class ActorProgressKind : std::int32_t { Cast, Bow };

struct ActorProgress {
  ActorProgress(ActorProgressKind kind, double fraction);

  ActorProgressKind kind;
  float fraction;  // 0 to 1
};

// Timers that tell at any moment whether an actor swings, casts, shows a bar or dies. They run out by time alone; a
// duration of 0 means that a timer is not set. Read the fields, and change them through the functions only.
struct ActorCombatPresentation {
  static constexpr std::int32_t AnySkill = 0;
  static constexpr std::uint16_t StealthEffect = 21;
  static constexpr int MaximumAbnormalEffects = 2048;
  static constexpr double MaximumShotDelay = 1.5;

  double attackStarted = 0, attackDuration = 0;
  double attackAnimationSeconds = 0;  // duration of the clip; 0 until it is fitted
  std::int32_t attackTargetId = 0;
  AttackPresentationKind attackKind = AttackPresentationKind::Simple;
  bool attackStance = false;

  double castStarted = 0, castDuration = 0, castPoseUntil = 0;
  std::int32_t castSkillId = 0, castSkillLevel = 0, castTargetId = 0;
  bool castLaunched = false;

  bool breathActive = false;
  double breathStarted = 0, breathDuration = 0, breathTotal = 0;
  std::int32_t gaugeColor = CombatGauge::None;
  double gaugeStarted = 0, gaugeDuration = 0;

  double deathStarted = 0;
  bool deathTimeKnown = false, hideDeathAnimation = false, sweepable = false;
  double impactHoldUntil = -std::numeric_limits<double>::infinity();  // a victim stands until its last blow has landed

  Snapshot<IdList> abnormalEffects = EmptyIdList();
  bool stealth = false;

  std::int64_t animationRevision = 0;  // the swing or the cast needs a new animation
  std::int64_t lifetimeRevision = 0;   // death, revival, teleport: cues made before are stale
  std::int64_t abnormalRevision = 0;

  // Events from the server. A swing ends a running cast, and a cast a running swing.
  void Attack(double started, double duration, std::int32_t target, AttackPresentationKind kind);
  void Cast(const ServerSkillUse& use, double started);
  void Launched(std::int32_t skillId);
  void CancelCast(std::int32_t skillId);
  void StopAttack();
  void TargetLeft(std::int32_t target);
  void Gauge(const CombatGauge& gauge, double received);
  void SetAttackStance(bool active) { attackStance = active; }
  void SetAbnormalEffects(std::span<const std::uint16_t> effects);
  void ClearTransient();
  void Died(double started, bool hideAnimation, bool canBeSwept);
  void Revived();
  void Reset();

  // Adjustments made by animations and effects. Calls for another skill and times that are not finite are ignored.
  double FitAttackAnimation(double clipSeconds, double multiplier);
  void HoldCastPose(std::int32_t skillId, double until);
  void SetCastShotDelay(std::int32_t skillId, double seconds);
  void HoldForImpact(double until);

  bool IsAttacking(double now) const;
  bool IsAttackAnimating(double now) const;
  bool IsCasting(double now) const;
  bool IsCastCharging(double now) const { return IsCasting(now) && !castLaunched; }
  bool IsCastPosing(double now) const;
  double LaunchedShotDelay() const { return castDuration > 0 && castLaunched ? castShotDelay : 0; }
  double ShotDelay(std::int32_t skillId, double launched) const;
  // The end of the cast that this launch belongs to; NaN when there is none, or only a very short one.
  double ImpactTime(std::int32_t skillId, double launched) const;
  bool ImpactPending(double now) const { return now < impactHoldUntil; }
  bool DeathShown(double now) const { return !deathTimeKnown || now >= deathStarted; }
  std::optional<ActorProgress> TryProgress(double now, bool sourceBowWeapon) const;
  // The share of the breath that is left, while its bar is shown.
  std::optional<float> TryBreath(double now) const;

  bool operator==(const ActorCombatPresentation&) const = default;

 private:
  bool CastIs(std::int32_t skillId) const { return castDuration > 0 && skillId == castSkillId; }
  bool LaunchBelongsToCast(std::int32_t skillId, double launched) const;
  void ClearCast();
  void ClearSwing();
  void ClearGauge(std::int32_t color);

  double castShotDelay = 0;  // seconds from the launch until the projectile leaves
};

}  // namespace orvessa
