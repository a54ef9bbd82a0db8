#pragma once

#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/crypto.h"

namespace orvessa {

// The RSA block that carries login and password to the login server, whose 1024-bit modulus arrives scrambled.
class CredentialCipher {
 public:
  static constexpr int MaxLoginLength = 64;
  static constexpr int MaxPasswordLength = 16;
  static constexpr int ModulusSize = 128;
  static constexpr int BlockSize = 2 * ModulusSize;

  struct Credentials {
    std::string login;
    Secret password;
  };

  static Bytes Encode(std::string_view login, std::string_view password, ByteSpan scrambledModulus);
  static Bytes Unscramble(ByteSpan scrambledModulus);
  // ArgumentError unless the text is 1 to `maximum` printable ASCII characters, none of them a space.
  static void Validate(std::string_view text, int maximum);

  // These are used by the server.
  static Credentials Decode(ByteSpan block, const RsaPrivateKey& key);
  static Bytes Scramble(ByteSpan modulus);
};

}  // namespace orvessa
