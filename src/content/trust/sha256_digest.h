#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/crypto.h"

namespace orvessa {

// True for the only valid text form of a digest: 64 lower-case hexadecimal digits.
bool IsHash(std::string_view text);

// Fills `bytes` from twice as many lower-case hexadecimal digits; false for every other text.
bool ParseLowerHex(std::string_view hex, std::span<Byte> bytes);

// A digest as a small value that can be compared and hashed without converting to text.
struct Sha256Digest {
  Hash256 bytes{};

  static Sha256Digest From(ByteSpan digest);
  static std::optional<Sha256Digest> TryParse(std::string_view hex);
  bool Matches(std::string_view hex) const { return TryParse(hex) == *this; }
  std::string Hex() const;
  friend bool operator==(const Sha256Digest&, const Sha256Digest&) = default;

  struct Hasher {
    std::size_t operator()(const Sha256Digest& digest) const noexcept;
  };
};

class FastSha256 {
 public:
  FastSha256() { Reset(); }
  void Reset() { state.emplace(); }
  void Append(ByteSpan data) { Running().Add(data); }
  Sha256Digest Finish();

  static Sha256Digest Hash(ByteSpan data) { return {Sha256::Of(data)}; }

 private:
  Sha256& Running();

  std::optional<Sha256> state;  // none after Finish
};

}  // namespace orvessa
