/*
 * Sends requests that the caller has already built, moving the bytes on to SendWorld.
 */
#pragma once

#include "protocol/wire_packet.h"
#include "runtime/errors.h"
#include "session/game_session.h"

namespace orvessa::senders {

// The size is tested first, so the first byte of an empty request is not read. Two bytes are
// refused even when the first one matches.
inline Bytes CheckedExtended(Bytes request) {
  if (request.size() < 3 || request[0] != WirePacket::ClientExtended) throw ArgumentError("Extended request required");
  return request;
}

inline Task<bool> SendClanDevelopment(GameSession& session, Bytes request) {
  return session.SendWorld(std::move(request));
}

inline Task<bool> SendSidebar(GameSession& session, Bytes request) {
  return session.SendWorld(CheckedExtended(std::move(request)));
}

inline Task<bool> SendPrimeShop(GameSession& session, Bytes request) {
  return session.SendWorld(CheckedExtended(std::move(request)));
}

inline Task<bool> SendItemAutoPeel(GameSession& session, Bytes request) {
  return session.SendWorld(CheckedExtended(std::move(request)));
}

}  // namespace orvessa::senders
