/*
 * Wraps the ability requests for the session: AbilityRequests builds the message, and SendWorld
 * passes it on and supplies the returned task. No state is kept and no argument is checked here,
 * so levels, added points and preset must make sense before the call.
 */
#pragma once

#include "session/game_session.h"
#include "state/abilities/ability_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestAbilityList(GameSession& session) { return session.SendWorld(AbilityRequests::List()); }

inline Task<bool> NotifyAbilityWindowOpen(GameSession& session) { return session.SendWorld(AbilityRequests::Open()); }

inline Task<bool> NotifyAbilityWindowClose(GameSession& session) { return session.SendWorld(AbilityRequests::Close()); }

inline Task<bool> AcquireAbilities(GameSession& session, const AbilityTree::Levels& levels, std::int32_t addedPoints) {
  return session.SendWorld(AbilityRequests::Acquire(levels, addedPoints));
}

inline Task<bool> ResetAbilities(GameSession& session) { return session.SendWorld(AbilityRequests::Reset()); }

inline Task<bool> ChangeAbilityPreset(GameSession& session, int preset) {
  return session.SendWorld(AbilityRequests::Preset(preset));
}

}  // namespace orvessa::senders
