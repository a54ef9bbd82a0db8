/*
 * Each helper builds one packet with ObservationRequests, hands it to the session's SendWorld and
 * returns that task, so the caller awaits it and deals with its bool result.
 */
#pragma once

#include <string>

#include "session/game_session.h"
#include "state/olympiad/observation_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestOlympiadMatchList(GameSession& session) {
  return session.SendWorld(ObservationRequests::MatchList());
}

inline Task<bool> EndOlympiadObservation(GameSession& session) {
  return session.SendWorld(ObservationRequests::OlympiadEnd());
}

inline Task<bool> ReturnFromObservation(GameSession& session) {
  return session.SendWorld(ObservationRequests::TowerEnd());
}

// Sends a command as if the player had chosen its link.
inline Task<bool> SendCommand(GameSession& session, const std::string& command) {
  // The string goes out as given, so the caller must pass the whole command.
  return session.SendWorld(ObservationRequests::Command(command));
}

}  // namespace orvessa::senders
