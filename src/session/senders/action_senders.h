/*
 * Sends the player's actions and target choices to the world server. Each function lets a request
 * builder make the packet, passes it straight to the session's SendWorld and returns that task, so
 * no state is kept between calls.
 */
#pragma once

#include "session/game_session.h"
#include "state/combat/player_effects.h"
#include "state/combat/target_requests.h"
#include "state/world/world_requests.h"

namespace orvessa::senders {

inline Task<bool> UseAction(GameSession& session, std::int32_t id, bool control, bool shift) {
  return session.SendWorld(ActionRequests::Use(id, control, shift));
}

inline Task<bool> AnswerCoupleAction(GameSession& session, std::int32_t actionId, std::int32_t objectId,
                                     bool accepted) {
  return session.SendWorld(ActionRequests::CoupleReply(actionId, objectId, accepted));
}

// Differs from ShowTargetInfo only in the shift flag, which is fixed here so that callers cannot
// mix up the two.
inline Task<bool> SelectTarget(GameSession& session, std::int32_t objectId, WorldPosition origin) {
  return session.SendWorld(TargetRequests::Select(objectId, origin, /*shift=*/false));
}

inline Task<bool> ShowTargetInfo(GameSession& session, std::int32_t objectId, WorldPosition origin) {
  return session.SendWorld(TargetRequests::Select(objectId, origin, /*shift=*/true));
}

// Needs no origin, unlike the other two selections, because it uses a request of its own.
inline Task<bool> SelectTargetOnly(GameSession& session, std::int32_t objectId) {
  return session.SendWorld(TargetRequests::SelectOnly(objectId));
}

inline Task<bool> AttackTarget(GameSession& session, std::int32_t objectId, WorldPosition origin) {
  return session.SendWorld(TargetRequests::Attack(objectId, origin, /*shift=*/false));
}

inline Task<bool> ClearTarget(GameSession& session) { return session.SendWorld(TargetRequests::ClearTarget()); }

inline Task<bool> CancelAction(GameSession& session) { return session.SendWorld(TargetRequests::CancelAction()); }

// The effect is named by skill id, level and sub-level together, so pass the effect as it is
// currently held and not just its skill.
inline Task<bool> Dispel(GameSession& session, std::int32_t objectId, const PlayerEffect& effect) {
  return session.SendWorld(PlayerEffectRequests::Dispel(objectId, effect.skillId, effect.level, effect.subLevel));
}

}  // namespace orvessa::senders
