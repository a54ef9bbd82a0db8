/*
 * Requests crest images by id through SendWorld, one request per call.
 */
#pragma once

#include "session/game_session.h"
#include "state/emblems/pledge_crest.h"
#include "state/emblems/pledge_emblem.h"

namespace orvessa::senders {

inline Task<bool> RequestClanCrest(GameSession& session, std::int32_t clanId, std::int32_t crestId) {
  return session.SendWorld(PledgeCrest::RequestClan(clanId, crestId));
}

// The crest id comes first here but last in RequestClanCrest. All ids are plain 32-bit integers,
// so the compiler does not notice swapped arguments.
inline Task<bool> RequestAllyCrest(GameSession& session, std::int32_t crestId, std::int32_t allyId,
                                   std::int32_t clanId) {
  return session.SendWorld(PledgeCrest::RequestAlly(crestId, allyId, clanId));
}

inline Task<bool> RequestLargePledgeCrest(GameSession& session, std::int32_t crestId, std::int32_t clanId) {
  return session.SendWorld(PledgeEmblemRequests::Large(crestId, clanId));
}

}  // namespace orvessa::senders
