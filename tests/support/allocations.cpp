#include "support/allocations.h"

#include <malloc.h>

#include <atomic>
#include <cstdlib>
#include <new>

#include "support/live_bytes.h"

namespace {
thread_local std::int64_t count = 0, bytes = 0;

void Note(std::size_t size) {
  ++count;
  bytes += std::int64_t(size);
}
}  // namespace

#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
#include <sanitizer/allocator_interface.h>

// The sanitizers own the allocator, and tell us about every block: also about those of C libraries.
[[maybe_unused]] static const int hooked = __sanitizer_install_malloc_and_free_hooks(
    [](const volatile void*, std::size_t size) { Note(size); }, [](const volatile void*) {});

std::int64_t support::OwnLiveBytes() { return 0; }
#else
namespace {

// Live bytes of one thread, written by that thread alone. A tally outlives its thread, because other threads may free
// the blocks that it leaves behind.
struct Tally {
  std::atomic<std::int64_t> live;
  Tally* next;
};
std::atomic<Tally*> tallies;

void AddLive(std::int64_t size) {
  thread_local Tally* mine = nullptr;
  if (!mine) {
    mine = new (std::malloc(sizeof(Tally))) Tally{0, tallies};
    while (!tallies.compare_exchange_weak(mine->next, mine)) {
    }
  }
  mine->live.store(mine->live.load(std::memory_order_relaxed) + size, std::memory_order_relaxed);
}

void Free(void* block) {
  AddLive(-std::int64_t(malloc_usable_size(block)));
  std::free(block);
}

}  // namespace

void* operator new(std::size_t size) {
  Note(size);
  void* block = std::malloc(size ? size : 1);
  if (!block) throw std::bad_alloc();
  AddLive(std::int64_t(malloc_usable_size(block)));
  return block;
}
void operator delete(void* block) noexcept { Free(block); }
void operator delete(void* block, std::size_t) noexcept { Free(block); }

std::int64_t support::OwnLiveBytes() {
  std::int64_t sum = 0;
  for (const Tally* tally = tallies; tally; tally = tally->next) sum += tally->live;
  return sum;
}
#endif

namespace support {

Allocations::Allocations() : countBefore(count), bytesBefore(bytes) {}
std::int64_t Allocations::Count() const { return count - countBefore; }
std::int64_t Allocations::Bytes() const { return bytes - bytesBefore; }

}  // namespace support
