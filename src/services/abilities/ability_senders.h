#pragma once

#include "session/game_session.h"
#include "state/abilities/ability_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestAbilityList(GameSession& session) { return session.SendWorld(MainAbilityRequests::List()); }

inline Task<bool> NotifyAbilityWindowOpen(GameSession& session) {
  return session.SendWorld(MainAbilityRequests::Open());
}

inline Task<bool> NotifyAbilityWindowClose(GameSession& session) {
  return session.SendWorld(MainAbilityRequests::Close());
}

inline Task<bool> AcquireAbilities(GameSession& session, const AbilityTree::Levels& levels, std::int32_t addedPoints) {
  return session.SendWorld(MainAbilityRequests::Acquire(levels, addedPoints));
}

inline Task<bool> ResetAbilities(GameSession& session) { return session.SendWorld(MainAbilityRequests::Reset()); }

inline Task<bool> ChangeAbilityPreset(GameSession& session, int preset) {
  return session.SendWorld(MainAbilityRequests::Preset(preset));
}

}  // namespace orvessa::senders
