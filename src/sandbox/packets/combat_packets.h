#pragma once

#include "state/combat/combat_events.h"
#include "state/combat/player_effects.h"
#include "state/id_list.h"

namespace orvessa::packets {

// `attack` must contain at least one hit.
Bytes Attack(const ServerAttack& attack);
Bytes AttackStance(std::int32_t id, bool active);
Bytes SkillUse(const ServerSkillUse& use);
Bytes SkillLaunch(const ServerSkillLaunch& launch);
Bytes SkillCancel(std::int32_t casterId);
Bytes Gauge(const CombatGauge& gauge);
Bytes AbnormalVisuals(std::int32_t id, const IdList& effects);

// The own character's target; `levelDifference` is its own level minus the target's.
Bytes OwnTarget(std::int32_t targetId, int levelDifference, bool dead = false);
// The target of any actor.
Bytes TargetSelected(std::int32_t id, std::int32_t targetId, WorldPosition position);
Bytes TargetRemoved(std::int32_t id, WorldPosition position);
Bytes ActionFailed(std::int32_t castingBar = 0);

Bytes PlayerEffects(const EffectList& effects);
Bytes ShortBuff(const PlayerEffect& effect);
Bytes PartyEffects(std::int32_t kind, std::int32_t id, const EffectList& effects);
Bytes Conditions(int weightPenalty, bool weaponGradePenalty, int armorGradePenalty, bool chatBlocked);

}  // namespace orvessa::packets
