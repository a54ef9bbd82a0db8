#pragma once

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// Contents of the first 20 bytes of a GLB file. Each reader applies its own rules to them.
struct GlbHeader {
  static constexpr std::size_t Size = 20, ChunkHeaderSize = 8;
  static constexpr std::uint32_t Magic = 0x46546C67, JsonChunk = 0x4E4F534A, BinaryChunk = 0x004E4942;

  // All false and zero for a file that is too short.
  explicit GlbHeader(ByteSpan file) {
    if (file.size() < Size) return;
    const auto word = [&](std::size_t at) { return ReadLittle<std::uint32_t>(file, at); };
    isVersion2 = word(0) == Magic && word(4) == 2;
    totalLength = word(8);
    jsonLength = word(12);
    beginsWithJson = word(16) == JsonChunk;
  }

  std::uint64_t JsonEnd() const { return Size + jsonLength; }

  bool isVersion2 = false, beginsWithJson = false;
  std::uint64_t totalLength = 0, jsonLength = 0;
};

}  // namespace orvessa
