#include "runtime/buffers.h"

#include <algorithm>
#include <array>
#include <bit>

namespace runtime {
namespace {

constexpr std::size_t PoolLimit = 64 << 20, SmallestBlock = 64;
// Anything larger is allocated at its own size and not kept: rounding it up would waste megabytes.
constexpr std::size_t LargestBlock = 16 << 20;

// Blocks have sizes that are powers of two; there is a shelf for each.
struct Pool {
  std::mutex gate;
  std::array<std::vector<Buffer>, std::bit_width(LargestBlock)> shelves;
  std::size_t kept = 0;

  std::vector<Buffer>& ShelfOf(std::size_t size) { return shelves[std::size_t(std::countr_zero(size))]; }
};

Pool& ThePool() {
  static auto& pool = *new Pool;
  return pool;
}

Buffer TakeBlock(std::size_t size) {
  if (size > LargestBlock) return Buffer(size);
  size = std::bit_ceil(std::max(size, SmallestBlock));
  Pool& pool = ThePool();
  {
    std::lock_guard lock(pool.gate);
    if (auto& shelf = pool.ShelfOf(size); !shelf.empty()) {
      Buffer block = std::move(shelf.back());
      shelf.pop_back();
      pool.kept -= size;
      return block;
    }
  }
  return Buffer(size);
}

}  // namespace

PooledBuffer RentBuffer(std::size_t size) {
  PooledBuffer buffer;
  buffer.block = TakeBlock(size);
  buffer.length = size;
  return buffer;
}

PooledBuffer::~PooledBuffer() {
  if (block.empty() || block.size() > LargestBlock) return;
  Pool& pool = ThePool();
  std::lock_guard lock(pool.gate);
  if (pool.kept + block.size() > PoolLimit) return;
  pool.kept += block.size();
  pool.ShelfOf(block.size()).push_back(std::move(block));
}

std::size_t PooledBytes() {
  std::lock_guard lock(ThePool().gate);
  return ThePool().kept;
}

void EmptyBufferPool() {
  Pool& pool = ThePool();
  std::lock_guard lock(pool.gate);
  pool.shelves = {};
  pool.kept = 0;
}

}  // namespace runtime
