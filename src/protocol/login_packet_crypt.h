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
  // The padding and the checksum stay behind the packet.
  Bytes Decrypt(ByteSpan cipher) override;

  static Bytes Blowfish(ByteSpan input, ByteSpan key, bool encrypt);

  // The server's first packet brings the key, so it travels under the deployment's fixed key and a rolling XOR.
  static Bytes DecodeInit(ByteSpan body);
  // The server's side of it. `packet` has at most 176 bytes; any seed will do.
  static Bytes EncodeInit(ByteSpan packet, std::uint32_t seed);

 private:
  runtime::Blowfish cipher;
};

}  // namespace orvessa
