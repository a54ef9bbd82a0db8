/*
 * Packs login and password into a fixed block of two halves and applies raw RSA to each half by
 * itself; decoding runs the same path with the private key. The modulus is first unscrambled by a
 * short list of steps, and scrambling walks that list from its end. Fields that are not filled
 * stay zero, which is how decoding finds where a text ends.
 */
#include "protocol/credential_cipher.h"

#include <algorithm>
#include <array>

#include "runtime/errors.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::size_t Half = CredentialCipher::ModulusSize;

struct Field {
  std::size_t offset, size;
};
// The head ends exactly at the end of the first half (78 + 50 = 128), and the tail takes the other
// 14 of at most 64 characters. Both halves thus begin with 78 zero bytes, which keeps each number
// below a 1024-bit modulus.
constexpr Field LoginHead{78, 50};
constexpr Field LoginTail{206, 14};
constexpr Field Password{220, CredentialCipher::MaxPasswordLength};

// The credentials before RSA. They leave nothing behind in memory.
class PlainBlock {
 public:
  ~PlainBlock() { Wipe(bytes); }

  void Put(Field field, std::string_view text) { std::ranges::copy(text.substr(0, field.size), &bytes[field.offset]); }
  // A text that fills its field has no zero byte behind it; find then returns npos, and substr
  // keeps the whole field.
  std::string_view Get(Field field) const {
    const std::string_view text(reinterpret_cast<const char*>(&bytes[field.offset]), field.size);
    return text.substr(0, text.find('\0'));
  }

  std::array<Byte, CredentialCipher::BlockSize> bytes{};
};

// A big-endian number may come without its leading zeros. One of 127 bytes goes to positions 1 to
// 127, and byte 0 stays zero.
void PutRightAligned(ByteSpan number, std::span<Byte> half) {
  if (number.size() > half.size()) throw DataError("RSA block size");
  std::ranges::copy(number, half.last(number.size()).begin());
}

// Each step undoes itself, so scrambling is the same steps backwards.
constexpr void (*UnscramblingSteps[])(Bytes&) = {
    [](Bytes& m) {
      // In each step the two ranges are disjoint, so the source is still unchanged when the step
      // is repeated.
      for (int i = 0; i < 64; ++i) m[64 + i] ^= m[i];
    },
    [](Bytes& m) {
      for (int i = 0; i < 4; ++i) m[13 + i] ^= m[52 + i];
    },
    [](Bytes& m) {
      for (int i = 0; i < 64; ++i) m[i] ^= m[64 + i];
    },
    [](Bytes& m) { std::swap_ranges(&m[0], &m[4], &m[77]); },
};

// The steps use fixed indexes up to 127, so the length must be checked before they run.
Bytes CopyOfModulus(ByteSpan modulus) {
  if (modulus.size() != Half) throw DataError("RSA modulus length");
  return Bytes(modulus.begin(), modulus.end());
}

}  // namespace

Bytes CredentialCipher::Encode(std::string_view login, std::string_view password, ByteSpan scrambledModulus) {
  Validate(password, MaxPasswordLength);
  Validate(login, MaxLoginLength);
  const std::string name = ToLower(login);
  PlainBlock plain;
  plain.Put(LoginHead, name);
  if (name.size() > LoginHead.size) plain.Put(LoginTail, std::string_view(name).substr(LoginHead.size));
  plain.Put(Password, password);

  // The bytes 01 00 01 are the public exponent 65537.
  const RsaKey key{Unscramble(scrambledModulus), {0x01, 0x00, 0x01}};
  Bytes block(BlockSize);
  for (const std::size_t at : {std::size_t{0}, Half}) {
    PutRightAligned(RsaRaw(key, ByteSpan(plain.bytes).subspan(at, Half)), std::span(block).subspan(at, Half));
  }
  return block;
}

CredentialCipher::Credentials CredentialCipher::Decode(ByteSpan block, const RsaPrivateKey& key) {
  if (block.size() != BlockSize) throw DataError("RSA block size");
  PlainBlock plain;
  for (const std::size_t at : {std::size_t{0}, Half}) {
    Bytes half = key.Raw(block.subspan(at, Half));
    PutRightAligned(half, std::span(plain.bytes).subspan(at, Half));
    Wipe(half);
  }
  return {std::string(plain.Get(LoginHead)).append(plain.Get(LoginTail)), Secret(plain.Get(Password))};
}

Bytes CredentialCipher::Unscramble(ByteSpan scrambledModulus) {
  Bytes modulus = CopyOfModulus(scrambledModulus);
  for (const auto step : UnscramblingSteps) step(modulus);
  return modulus;
}

Bytes CredentialCipher::Scramble(ByteSpan modulus) {
  Bytes scrambled = CopyOfModulus(modulus);
  std::for_each(std::rbegin(UnscramblingSteps), std::rend(UnscramblingSteps), [&](auto step) { step(scrambled); });
  return scrambled;
}

void CredentialCipher::Validate(std::string_view text, int maximum) {
  if (text.empty() || Length16(text) > maximum || Trim(text) != text) throw ArgumentError("Invalid credential length");
  // The range leaves one byte for each character, so the field sizes can count bytes.
  if (!std::ranges::all_of(text, [](Byte c) { return c >= '!' && c <= '~'; })) {
    throw ArgumentError("Only ASCII credentials supported by this protocol slice");
  }
}

}  // namespace orvessa
