/*
 * Sends requests about castles, fortresses, clan halls and their sieges, and the hero's words. The
 * three overview requests take no id, while the siege requests name one residence. Each call
 * returns the task of SendWorld.
 */
#pragma once

#include "session/game_session.h"
#include "state/residences/residence_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestAllCastleInfo(GameSession& session) {
  return session.SendWorld(ResidenceRequests::AllCastles());
}

inline Task<bool> RequestAllFortressInfo(GameSession& session) {
  return session.SendWorld(ResidenceRequests::AllFortresses());
}

inline Task<bool> RequestAllClanHallInfo(GameSession& session) {
  return session.SendWorld(ResidenceRequests::AllHalls());
}

inline Task<bool> RequestSiegeAttackers(GameSession& session, std::int32_t residenceId) {
  return session.SendWorld(ResidenceRequests::AttackerList(residenceId));
}

// Takes a castle id, whereas RequestSiegeAttackers takes the id of a residence.
inline Task<bool> RequestSiegeDefenders(GameSession& session, std::int32_t castleId) {
  return session.SendWorld(ResidenceRequests::DefenderList(castleId));
}

// The two flags are independent: `attacker` picks the side and `joining` the direction, so one
// request covers four cases.
inline Task<bool> JoinSiege(GameSession& session, std::int32_t residenceId, bool attacker, bool joining) {
  return session.SendWorld(ResidenceRequests::Join(residenceId, attacker, joining));
}

inline Task<bool> ConfirmSiegeDefender(GameSession& session, std::int32_t castleId, std::int32_t clanId,
                                       bool approved) {
  return session.SendWorld(ResidenceRequests::ConfirmDefender(castleId, clanId, approved));
}

// The time is in whole seconds and 32 bits wide, so it cannot go beyond 2147483647. Convert a time
// in milliseconds first.
inline Task<bool> SetCastleSiegeTime(GameSession& session, std::int32_t castleId, std::int32_t unixSeconds) {
  return session.SendWorld(ResidenceRequests::SetSiegeTime(castleId, unixSeconds));
}

inline Task<bool> WriteHeroWords(GameSession& session, std::string_view text) {
  return session.SendWorld(ResidenceRequests::HeroWords(text));
}

}  // namespace orvessa::senders
