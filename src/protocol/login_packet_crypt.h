#pragma once

#include <cstdint>

#include "protocol/packet_crypt.h"
#include "runtime/crypto.h"

namespace orvessa {

// The login server's cipher: zero padding, a checksum, then Blowfish with little-endian words, block by block.
class LoginPacketCrypt final : public IPacketCrypt {
 public:
  static constexpr int KeySize = 16;
  static constexpr int InitSize = 184;

  explicit LoginPacketCrypt(ByteSpan dynamicKey);

  Bytes Encrypt(ByteSpan plain) override;
  // The result still has the padding and the checksum behind the packet.
  Bytes Decrypt(ByteSpan cipher) override;

  static Bytes Blowfish(ByteSpan input, ByteSpan key, bool encrypt);

  // Decodes the server's first packet. It contains the key, so it is encrypted with the deployment's fixed key and a
  // rolling XOR.
  static Bytes DecodeInit(ByteSpan body);
  // Encodes that packet, for the server. `packet` has at most 176 bytes; any seed will do.
  static Bytes EncodeInit(ByteSpan packet, std::uint32_t seed);

 private:
  runtime::Blowfish cipher;
};

}  // namespace orvessa
