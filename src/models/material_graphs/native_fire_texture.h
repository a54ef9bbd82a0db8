#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

struct NativeFireSpark {
  Byte type = 0, heat = 0, x = 0, y = 0, a = 0, b = 0, c = 0, d = 0;
  bool operator==(const NativeFireSpark&) const = default;
};

// The sparks of a burning texture, from the native body of its object. Every refusal is a DataError.
class NativeFireSeedReader {
 public:
  static constexpr int SparkBytes = 8, MaxSparks = 16'384;

  // `taggedCount` is the number of sparks according to the object's properties.
  NativeFireSeedReader(ByteSpan nativeBody, int taggedCount);

  int Count() const { return static_cast<int>(sparks.size()) / SparkBytes; }
  int ArrayOffset() const { return arrayOffset; }      // offset of their count in the body
  int RecordsOffset() const { return recordsOffset; }  // offset of the first spark
  NativeFireSpark Spark(int index) const;

 private:
  Bytes sparks;
  int arrayOffset = 0, recordsOffset = 0;
};

struct NativePaletteColor {
  Byte r = 0, g = 0, b = 0, a = 0;
  bool operator==(const NativePaletteColor&) const = default;
};

// The 256 colours of a palette, from the native body of its object.
class NativePaletteReader {
 public:
  static constexpr int Count = 256;

  explicit NativePaletteReader(ByteSpan nativeBody);

  NativePaletteColor Color(int index) const;
  const Bytes& RGBA() const { return rgba; }

 private:
  Bytes rgba;
};

// Random number generator that computes each word from the one 32 places away.
class NativeFireRandom {
 public:
  static constexpr int Words = 64;

  NativeFireRandom(std::span<const std::uint32_t> initialWords, int initialByteIndex);

  std::uint32_t NextWord();
  Byte NextByte() { return static_cast<Byte>(NextWord()); }
  int ByteIndex() const { return index; }  // offset of the current word, in bytes
  const std::array<std::uint32_t, Words>& State() const { return words; }

 private:
  std::array<std::uint32_t, Words> words{};
  int index;
};

// Tables for computing a fire texture. The caller provides the rounded sine and the random results.
class NativeFireTables {
 public:
  static constexpr int SineBytes = 256, RandomBytes = 512;

  NativeFireTables(ByteSpan roundedSineBytes, std::span<const std::int32_t> coreRandomResults);

  // Indices wrap around at 256.
  Byte Sine(int at) const { return sine[static_cast<Byte>(at)]; }
  Byte ShiftedSineByte(int at) const { return Sine(at) ^ 0x80; }
  Byte BoostedSine(int at) const;
  const std::array<Byte, RandomBytes>& Random() const { return random; }
  std::array<std::uint32_t, NativeFireRandom::Words> InitialRandomWords() const;
  NativeFireRandom CreateRandom() const { return {InitialRandomWords(), 0}; }

 private:
  std::array<Byte, SineBytes> sine{};
  std::array<Byte, RandomBytes> random{};
};

}  // namespace orvessa
