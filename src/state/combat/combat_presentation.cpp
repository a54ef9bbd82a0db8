/*
 * Turns combat packets into timers on the actors and a bounded queue of cues. Observe first
 * refreshes the index of who targets whom, then lets ObserveActors handle gauges, lifecycle,
 * stances and abnormal effects. What is left goes to ObserveCombat, which presents the events that
 * CombatStore has already parsed and uses their revisions to skip those it has shown. Times count
 * from the arrival of the packet, so a late attack or launch still updates its actor but queues no
 * cue.
 */
#include "state/combat/combat_presentation.h"

#include <algorithm>
#include <utility>

#include "state/combat/combat_opcodes.h"
#include "state/combat/combat_store.h"
#include "state/packet_checks.h"
#include "state/world/world_opcodes.h"
#include "state/world/world_state.h"

namespace orvessa {

namespace {

// Greatest delay, in seconds, with which an event is still shown. For a swing it counts from the end of the swing.
constexpr double StaleReleaseSeconds = 0.8, StaleChargeSeconds = 0.45, SwingMarginSeconds = 0.35;

constexpr double UnknownAttackSeconds = 0.65, NpcAttackPauseSeconds = 0.3;
constexpr std::int32_t AttackSpeedScale = 500000, ShortestAttackMilliseconds = 100;

// Turns the age of a packet into its arrival time. An age that is not a usable magnitude counts as
// zero, so the event is taken as arriving now.
double Received(double now, double age) {
  RequireArgument(IsMagnitude(now), "now");
  return IsMagnitude(age) ? now - age : now;
}

WorldEntity* Living(const WorldState& world, std::int32_t id) {
  WorldEntity* actor = world.Find(id);
  return actor && !actor->dead ? actor : nullptr;
}

// Returns whether `revision` is new, and remembers it.
bool TakeRevision(std::int64_t& seen, std::int64_t revision) { return std::exchange(seen, revision) != revision; }

// Limits an event to its first 16 entries without copying them: an attack with 20 hits gives 16
// cues. The span points into the vector, which must outlive it.
template <class T>
std::span<const T> Presented(const std::vector<T>& all) {
  return {all.data(), std::min<std::size_t>(all.size(), CombatPresentation::MaximumEventTargets)};
}

// The packet is checked in full before the actor is looked up, so a malformed one fails even if
// the actor is unknown or dead. Leaving the stance also stops a swing.
void ObserveStance(WorldState& world, ByteSpan packet) {
  WireReader reader = BodyOf(packet);
  const std::int32_t id = reader.D();
  reader.End();
  Demand(id >= 1, "Invalid attack stance actor");
  WorldEntity* actor = Living(world, id);
  if (!actor) return;
  const bool active = packet[0] == CombatOpcode::AttackStanceOn;
  actor->CombatVisuals().SetAttackStance(active);
  if (!active) actor->CombatVisuals().StopAttack();
}

}  // namespace

AbnormalVisualEffects AbnormalVisualEffects::Read(ByteSpan packet) {
  constexpr int Maximum = ActorCombatPresentation::MaximumAbnormalEffects;
  const bool extended = PacketKey(packet) == CombatOpcode::AbnormalVisualsExtended;
  DemandSupported(extended || PacketKey(packet) == CombatOpcode::AbnormalVisuals, "Unsupported abnormal visual packet");
  WireReader reader = BodyOf(packet);
  const std::int32_t id = reader.D(), transformation = reader.D();
  DemandSupported(id >= 1 && transformation == 0, "Unsupported abnormal actor/transformation");
  const int count = extended ? reader.Count(Maximum) : reader.H();
  // Each effect takes two bytes, so 3 effects need exactly 6 remaining. The maximum is tested here
  // again because the plain form reads its count without a limit.
  Demand(count <= Maximum && reader.Remaining() == 2 * count, "Abnormal visual count/length mismatch");
  return {id, ReadIdList(reader, count)};
}

void AbnormalVisualEffects::Apply(WorldState& world) const {
  if (WorldEntity* actor = world.Find(objectId)) actor->CombatVisuals().SetAbnormalEffects(effects);
}

struct CombatPresentation::Moment {
  WorldState& world;
  double now, received;

  double Age() const { return now - received; }
};

double CombatPresentation::AttackSeconds(const WorldEntity& actor) {
  if (actor.physicalAttackSpeed < 1) return UnknownAttackSeconds;
  // A speed of 400 gives 1250 ms, and 1.55 s for an NPC with its pause. Speeds above 5000 stay at
  // 100 ms.
  const std::int32_t milliseconds = std::max(ShortestAttackMilliseconds, AttackSpeedScale / actor.physicalAttackSpeed);
  return milliseconds / 1000.0 + (actor.isNpc ? NpcAttackPauseSeconds : 0);
}

double CombatPresentation::AttackCycleSeconds(double interval, AttackPresentationKind kind) {
  return kind == AttackPresentationKind::Dual ? interval * 0.75 : interval;
}

// With an interval of 1.2 s a simple hit lands at 0.6 s and a bow hit at 1.2 s. Dual hits land at
// 0.3 s and 0.6 s, within a swing of 0.9 s.
double CombatPresentation::AttackHitSeconds(double interval, AttackPresentationKind kind, int hit) {
  if (kind == AttackPresentationKind::Bow) return interval;
  return interval * (kind == AttackPresentationKind::Dual && hit == 0 ? 0.25 : 0.5);
}

AttackPresentationKind CombatPresentation::AttackKind(const ServerAttack& attack, const WorldEntity& actor) const {
  // Two hits on one target mark a dual attack, whatever bowAttacker would say. It is tested for
  // being empty below because calling an empty std::function throws.
  if (attack.hits.size() == 2 && attack.hits[0].objectId == attack.hits[1].objectId)
    return AttackPresentationKind::Dual;
  return bowAttacker && bowAttacker(actor) ? AttackPresentationKind::Bow : AttackPresentationKind::Simple;
}

bool CombatPresentation::Observe(WorldState& world, const CombatStore* combat, ByteSpan packet, double now,
                                 double ageSeconds) {
  if (packet.empty()) throw ArgumentError("Combat presentation input", "packet");
  // The index must be current before the packet is handled, because a death, deletion or teleport
  // looks up there who was aiming at the actor.
  IndexWorld(world);
  const Moment at{world, now, Received(now, ageSeconds)};
  return ObserveActors(at, packet) || (combat && ObserveCombat(at, *combat, packet[0]));
}

bool CombatPresentation::ObserveActors(const Moment& at, ByteSpan packet) {
  switch (const int key = PacketKey(packet)) {
    case CombatOpcode::Gauge: {
      const CombatGauge gauge = CombatGauge::Read(packet);
      WorldEntity* player = Living(at.world, at.world.PlayerId());
      // Only the living player's own gauge is kept. Any other valid gauge still counts as handled.
      if (player && player->objectId == gauge.objectId) player->CombatVisuals().Gauge(gauge, at.received);
      return true;
    }
    case WorldOpcode::Die:
    case WorldOpcode::Revive:
    case WorldOpcode::DeleteObject:
    case WorldOpcode::Teleport: ObserveLifecycle(at, key); return true;
    case CombatOpcode::AttackStanceOn:
    case CombatOpcode::AttackStanceOff: ObserveStance(at.world, packet); return true;
    case CombatOpcode::AbnormalVisuals:
    case CombatOpcode::AbnormalVisualsExtended: AbnormalVisualEffects::Read(packet).Apply(at.world); return true;
    default: return false;
  }
}

void CombatPresentation::ObserveLifecycle(const Moment& at, int opcode) {
  // The packet is not read again: the id is the one that the world's lifecycle noted last, so the
  // world must have applied this very packet before.
  const std::int32_t id = at.world.lifecycle.LastObjectId();
  if (WorldEntity* actor = at.world.Find(id)) {
    ActorCombatPresentation& visuals = actor->CombatVisuals();
    if (opcode == WorldOpcode::Die) {
      const DeathOptions* death = at.world.lifecycle.Deaths().Find(id);
      visuals.Died(at.received, death && death->hideAnimation, death && death->sweepable && actor->isNpc);
    } else if (opcode == WorldOpcode::Revive) {
      visuals.Revived();
    } else {
      visuals.ClearTransient();
    }
  }
  // A revived actor keeps those who aim at it. In the other cases they lose their target, even if
  // the actor itself is no longer found.
  if (opcode == WorldOpcode::Revive) return;
  targetedBy.ForEach(id, [&](std::int32_t aimingId) {
    WorldEntity* aiming = at.world.Find(aimingId);
    if (aiming && aiming->combatVisuals) aiming->combatVisuals->TargetLeft(id);
  });
  targetedBy.Forget(id);
}

bool CombatPresentation::ObserveCombat(const Moment& at, const CombatStore& combat, int opcode) {
  // Revisions of different stores cannot be compared: a 5 remembered from the old store would hide
  // the new store's event number 5. All of them therefore start again at zero.
  if (seen.combat != combat.Identity()) seen = {combat.Identity()};
  const SkillEvents& skills = combat.skills;
  // The opcode is tested first, so a revision is marked as seen only by a packet of its own kind.
  // A repeated revision falls through to the end and returns false.
  if (opcode == CombatOpcode::Attack && TakeRevision(seen.attack, combat.AttackRevision())) {
    PresentAttack(at, combat.LastAttack().value());
  } else if (opcode == CombatOpcode::SkillUse && TakeRevision(seen.use, skills.UseRevision())) {
    PresentUse(at, skills.LastUse().value());
  } else if (opcode == CombatOpcode::SkillLaunch && TakeRevision(seen.launch, skills.LaunchRevision())) {
    PresentLaunch(at, skills.LastLaunch().value());
  } else if (opcode == CombatOpcode::SkillCancel && TakeRevision(seen.cancel, skills.CancelRevision())) {
    WorldEntity* caster = at.world.Find(skills.LastCancelledCaster());
    if (caster) caster->CombatVisuals().CancelCast(ActorCombatPresentation::AnySkill);
  } else {
    return false;
  }
  return true;
}

void CombatPresentation::PresentAttack(const Moment& at, const ServerAttack& attack) {
  WorldEntity* attacker = Living(at.world, attack.attackerId);
  if (!attacker) return;
  const AttackPresentationKind kind = AttackKind(attack, *attacker);
  const double interval = AttackSeconds(*attacker), duration = AttackCycleSeconds(interval, kind);
  attacker->CombatVisuals().Attack(at.received, duration, attack.hits[0].objectId, kind);
  Targets(attack.attackerId, attack.hits[0].objectId);
  // An attack received at 10 s with a swing of 1.25 s gives cues until 11.6 s. The timer and the
  // index above are updated even after that.
  if (at.now >= at.received + duration + SwingMarginSeconds) return;
  int index = 0;
  for (const AttackHit& hit : Presented(attack.hits)) {
    Enqueue(at, {.kind = CombatCueKind::AttackImpact,
                 .sourceId = attack.attackerId,
                 .targetId = hit.objectId,
                 .miss = hit.Miss(),
                 .critical = hit.Critical(),
                 .shot = hit.Soulshot() ? ShotVisualKind::Soulshot : ShotVisualKind::None,
                 .shotGrade = hit.grade,
                 .started = at.received + AttackHitSeconds(interval, kind, index++)});
  }
}

void CombatPresentation::PresentUse(const Moment& at, const ServerSkillUse& use) {
  WorldEntity* caster = Living(at.world, use.casterId);
  if (!caster) return;
  // A skill with a cast time or another target only starts its cast here; its release is queued by
  // PresentLaunch. An older instant release of the same skill is forgotten first, or it could
  // swallow the caster's cue from that launch.
  if (use.casterId != use.targetId || use.hitMilliseconds > 0) {
    ForgetInstant(*caster, use.skillId);
    caster->CombatVisuals().Cast(use, at.received);
    return Targets(use.casterId, use.targetId);
  }
  CombatCue cue{.sourceId = use.casterId, .targetId = use.casterId, .skillId = use.skillId, .started = at.received};
  cue.shot = ShotVisuals::FromSkill(use.skillId);
  if (cue.shot != ShotVisualKind::None) {
    cue.kind = CombatCueKind::ShotCharge;
    if (at.Age() < StaleChargeSeconds) Enqueue(at, cue);
  } else if (at.Age() < StaleReleaseSeconds) {
    cue.kind = CombatCueKind::SkillRelease;
    cue.skillLevel = use.level;
    Enqueue(at, cue);
    // Only a release that was queued is remembered. After a stale one there is nothing that the
    // launch could repeat.
    RememberInstant(*at.world.Entities().Find(use.casterId), use.skillId, at.received);
  }
}

void CombatPresentation::PresentLaunch(const Moment& at, const ServerSkillLaunch& launch) {
  WorldEntity* caster = Living(at.world, launch.casterId);
  if (!caster) return;
  caster->CombatVisuals().Launched(launch.skillId);
  if (at.Age() >= StaleReleaseSeconds) return;
  for (const std::int32_t target : Presented(launch.targets)) {
    // WasInstant uses up the remembered release, so it must be asked only for the caster itself.
    // Other targets of the same launch still get their cues.
    if (target == launch.casterId && WasInstant(*caster, launch.skillId, at.received)) continue;
    Enqueue(at, {.kind = CombatCueKind::SkillRelease,
                 .sourceId = launch.casterId,
                 .targetId = target,
                 .skillId = launch.skillId,
                 .skillLevel = launch.level,
                 .started = at.received});
  }
}

// Binds the cue to its actors and queues it. A cue with an unknown source or target is dropped.
void CombatPresentation::Enqueue(const Moment& at, CombatCue cue) {
  const auto* source = at.world.Entities().Find(cue.sourceId);
  const auto* target = at.world.Entities().Find(cue.targetId);
  if (!source || !target) return;
  cue.sourceEntity = *source;
  cue.targetEntity = *target;
  cue.sourceLifetimeRevision = (*source)->CombatVisuals().lifetimeRevision;
  cue.targetLifetimeRevision = (*target)->CombatVisuals().lifetimeRevision;
  // Taking the oldest cue frees the slot that the new one is about to fill, so the count never
  // exceeds the array.
  if (cueCount == MaximumQueuedCues) {
    TryCue();
    ++droppedCues;
  }
  // The queue is a ring: with the first cue in slot 62 and 3 cues waiting, the new one goes into
  // slot 65 % 64 = 1.
  cues[(firstCue + cueCount++) % MaximumQueuedCues] = std::move(cue);
}

std::optional<CombatCue> CombatPresentation::TryCue() {
  if (cueCount == 0) return std::nullopt;
  --cueCount;
  return std::move(cues[std::exchange(firstCue, (firstCue + 1) % MaximumQueuedCues)]);
}

void CombatPresentation::DiscardCues() {
  cues = {};
  firstCue = cueCount = 0;
  // The remembered releases go with the cues, so a later launch is not held back by a use from
  // before the queue was emptied.
  instantReleases = {};
  nextInstantRelease = 0;
}

void CombatPresentation::Reset(WorldState* world) {
  DiscardCues();
  droppedCues = 0;
  seen = {};
  targetedBy.Clear();
  indexedWorld = world ? world->Identity() : nullptr;
  if (!world) return;
  for (const auto& [id, actor] : world->Entities()) {
    if (actor->combatVisuals) actor->combatVisuals->Reset();
  }
}

void CombatPresentation::IndexWorld(const WorldState& world) {
  // Targets adds entries but leaves outdated ones in place when an actor turns to someone else. A
  // crowded index is therefore rebuilt from the current attack and cast targets, as is one of
  // another world.
  if (indexedWorld == world.Identity() && !targetedBy.IsCrowded()) return;
  indexedWorld = world.Identity();
  targetedBy.Clear();
  for (const auto& [id, actor] : world.Entities()) {
    if (!actor->combatVisuals) continue;
    Targets(id, actor->combatVisuals->attackTargetId);
    Targets(id, actor->combatVisuals->castTargetId);
  }
  targetedBy.Rebuilt();
}

void CombatPresentation::Targets(std::int32_t actor, std::int32_t target) {
  if (target != 0) targetedBy.Add(target, actor);
}

void CombatPresentation::RememberInstant(const std::shared_ptr<WorldEntity>& actor, std::int32_t skill,
                                         double received) {
  instantReleases[nextInstantRelease] = {actor, skill, received, actor->CombatVisuals().lifetimeRevision};
  nextInstantRelease = (nextInstantRelease + 1) % InstantSlots;
}

void CombatPresentation::ForgetInstant(const WorldEntity& actor, std::int32_t skill) {
  for (InstantRelease& slot : instantReleases) {
    if (slot.skill == skill && slot.actor.lock().get() == &actor) slot = {};
  }
}

// Searches from the newest slot to the oldest and clears the match, so that one use holds back one
// launch. Adding InstantSlots keeps the index from going negative: with the next slot at 0, the
// newest is 63.
bool CombatPresentation::WasInstant(WorldEntity& actor, std::int32_t skill, double received) {
  for (int age = 1; age <= InstantSlots; ++age) {
    InstantRelease& slot = instantReleases[(nextInstantRelease + InstantSlots - age) % InstantSlots];
    if (slot.skill != skill || slot.actor.lock().get() != &actor) continue;
    // A release from an earlier lifetime of the same actor does not count.
    if (slot.lifetime != actor.CombatVisuals().lifetimeRevision) continue;
    // The use must have arrived before or with the launch: one from 10.0 s matches a launch at
    // 10.5 s, but not one at 9.9 s or 10.9 s.
    if (slot.received > received || received - slot.received >= StaleReleaseSeconds) continue;
    slot = {};
    return true;
  }
  return false;
}

}  // namespace orvessa
