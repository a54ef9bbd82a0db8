/*
 * Builds the requests for drawing tattoos and for viewing those that can be removed, as byte
 * buffers for the caller to send.
 */
#pragma once

#include "state/requests.h"

namespace orvessa {

struct HennaRequest {
  enum : int { Draw = 0x6F, RemoveList = 0x70, RemoveInfo = 0x71, DrawList = 0xC3, DrawInfo = 0xC4 };
};

struct HennaRequests {
  static Bytes DrawList() { return BeginRequest(HennaRequest::DrawList).D(0).Bytes(); }
  static Bytes DrawInfo(std::int32_t symbolId) { return Symbol(HennaRequest::DrawInfo, symbolId); }
  static Bytes Draw(std::int32_t symbolId) { return Symbol(HennaRequest::Draw, symbolId); }
  static Bytes RemoveList() { return BeginRequest(HennaRequest::RemoveList).D(0).Bytes(); }
  static Bytes RemoveInfo(std::int32_t symbolId) { return Symbol(HennaRequest::RemoveInfo, symbolId); }

 private:
  static Bytes Symbol(int opcode, std::int32_t symbolId) {
    // The three requests about one symbol share this check, so an id below 1 throws before a
    // packet is begun.
    RequireArgument(symbolId >= 1, "symbolId");
    return BeginRequest(opcode).D(symbolId).Bytes();
  }
};

}  // namespace orvessa
