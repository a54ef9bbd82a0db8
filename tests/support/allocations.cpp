#include "support/allocations.h"

#include <cstdlib>
#include <new>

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
#else
void* operator new(std::size_t size) {
  Note(size);
  if (void* block = std::malloc(size ? size : 1)) return block;
  throw std::bad_alloc();
}
void operator delete(void* block) noexcept { std::free(block); }
void operator delete(void* block, std::size_t) noexcept { std::free(block); }
#endif

namespace support {

Allocations::Allocations() : countBefore(count), bytesBefore(bytes) {}
std::int64_t Allocations::Count() const { return count - countBefore; }
std::int64_t Allocations::Bytes() const { return bytes - bytesBefore; }

}  // namespace support
