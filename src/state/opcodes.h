#pragma once

#include "protocol/wire_packet.h"

namespace orvessa {

// An extended opcode and a plain one never have the same key, so one switch can tell all packets apart.
constexpr int Extended(int subOpcode) { return 0x10000 | subOpcode; }

// The key of a server packet, to compare with the opcodes of a feature. -1 for an empty packet.
inline int PacketKey(ByteSpan packet) {
  const int subOpcode = WirePacket::ExtendedOpcode(packet);
  return subOpcode >= 0 ? Extended(subOpcode) : WirePacket::Opcode(packet);
}

}  // namespace orvessa
