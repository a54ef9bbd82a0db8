#pragma once

#include <string>

#include "session/game_session.h"
#include "state/olympiad/observation_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestOlympiadMatchList(GameSession& session) {
  return session.SendWorld(MainObservationRequests::MatchList());
}

inline Task<bool> EndOlympiadObservation(GameSession& session) {
  return session.SendWorld(MainObservationRequests::OlympiadEnd());
}

inline Task<bool> ReturnFromObservation(GameSession& session) {
  return session.SendWorld(MainObservationRequests::TowerEnd());
}

// Sends a command as if the player had chosen its link.
inline Task<bool> SendCommand(GameSession& session, const std::string& command) {
  return session.SendWorld(MainObservationRequests::Command(command));
}

}  // namespace orvessa::senders
