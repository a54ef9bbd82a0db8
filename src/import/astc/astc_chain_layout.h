#pragma once

#include <algorithm>
#include <cstdint>

namespace orvessa {

// The levels of an ASTC texture in one block of bytes: the largest first, without headers.
struct ASTCChainLayout {
  static constexpr int BlockBytes = 16, FileHeaderBytes = 16;
  // Smallest length of the shorter edge when levels are left out.
  static constexpr int MinimumReducedEdge = 64;

  // A range of consecutive levels.
  struct Tail {
    std::int64_t offset = 0, length = 0;
    bool operator==(const Tail&) const = default;
  };

  static int Side(int side, int level) { return level < 31 ? std::max(1, side >> level) : 1; }
  static std::int64_t LevelBytes(int width, int height, int block);
  // Size of the levels from `start` on.
  static std::int64_t ChainBytes(int width, int height, int block, int mipCount, int start);
  // Returns how many of the largest levels to leave out when `skip` are requested.
  static int ReducedStart(int width, int height, int mipCount, int skip, int minimumEdge = MinimumReducedEdge);
};

}  // namespace orvessa
