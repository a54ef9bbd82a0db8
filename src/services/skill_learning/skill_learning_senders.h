/*
 * Wraps the two requests of skill learning, the details of an offer and the learning itself, as
 * tasks that send through the session's world connection.
 */
#pragma once

#include "session/game_session.h"
#include "state/skill_learning/skill_learning_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestAcquireSkillInfo(GameSession& session, const SkillOffer& offer) {
  return session.SendWorld(SkillAcquisitionRequests::Info(offer));
}

inline Task<bool> AcquireSkill(GameSession& session, const SkillDetails& details) {
  return session.SendWorld(SkillAcquisitionRequests::Acquire(details));
}

}  // namespace orvessa::senders
