/*
 * Enciphers and deciphers packet bodies in place, eight bytes at a time and the rest singly, with
 * the same result as going byte by byte. Each direction has its own copy of the key, and both
 * copies start equal. After a body, a counter inside that direction's key advances by the body's
 * length; while the cipher is disabled, neither key moves.
 */
#include "protocol/game_packet_crypt.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>

#include "protocol/deployment.h"
#include "runtime/errors.h"

namespace orvessa {
namespace {

using Key = std::array<Byte, 16>;
using Word = std::uint64_t;

constexpr std::size_t CounterOffset = 8;

static_assert(std::endian::native == std::endian::little, "in a word, the byte before another is 8 bits below it");

// Each enciphered byte is the plain one XOR its key byte XOR the enciphered byte before it. This does eight at once.
template <bool Encrypt>
Word TransformWord(Word input, Word key, Word& previous) {
  constexpr Word InEveryByte = 0x0101010101010101;
  Word output = input ^ key;
  if constexpr (Encrypt) {
    // Three shifts give every byte the XOR of itself and all bytes below it: 1, 2, 4 become 1, 3,
    // 7. The multiplication then copies the previous enciphered byte into all eight.
    output ^= output << 8;
    output ^= output << 16;
    output ^= output << 32;
    output ^= previous * InEveryByte;
  } else {
    // Here the enciphered bytes are already known, so moving them up by one byte lines each up
    // with its successor.
    output ^= input << 8 | previous;
  }
  previous = (Encrypt ? output : input) >> 56;
  return output;
}

template <bool Encrypt>
void Transform(std::span<Byte> body, Key& key) {
  const auto halves = std::bit_cast<std::array<Word, 2>>(key);
  Word previous = 0;
  std::size_t at = 0;
  for (; at + sizeof(Word) <= body.size(); at += sizeof(Word)) {
    Word word;
    std::memcpy(&word, &body[at], sizeof word);
    word = TransformWord<Encrypt>(word, halves[at / sizeof(Word) % 2], previous);
    std::memcpy(&body[at], &word, sizeof word);
  }
  for (; at < body.size(); ++at) {
    const Byte input = body[at];
    body[at] = static_cast<Byte>(input ^ key[at % key.size()] ^ previous);
    previous = Encrypt ? body[at] : input;
  }
  // This comes after the body, which needs the old key throughout. The sum wraps at 32 bits:
  // 0xFFFFFFFE plus 5 gives 3.
  const auto counter = ReadLittle<std::uint32_t>(key, CounterOffset);
  WriteLittle(key, CounterOffset, static_cast<std::uint32_t>(counter + body.size()));
}

}  // namespace

GamePacketCrypt::GamePacketCrypt(ByteSpan prefix, bool enabled) : enabled(enabled) {
  if (prefix.size() != PrefixSize) throw ArgumentError("Expected game key prefix");
  std::ranges::copy(prefix, incoming.begin());
  std::ranges::copy(Deployment::Current().gameKeySuffix, incoming.begin() + PrefixSize);
  outgoing = incoming;
}

void GamePacketCrypt::EncryptInPlace(std::span<Byte> body) {
  if (enabled) Transform<true>(body, outgoing);
}

void GamePacketCrypt::DecryptInPlace(std::span<Byte> body) {
  if (enabled) Transform<false>(body, incoming);
}

}  // namespace orvessa
