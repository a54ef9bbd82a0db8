#pragma once

#include "session/game_session.h"
#include "state/residences/residence_requests.h"

namespace orvessa::senders {

inline Task<bool> WriteHeroWords(GameSession& session, std::string_view text) {
  return session.SendWorld(MainResidenceRequests::HeroWords(text));
}

}  // namespace orvessa::senders
