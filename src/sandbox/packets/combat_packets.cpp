#include "sandbox/packets/combat_packets.h"

#include "sandbox/packets/packet_fields.h"
#include "state/combat/combat_opcodes.h"

namespace orvessa::packets {

namespace {

Bytes WithEffects(WireWriter& w, const EffectList& effects) {
  for (const PlayerEffect& effect : effects) {
    w.D(effect.skillId).H(effect.level).H(effect.subLevel).D(effect.abnormalType);
    const bool extended = effect.durationSeconds >= PlayerEffect::ExtendedCode;
    extended ? w.H(PlayerEffect::ExtendedCode).D(effect.durationSeconds) : w.H(effect.durationSeconds);
  }
  return w.Bytes();
}

}  // namespace

Bytes Attack(const ServerAttack& attack) {
  const AttackHit& first = attack.hits.at(0);
  WireWriter w = Begin(CombatOpcode::Attack);
  w.D(attack.attackerId).D(first.objectId).D(0).D(first.damage).D(first.flags).D(first.grade);
  w.B(At(attack.origin)).H(attack.hits.size() - 1);
  for (const AttackHit& hit : std::span(attack.hits).subspan(1))
    w.D(hit.objectId).D(hit.damage).D(hit.flags).D(hit.grade);
  return w.B(At(attack.firstTargetPosition)).Bytes();
}

Bytes AttackStance(std::int32_t id, bool active) {
  return Words(active ? CombatOpcode::AttackStanceOn : CombatOpcode::AttackStanceOff, {id});
}

Bytes SkillUse(const ServerSkillUse& use) {
  WireWriter w = Begin(CombatOpcode::SkillUse);
  w.D(0).D(use.casterId).D(use.targetId).D(use.skillId).D(use.level).D(use.hitMilliseconds);
  w.D(use.reuseGroup).D(use.reuseMilliseconds).B(At(use.origin)).H(0).H(0);
  return w.B(At(use.targetPosition)).D(0).D(0).D(-1).Bytes();
}

Bytes SkillLaunch(const ServerSkillLaunch& launch) {
  WireWriter w = Begin(CombatOpcode::SkillLaunch);
  w.D(0).D(launch.casterId).D(launch.skillId).D(launch.level).D(launch.targets.size());
  for (const std::int32_t target : launch.targets) w.D(target);
  return w.Bytes();
}

Bytes SkillCancel(std::int32_t casterId) { return Words(CombatOpcode::SkillCancel, {casterId}); }

Bytes Gauge(const CombatGauge& gauge) {
  return Words(CombatOpcode::Gauge,
               {gauge.objectId, gauge.color, gauge.remainingMilliseconds, gauge.totalMilliseconds});
}

Bytes AbnormalVisuals(std::int32_t id, const IdList& effects) {
  return Begin(CombatOpcode::AbnormalVisualsExtended).D(id).D(0).D(effects.size()).B(Ids(effects)).Bytes();
}

Bytes OwnTarget(std::int32_t targetId, int levelDifference, bool dead) {
  return Begin(CombatOpcode::OwnTarget).D(1).D(targetId).H(levelDifference).D(0).C(dead).Bytes();
}

Bytes TargetSelected(std::int32_t id, std::int32_t targetId, WorldPosition position) {
  return Begin(CombatOpcode::TargetSelected).D(id).D(targetId).B(At(position)).D(0).Bytes();
}

Bytes TargetRemoved(std::int32_t id, WorldPosition position) {
  return Begin(CombatOpcode::TargetRemoved).D(id).B(At(position)).D(0).Bytes();
}

Bytes ActionFailed(std::int32_t castingBar) { return Words(CombatOpcode::ActionFailed, {castingBar}); }

Bytes PlayerEffects(const EffectList& effects) {
  return WithEffects(Begin(CombatOpcode::PlayerEffects).H(effects.size()), effects);
}

Bytes ShortBuff(const PlayerEffect& e) {
  return Begin(CombatOpcode::ShortBuff).D(e.skillId).H(e.level).H(e.subLevel).D(e.durationSeconds).Bytes();
}

Bytes PartyEffects(std::int32_t kind, std::int32_t id, const EffectList& effects) {
  return WithEffects(Begin(CombatOpcode::PartyEffects).D(kind).D(id).D(effects.size()), effects);
}

Bytes Conditions(int weightPenalty, bool weaponGradePenalty, int armorGradePenalty, bool chatBlocked) {
  WireWriter w = Begin(CombatOpcode::Conditions);
  return w.C(0).D(weightPenalty).C(weaponGradePenalty).C(armorGradePenalty).H(0).C(chatBlocked).Bytes();
}

}  // namespace orvessa::packets
