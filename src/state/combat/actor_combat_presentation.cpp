/*
 * Turns combat events into start times and durations in seconds, from which the queries work out
 * the state for any given time. Nothing has to be ticked: an expired timer keeps its values until
 * an event overwrites or clears it. Attack and Cast must come before the adjustments for them,
 * because each discards what was fitted to the previous action. The revisions tell a renderer when
 * to restart an animation, drop old cues or refresh effects.
 */
#include "state/combat/actor_combat_presentation.h"

#include <algorithm>

#include "state/packet_checks.h"

namespace orvessa {

namespace {

constexpr double LaunchGraceSeconds = 1.0;  // how long after its cast a launch may still arrive
// A cast of this length or shorter has no impact time.
constexpr double ShortestTimedCast = 0.41;

// The start belongs to the interval and the end does not: a timer started at 10 for 2 seconds runs
// from 10 until just before 12.
bool Runs(double started, double duration, double now) {
  return duration > 0 && now >= started && now < started + duration;
}

float Share(double fraction) { return static_cast<float>(std::clamp(fraction, 0.0, 1.0)); }

double Seconds(std::int32_t milliseconds) { return milliseconds / 1000.0; }

}  // namespace

ActorProgress::ActorProgress(ActorProgressKind kind, double fraction) : kind(kind), fraction(Share(fraction)) {}

// The start time and the shot delay may stay, because they are read only while castDuration is
// above 0, and Cast sets both anew.
void ActorCombatPresentation::ClearCast() {
  castDuration = castPoseUntil = 0;
  castLaunched = false;
  castSkillId = castSkillLevel = castTargetId = 0;
}

void ActorCombatPresentation::ClearSwing() {
  attackDuration = attackAnimationSeconds = 0;
  attackTargetId = 0;
}

void ActorCombatPresentation::ClearGauge(std::int32_t color) {
  // A bar of the other colour belongs to another action and goes on.
  if (color != gaugeColor) return;
  gaugeDuration = 0;
  gaugeColor = CombatGauge::None;
}

void ActorCombatPresentation::Attack(double started, double duration, std::int32_t target,
                                     AttackPresentationKind kind) {
  ClearCast();
  // Only the cast bar goes. A bow bar may belong to this very swing, so it stays, whereas Cast
  // clears both.
  ClearGauge(CombatGauge::Cast);
  attackStarted = started;
  attackDuration = duration;
  // Marks the swing as not yet fitted; until FitAttackAnimation is called, the animation counts as
  // lasting the whole swing.
  attackAnimationSeconds = 0;
  attackTargetId = target;
  attackKind = kind;
  ++animationRevision;
}

void ActorCombatPresentation::Cast(const ServerSkillUse& use, double started) {
  ClearCast();
  ClearSwing();
  ClearGauge(CombatGauge::Cast);
  ClearGauge(CombatGauge::Bow);
  castStarted = started;
  castDuration = Seconds(use.hitMilliseconds);
  castSkillId = use.skillId;
  castSkillLevel = use.level;
  castTargetId = use.targetId;
  castShotDelay = 0;
  ++animationRevision;
}

void ActorCombatPresentation::Launched(std::int32_t skillId) {
  if (CastIs(skillId)) castLaunched = true;
}

void ActorCombatPresentation::CancelCast(std::int32_t skillId) {
  // AnySkill cancels whatever is being cast. Any other id must match, so a late cancellation of an
  // earlier skill does not stop the present one.
  if (skillId != AnySkill && skillId != castSkillId) return;
  // Must be tested before ClearCast sets the duration to 0.
  if (castDuration > 0) ++animationRevision;
  ClearCast();
  ClearGauge(CombatGauge::Cast);
}

void ActorCombatPresentation::StopAttack() {
  if (attackDuration > 0) ++animationRevision;
  attackDuration = 0;
  attackTargetId = 0;
  ClearGauge(CombatGauge::Bow);
}

void ActorCombatPresentation::TargetLeft(std::int32_t target) {
  if (target == castTargetId) CancelCast(AnySkill);
  if (target == attackTargetId) StopAttack();
}

void ActorCombatPresentation::Gauge(const CombatGauge& gauge, double received) {
  const bool runs = gauge.remainingMilliseconds > 0;
  // Breath has fields of its own, so it can run beside a cast or bow bar. Those two share one
  // slot, where the newer replaces the older.
  if (gauge.color == CombatGauge::Breath) {
    breathActive = runs;
    breathStarted = received;
    breathDuration = Seconds(gauge.remainingMilliseconds);
    breathTotal = Seconds(gauge.totalMilliseconds);
    return;
  }
  gaugeColor = gauge.color;
  // Starts in the past, so that the bar continues from the server's current progress.
  gaugeStarted = received - Seconds(gauge.totalMilliseconds - gauge.remainingMilliseconds);
  // With 3000 in total and 1000 remaining, received at 20, the bar starts at 18 and lasts 3
  // seconds: it opens at two thirds and ends at 21.
  gaugeDuration = runs ? Seconds(gauge.totalMilliseconds) : 0;
}

void ActorCombatPresentation::SetAbnormalEffects(std::span<const std::uint16_t> effects) {
  Demand(effects.size() <= MaximumAbnormalEffects, "Invalid abnormal visual snapshot");
  // An unchanged list ends here, so the revision does not rise and stealth, which is derived from
  // the list, still holds.
  if (!ReplaceIfDifferent(abnormalEffects, effects)) return;
  ++abnormalRevision;
  stealth = std::find(effects.begin(), effects.end(), StealthEffect) != effects.end();
}

void ActorCombatPresentation::ClearTransient() {
  ClearCast();
  ClearSwing();
  // Passing the current colour always matches, so the bar goes whatever its kind.
  ClearGauge(gaugeColor);
  attackStance = breathActive = false;
  ++animationRevision;
  ++lifetimeRevision;
}

void ActorCombatPresentation::Died(double started, bool hideAnimation, bool canBeSwept) {
  ClearTransient();
  // Death waits for the last blow: started at 10 with a hold until 10.6, it begins at 10.6.
  // ClearTransient leaves the hold alone, which this depends on. Without a hold the value is minus
  // infinity and the start wins.
  deathStarted = std::max(started, impactHoldUntil);
  deathTimeKnown = true;
  hideDeathAnimation = hideAnimation;
  sweepable = canBeSwept;
}

void ActorCombatPresentation::Revived() {
  ClearTransient();
  sweepable = deathTimeKnown = hideDeathAnimation = false;
  impactHoldUntil = -std::numeric_limits<double>::infinity();
}

// The revisions go up here rather than back to 0, so a reader that remembers an old number still
// sees a change.
void ActorCombatPresentation::Reset() {
  Revived();
  SetAbnormalEffects({});
}

double ActorCombatPresentation::FitAttackAnimation(double clipSeconds, double multiplier) {
  if (attackDuration <= 0) return 0;
  // The comparisons reject zero, negative numbers and NaN, and isfinite rejects infinity. A bow,
  // or any unusable input, takes the whole swing. Otherwise a clip of 1.2 seconds at multiplier 2
  // lasts 0.6, or 0.5 if the swing is only that long.
  const bool fits = attackKind != AttackPresentationKind::Bow && multiplier > 0 && clipSeconds > 0 &&
                    std::isfinite(multiplier) && std::isfinite(clipSeconds);
  return attackAnimationSeconds = fits ? std::min(attackDuration, clipSeconds / multiplier) : attackDuration;
}

void ActorCombatPresentation::HoldCastPose(std::int32_t skillId, double until) {
  if (CastIs(skillId) && std::isfinite(until)) castPoseUntil = until;
}

void ActorCombatPresentation::SetCastShotDelay(std::int32_t skillId, double seconds) {
  if (CastIs(skillId) && IsMagnitude(seconds)) castShotDelay = std::min(seconds, MaximumShotDelay);
}

void ActorCombatPresentation::HoldForImpact(double until) {
  // Can only extend the hold, so an earlier blow does not shorten the wait for a later one.
  if (std::isfinite(until)) impactHoldUntil = std::max(impactHoldUntil, until);
}

bool ActorCombatPresentation::IsAttacking(double now) const { return Runs(attackStarted, attackDuration, now); }

bool ActorCombatPresentation::IsAttackAnimating(double now) const {
  return IsAttacking(now) && (attackAnimationSeconds <= 0 || now < attackStarted + attackAnimationSeconds);
}

bool ActorCombatPresentation::IsCasting(double now) const { return Runs(castStarted, castDuration, now); }

bool ActorCombatPresentation::IsCastPosing(double now) const {
  // The later end counts: a held pose can outlast the cast but never cut it short.
  return castDuration > 0 && now >= castStarted && now < std::max(castStarted + castDuration, castPoseUntil);
}

bool ActorCombatPresentation::LaunchBelongsToCast(std::int32_t skillId, double launched) const {
  // Both ends are included: a cast of 2 seconds started at 10 accepts launches from 10 to 13.
  return CastIs(skillId) && launched >= castStarted && launched <= castStarted + castDuration + LaunchGraceSeconds;
}

double ActorCombatPresentation::ShotDelay(std::int32_t skillId, double launched) const {
  // Still 0 until Launched has been called for this cast, even if a delay is already set.
  return LaunchBelongsToCast(skillId, launched) ? LaunchedShotDelay() : 0;
}

double ActorCombatPresentation::ImpactTime(std::int32_t skillId, double launched) const {
  const bool timed = castDuration > ShortestTimedCast && LaunchBelongsToCast(skillId, launched);
  return timed ? castStarted + castDuration : std::numeric_limits<double>::quiet_NaN();
}

std::optional<ActorProgress> ActorCombatPresentation::TryProgress(double now, bool sourceBowWeapon) const {
  using Kind = ActorProgressKind;
  // The cast timer takes precedence over the bar sent by the server, and a bow swing is the last
  // resort. Each check also ensures a duration above 0 before the division.
  if (IsCasting(now)) return ActorProgress(Kind::Cast, (now - castStarted) / castDuration);
  const bool bow = gaugeColor == CombatGauge::Bow;
  if ((bow || gaugeColor == CombatGauge::Cast) && Runs(gaugeStarted, gaugeDuration, now)) {
    return ActorProgress(bow ? Kind::Bow : Kind::Cast, (now - gaugeStarted) / gaugeDuration);
  }
  if (sourceBowWeapon && IsAttacking(now)) return ActorProgress(Kind::Bow, (now - attackStarted) / attackDuration);
  return std::nullopt;
}

std::optional<float> ActorCombatPresentation::TryBreath(double now) const {
  if (!breathActive || !std::isfinite(now)) return std::nullopt;
  // With a total of 20 and 15 left on receipt, 5 seconds later the share is (15 - 5) / 20 = 0.5.
  // Once time is up it stays at 0 and the bar remains, until a new gauge or ClearTransient ends
  // it. A total of 0 gives an empty bar instead of a division by zero.
  return breathTotal > 0 ? Share((breathDuration - (now - breathStarted)) / breathTotal) : 0.0f;
}

}  // namespace orvessa
