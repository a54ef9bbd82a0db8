#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <span>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// Reads parts of a packet without decoding it. No function throws, however short the packet is.
class WirePacket {
 public:
  // A 16-bit sub-opcode follows these two.
  static constexpr int ServerExtended = 0xFE;
  static constexpr int ClientExtended = 0xD0;

  // -1 for an empty packet.
  static int Opcode(ByteSpan packet) { return packet.empty() ? -1 : packet[0]; }

  // -1 unless it is an extended packet of the server.
  static int ExtendedOpcode(ByteSpan packet) {
    return packet.size() >= 3 && packet[0] == ServerExtended ? packet[1] | packet[2] << 8 : -1;
  }

  static bool Any(ByteSpan packet, std::span<const Byte> opcodes) {
    return std::find(opcodes.begin(), opcodes.end(), Opcode(packet)) != opcodes.end();
  }

  static bool AnyExtended(ByteSpan packet, std::span<const std::uint16_t> extended) {
    return std::find(extended.begin(), extended.end(), ExtendedOpcode(packet)) != extended.end();
  }

  // True when the tables of a store contain the packet. Extended packets are looked up in the second table only.
  static bool Handles(ByteSpan packet, std::span<const Byte> opcodes, std::span<const std::uint16_t> extended = {}) {
    return Opcode(packet) == ServerExtended ? AnyExtended(packet, extended) : Any(packet, opcodes);
  }

  // 0 when the packet has no four bytes there.
  static std::int32_t Int32At(ByteSpan packet, int offset) {
    std::int32_t value = 0;
    if (offset >= 0 && offset + sizeof value <= packet.size()) std::memcpy(&value, &packet[offset], sizeof value);
    return value;
  }
};

}  // namespace orvessa
