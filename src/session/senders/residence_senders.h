#pragma once

#include "session/game_session.h"
#include "state/residences/residence_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestAllCastleInfo(GameSession& session) {
  return session.SendWorld(MainResidenceRequests::AllCastles());
}

inline Task<bool> RequestAllFortressInfo(GameSession& session) {
  return session.SendWorld(MainResidenceRequests::AllFortresses());
}

inline Task<bool> RequestAllClanHallInfo(GameSession& session) {
  return session.SendWorld(MainResidenceRequests::AllHalls());
}

inline Task<bool> RequestSiegeAttackers(GameSession& session, std::int32_t residenceId) {
  return session.SendWorld(MainResidenceRequests::AttackerList(residenceId));
}

inline Task<bool> RequestSiegeDefenders(GameSession& session, std::int32_t castleId) {
  return session.SendWorld(MainResidenceRequests::DefenderList(castleId));
}

inline Task<bool> JoinSiege(GameSession& session, std::int32_t residenceId, bool attacker, bool joining) {
  return session.SendWorld(MainResidenceRequests::Join(residenceId, attacker, joining));
}

inline Task<bool> ConfirmSiegeDefender(GameSession& session, std::int32_t castleId, std::int32_t clanId,
                                       bool approved) {
  return session.SendWorld(MainResidenceRequests::ConfirmDefender(castleId, clanId, approved));
}

inline Task<bool> SetCastleSiegeTime(GameSession& session, std::int32_t castleId, std::int32_t unixSeconds) {
  return session.SendWorld(MainResidenceRequests::SetSiegeTime(castleId, unixSeconds));
}

inline Task<bool> WriteHeroWords(GameSession& session, std::string_view text) {
  return session.SendWorld(MainResidenceRequests::HeroWords(text));
}

}  // namespace orvessa::senders
