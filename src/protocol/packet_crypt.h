#pragma once

#include <span>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// The cipher of one connection. The two directions may run at the same time, each on one thread at a time.
class IPacketCrypt {
 public:
  virtual ~IPacketCrypt() = default;
  virtual Bytes Encrypt(ByteSpan plain) = 0;
  virtual Bytes Decrypt(ByteSpan cipher) = 0;
};

// A cipher that keeps the length, so that a connection needs no second buffer.
class IInPlacePacketCrypt : public IPacketCrypt {
 public:
  virtual void EncryptInPlace(std::span<Byte> body) = 0;
  virtual void DecryptInPlace(std::span<Byte> body) = 0;

  Bytes Encrypt(ByteSpan plain) final {
    Bytes body(plain.begin(), plain.end());
    EncryptInPlace(body);
    return body;
  }
  Bytes Decrypt(ByteSpan cipher) final {
    Bytes body(cipher.begin(), cipher.end());
    DecryptInPlace(body);
    return body;
  }
};

}  // namespace orvessa
