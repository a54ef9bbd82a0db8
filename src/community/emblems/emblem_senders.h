/*
 * Builds the emblem packets and passes them to the session. Each function takes the session first
 * and the packet's values after it, so EmblemEditor can hand the function itself to FailureOf
 * together with the remaining arguments.
 */
#pragma once

#include "session/game_session.h"
#include "state/emblems/pledge_crest.h"
#include "state/emblems/residence_emblem.h"

namespace orvessa::senders {

inline Task<bool> SendPledgeCrest(GameSession& session, PledgeCrestKind kind, const Bytes& dds) {
  return session.SendWorld(PledgeCrest::Upload(kind, dds));
}

inline Task<bool> DeletePledgeCrest(GameSession& session, PledgeCrestKind kind) {
  return session.SendWorld(PledgeCrest::Delete(kind));
}

inline Task<bool> OpenResidenceEmblemUpload(GameSession& session, std::int32_t npcObjectId) {
  return session.SendWorld(ResidenceEmblem::OpenUpload(npcObjectId));
}

inline Task<bool> SendResidenceEmblemPart(GameSession& session, const Bytes& dds, int part) {
  return session.SendWorld(ResidenceEmblem::Part(dds, part));
}

}  // namespace orvessa::senders
