#pragma once

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// Bare LZ4 blocks: no frame and no check sum. Any thread.
struct TextureBankLz4 {
  static constexpr std::size_t Bound(std::size_t length) { return length + length / 255 + 16; }

  // `target` must have room for Bound. Returns the number of bytes written; the same input always gives the same block.
  static std::size_t Compress(ByteSpan source, std::span<Byte> target);
  // DataError unless the block fills the target exactly.
  static void Decompress(ByteSpan block, std::span<Byte> target);
};

}  // namespace orvessa
