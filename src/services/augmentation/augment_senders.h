/*
 * Thin wrappers that build one AugmentRequests packet each and pass it to SendWorld() on the given
 * session. They keep no state and check nothing, so the caller must have the store in the right
 * phase first. The returned bool concerns the sending, not the server's verdict.
 */
#pragma once

#include "session/game_session.h"
#include "state/augmentation/augment_requests.h"

namespace orvessa::senders {

inline Task<bool> ConfirmAugmentTarget(GameSession& session, std::int32_t objectId) {
  return session.SendWorld(AugmentRequests::ConfirmTarget(objectId));
}

inline Task<bool> ConfirmAugmentRefiner(GameSession& session, std::int32_t target, std::int32_t refiner) {
  return session.SendWorld(AugmentRequests::ConfirmRefiner(target, refiner));
}

inline Task<bool> RollAugmentation(GameSession& session, std::int32_t target, std::int32_t refiner) {
  return session.SendWorld(AugmentRequests::Roll(target, refiner));
}

inline Task<bool> ApplyAugmentation(GameSession& session, std::int32_t target, const AugmentOption& candidate) {
  return session.SendWorld(AugmentRequests::Apply(target, candidate));
}

// The quote goes out as a ConfirmRemove packet; the removal itself is the separate Remove packet
// below.
inline Task<bool> QuoteAugmentRemoval(GameSession& session, std::int32_t objectId) {
  return session.SendWorld(AugmentRequests::ConfirmRemove(objectId));
}

inline Task<bool> RemoveAugmentation(GameSession& session, std::int32_t objectId) {
  return session.SendWorld(AugmentRequests::Remove(objectId));
}

inline Task<bool> CloseAugmentation(GameSession& session) { return session.SendWorld(AugmentRequests::Close()); }

}  // namespace orvessa::senders
