/*
 * Decodes the native bodies of fire textures and palettes and supplies the tables and random
 * numbers for computing a fire texture. Fields of a fire body have no fixed offsets, so a cursor
 * must pass over everything before the sparks in exact order. Both body readers demand that the
 * data ends precisely where expected, which exposes a misread layout. The tables turn given random
 * results into the starting state of the generator.
 */
#include "models/material_graphs/native_fire_texture.h"

#include <algorithm>
#include <cstdlib>

#include "content/byte_sizes.h"
#include "models/material_graphs/native_compact.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

// Also bounds a single string and the data of a single mip.
constexpr std::int64_t MaxBody = Mebibyte;
constexpr const char* Truncated = "Truncated native Fire field";

// Reads a native body from its start.
class NativeFields {
 public:
  // Keeps only a view, so the body must outlive this object.
  explicit NativeFields(ByteSpan body) : body(body) {}

  int Position() const { return static_cast<int>(at); }
  std::size_t Left() const { return body.size() - at; }

  // `count` must not be negative; the callers pass constants, checked counts or absolute lengths.
  // It is compared with what is left, so that no sum can overflow.
  ByteSpan Take(std::int64_t count) {
    Demand(count <= std::ssize(body) - static_cast<std::int64_t>(at), Truncated);
    const ByteSpan taken = body.subspan(at, count);
    at += count;
    return taken;
  }

  std::int64_t Compact() {
    constexpr std::int64_t Limit = std::int64_t{1} << 31;
    constexpr const char* Overflow = "Compact native value overflows";
    const NativeCompact number = NativeCompact::Read(body.subspan(at), Truncated, Overflow);
    // Allows exactly the range of a signed 32-bit integer: a magnitude of 2147483648 passes only
    // with a minus sign.
    Demand(number.magnitude < Limit + number.isNegative, Overflow);
    at += number.size;
    return number.Value();
  }

  int Count(int most) {
    const std::int64_t count = Compact();
    Demand(count >= 0 && count <= most, "Invalid native Fire array count");
    return static_cast<int>(count);
  }

  // A negative length counts characters of two bytes.
  void SkipString() {
    // A length of -5 means five characters of two bytes, so ten bytes are taken and the last two
    // must be zero.
    const std::int64_t length = Compact(), width = length < 0 ? 2 : 1, bytes = std::abs(length) * width;
    Demand(bytes <= MaxBody, "Native Fire string exceeds bound");
    const ByteSpan text = Take(bytes);
    // A length of 0 has no terminator at all, and the test for it must come first because `last`
    // needs that many bytes.
    Demand(text.empty() || std::ranges::all_of(text.last(width), [](Byte byte) { return byte == 0; }),
           "Unterminated native Fire string");
  }

 private:
  const ByteSpan body;
  std::size_t at = 0;
};

// Keeps nothing of the mip, but checks it, since a wrong size here reveals that the cursor has
// lost its place.
void SkipMip(NativeFields& fields) {
  constexpr std::uint32_t MaxSide = 16'384;
  constexpr Byte MaxSideBits = 14;
  constexpr int WidthField = 0, HeightField = 4, WidthBits = 8, HeightBits = 9, SizeBytes = 10, LinkBytes = 4;
  fields.Take(LinkBytes);
  fields.Take(fields.Count(MaxBody));
  const ByteSpan size = fields.Take(SizeBytes);
  for (const int field : {WidthField, HeightField}) {
    const auto side = ReadLittle<std::uint32_t>(size, field);
    Demand(side >= 1 && side <= MaxSide, "Unsupported native Fire mip dimensions");
  }
  Demand(size[WidthBits] <= MaxSideBits && size[HeightBits] <= MaxSideBits, "Unsupported native Fire mip dimensions");
}

}  // namespace

NativeFireSeedReader::NativeFireSeedReader(ByteSpan nativeBody, int taggedCount) {
  constexpr int LeadingBytes = 92, ReservedBytes = 4, MaxNames = 256, MaxMips = 32;
  // Bounding the count first keeps the later products small, at most 131072 bytes.
  Demand(std::ssize(nativeBody) <= MaxBody && taggedCount >= 0 && taggedCount <= MaxSparks,
         "Invalid native Fire input bound");
  NativeFields fields(nativeBody);
  fields.Take(LeadingBytes);
  // Each group is a string followed by a counted list of strings. The loop heads read each count
  // once, before the items it belongs to.
  for (int groups = fields.Count(MaxNames); groups > 0; --groups) {
    fields.SkipString();
    for (int names = fields.Count(MaxNames); names > 0; --names) fields.SkipString();
  }
  fields.SkipString();
  fields.Take(ReservedBytes);
  for (int mips = fields.Count(MaxMips); mips > 0; --mips) SkipMip(fields);

  // Has to be noted before Count moves the cursor past the number.
  arrayOffset = fields.Position();
  Demand(fields.Count(MaxSparks) == taggedCount, "Native Fire count differs from tagged NumSparks");
  recordsOffset = fields.Position();
  // The sparks must fill the rest of the body exactly: three sparks need 24 bytes, no more and no
  // fewer.
  Demand(fields.Left() == std::size_t(taggedCount) * SparkBytes, "Truncated native sparks or unexpected trailer");
  sparks = ToBytes(fields.Take(std::int64_t{taggedCount} * SparkBytes));
}

// Sparks stay packed and are cut out on demand; spark 2 starts at byte 16.
NativeFireSpark NativeFireSeedReader::Spark(int index) const {
  if (index < 0 || index >= Count()) throw RangeError("There is no such spark", "index");
  const Byte* spark = &sparks[std::size_t(index) * SparkBytes];
  return {spark[0], spark[1], spark[2], spark[3], spark[4], spark[5], spark[6], spark[7]};
}

NativePaletteReader::NativePaletteReader(ByteSpan nativeBody) {
  constexpr std::size_t ColorBytes = 4 * Count;
  constexpr const char* BadCount = "Truncated/overflowing palette count";
  // The size test comes first so that the first byte exists. The sign bit must be clear because
  // only the magnitude is compared below.
  Demand(nativeBody.size() > ColorBytes && nativeBody.size() <= ColorBytes + NativeCompact::MostBytes &&
             (nativeBody[0] & 0x80) == 0,
         "Invalid UE1/UE2 palette native boundary");
  const NativeCompact count = NativeCompact::Read(nativeBody, BadCount, BadCount);
  // A count of 256 is stored as 0x40 0x04, which makes a body of 1026 bytes. The equality ensures
  // that the colours begin right after the count.
  Demand(count.magnitude == Count && count.size + ColorBytes == nativeBody.size(),
         "Palette requires exactly 256 RGBA entries and no trailer");
  rgba = ToBytes(nativeBody.last(ColorBytes));
}

NativePaletteColor NativePaletteReader::Color(int index) const {
  if (index < 0 || index >= Count) throw RangeError("A palette has 256 colours", "index");
  const Byte* color = &rgba[std::size_t(index) * 4];
  return {color[0], color[1], color[2], color[3]};
}

// The index counts bytes but must fall on a word, so it is a multiple of 4 from 0 to 252.
NativeFireRandom::NativeFireRandom(std::span<const std::uint32_t> initialWords, int initialByteIndex)
    : index(initialByteIndex) {
  if (initialWords.size() != words.size())
    throw ArgumentError("Native Fire random state requires 64 words", "initialWords");
  if (index < 0 || index >= 4 * Words || index % 4 != 0)
    throw RangeError("The index is that of a word's first byte", "initialByteIndex");
  std::ranges::copy(initialWords, words.begin());
}

std::uint32_t NativeFireRandom::NextWord() {
  // Flipping the bit worth 32 picks the word half the ring away. From index 0 this returns word
  // 32, moves the index to 4 and mixes the result into word 1; the next call returns word 33 and
  // changes word 2.
  const std::uint32_t word = words[(index / 4) ^ (Words / 2)];
  index = (index + 4) % (4 * Words);
  words[index / 4] ^= word;
  return word;
}

NativeFireTables::NativeFireTables(ByteSpan roundedSineBytes, std::span<const std::int32_t> coreRandomResults) {
  if (roundedSineBytes.size() != sine.size())
    throw ArgumentError("Exactly 256 original rounded sine bytes required", "roundedSineBytes");
  if (coreRandomResults.size() != random.size())
    throw ArgumentError("Exactly 512 explicit Core random results required", "coreRandomResults");
  std::ranges::copy(roundedSineBytes, sine.begin());
  // Only the low byte of each result is kept, so 0x1234 becomes 0x34 and -1 becomes 255.
  std::ranges::transform(coreRandomResults, random.begin(),
                         [](std::int32_t result) { return static_cast<Byte>(result); });
}

Byte NativeFireTables::BoostedSine(int at) const {
  constexpr int Boost = 32;
  // The sum is formed as an int and capped, so 240 gives 255 and does not wrap to 16.
  return static_cast<Byte>(std::min(0xFF, Sine(at) + Boost));
}

std::array<std::uint32_t, NativeFireRandom::Words> NativeFireTables::InitialRandomWords() const {
  std::array<std::uint32_t, NativeFireRandom::Words> words{};
  // Uses the first 256 of the 512 random bytes, four per word with the lowest first: 1, 2, 3, 4
  // become 0x04030201.
  for (std::size_t i = 0; i < words.size(); ++i) words[i] = ReadLittle<std::uint32_t>(random, 4 * i);
  return words;
}

}  // namespace orvessa
