/*
 * Computes the byte sizes of ASTC levels and chains, and how many large levels a reduced texture
 * can leave out.
 */
#include "import/astc/astc_chain_layout.h"

#include "measure/base.h"
#include "runtime/errors.h"

namespace orvessa {

std::int64_t ASTCChainLayout::LevelBytes(int width, int height, int block) {
  if (width < 1 || height < 1 || block < 4 || block > 12) throw RangeError("No such ASTC level", "block");
  // Rounds up, as a partly covered block takes full space: 100 x 50 with block 6 has 17 * 9
  // blocks, or 2448 bytes.
  const auto blocks = [block](std::int64_t side) { return (side + block - 1) / block; };
  return blocks(width) * blocks(height) * BlockBytes;
}

std::int64_t ASTCChainLayout::ChainBytes(int width, int height, int block, int mipCount, int start) {
  if (start < 0 || start >= mipCount) throw RangeError("The chain has no such level", "start");
  std::int64_t bytes = 0;
  for (int level = start; level < mipCount; ++level)
    bytes += LevelBytes(Side(width, level), Side(height, level), block);
  return bytes;
}

int ASTCChainLayout::ReducedStart(int width, int height, int mipCount, int skip, int minimumEdge) {
  // For 256 x 128, a skip of 3 and a minimum of 64 this ends at 1, since level 2 has a shorter
  // edge of 32.
  int start = 0;
  while (start < skip && start + 1 < mipCount && Side(std::min(width, height), start + 1) >= minimumEdge) ++start;
  return start;
}

}  // namespace orvessa
