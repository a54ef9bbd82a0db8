#pragma once

#include <array>

#include "protocol/packet_crypt.h"

namespace orvessa {

// The game server's cipher, the same on both sides: a rolling XOR whose key moves on by the length of each packet.
// So every packet of a direction must pass exactly once, in order.
class GamePacketCrypt final : public IInPlacePacketCrypt {
 public:
  static constexpr int PrefixSize = 8;

  // Unless it is enabled, bodies stay as they are.
  GamePacketCrypt(ByteSpan prefix, bool enabled);

  void EncryptInPlace(std::span<Byte> body) override;
  void DecryptInPlace(std::span<Byte> body) override;

 private:
  std::array<Byte, 16> incoming{};
  std::array<Byte, 16> outgoing{};
  bool enabled;
};

}  // namespace orvessa
