#pragma once

#include "session/game_session.h"
#include "state/emblems/pledge_crest.h"
#include "state/emblems/residence_emblem.h"

namespace orvessa::senders {

inline Task<bool> SendPledgeCrest(GameSession& session, PledgeCrestKind kind, const Bytes& dds) {
  return session.SendWorld(MainPledgeCrest::Upload(kind, dds));
}

inline Task<bool> DeletePledgeCrest(GameSession& session, PledgeCrestKind kind) {
  return session.SendWorld(MainPledgeCrest::Delete(kind));
}

inline Task<bool> OpenResidenceEmblemUpload(GameSession& session, std::int32_t npcObjectId) {
  return session.SendWorld(MainResidenceEmblem::OpenUpload(npcObjectId));
}

inline Task<bool> SendResidenceEmblemPart(GameSession& session, const Bytes& dds, int part) {
  return session.SendWorld(MainResidenceEmblem::Part(dds, part));
}

}  // namespace orvessa::senders
