/*
 * Converts SHA-256 digests between bytes and their single accepted text form, and ends a running
 * hash so that it cannot be used by mistake afterwards.
 */
#include "content/trust/sha256_digest.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "runtime/errors.h"

namespace orvessa {
namespace {

// A bit that no digit value from 0 to 15 uses. It survives being combined with them, so one test
// after the loop finds a bad character anywhere.
constexpr Byte NoDigit = 0x10;
constexpr auto DigitValues = [] {
  std::array<Byte, 256> values{};
  values.fill(NoDigit);
  for (Byte value = 0; value < 16; ++value) values[static_cast<Byte>("0123456789abcdef"[value])] = value;
  return values;
}();

}  // namespace

// For "af" the byte is 10 * 16 + 15 = 175. The output is written even when the text turns out to
// be bad, so callers must discard it on false.
bool ParseLowerHex(std::string_view hex, std::span<Byte> bytes) {
  if (hex.size() != 2 * bytes.size()) return false;
  Byte seen = 0;
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    const Byte high = DigitValues[static_cast<Byte>(hex[2 * i])];
    const Byte low = DigitValues[static_cast<Byte>(hex[2 * i + 1])];
    seen |= high | low;
    bytes[i] = static_cast<Byte>(high << 4 | low);
  }
  return (seen & NoDigit) == 0;
}

bool IsHash(std::string_view text) { return Sha256Digest::TryParse(text).has_value(); }

Sha256Digest Sha256Digest::From(ByteSpan digest) {
  Sha256Digest value;
  if (digest.size() != value.bytes.size()) throw ArgumentError("SHA-256 digest");
  std::ranges::copy(digest, value.bytes.begin());
  return value;
}

std::optional<Sha256Digest> Sha256Digest::TryParse(std::string_view hex) {
  Sha256Digest value;
  if (!ParseLowerHex(hex, value.bytes)) return std::nullopt;
  return value;
}

std::string Sha256Digest::Hex() const { return runtime::Hex(bytes); }

// The leading bytes of a digest are already well spread, so they serve as the hash. Their value
// depends on the machine's byte order and must not be stored.
std::size_t Sha256Digest::Hasher::operator()(const Sha256Digest& digest) const noexcept {
  std::size_t word;
  std::memcpy(&word, digest.bytes.data(), sizeof word);
  return word;
}

Sha256Digest FastSha256::Finish() {
  const Sha256Digest digest{Running().Finish()};
  // From here Append and a second Finish throw until Reset starts a new hash.
  state.reset();
  return digest;
}

Sha256& FastSha256::Running() {
  if (!state) throw InvalidOperationError("SHA-256 already finished");
  return *state;
}

}  // namespace orvessa
