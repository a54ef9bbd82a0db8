#include "support/engine/own_allocations.h"

#if __has_feature(address_sanitizer)
#include <dlfcn.h>
#include <link.h>
#include <sanitizer/allocator_interface.h>
#include <sanitizer/asan_interface.h>
#endif

#include <string_view>

namespace engine {
namespace {

thread_local int counters = 0;
thread_local std::int64_t foreign = 0;

// Blocks of C libraries are counted only under a sanitizer. The address sanitizer also knows who requested each block.
#if __has_feature(address_sanitizer)
void Note(const volatile void* block, std::size_t) {
  if (counters == 0) return;
  void* calls[2]{};
  int thread = 0;
  __asan_get_alloc_stack(const_cast<void*>(block), calls, 2, &thread);
  // Not dladdr: that also searches the symbols, which costs seconds while the driver compiles a shader.
  dl_find_object caller{};
  if (_dl_find_object(calls[1], &caller) != 0) return;
  for (const std::string_view driver : {"_dri.so", "libgallium", "libEGL", "libLLVM"})
    foreign += std::string_view(caller.dlfo_link_map->l_name).find(driver) != std::string_view::npos;
}

[[maybe_unused]] const int hooked = __sanitizer_install_malloc_and_free_hooks(Note, [](const volatile void*) {});
#endif

}  // namespace

OwnAllocations::OwnAllocations() : foreignBefore(foreign) { ++counters; }
OwnAllocations::~OwnAllocations() { --counters; }
std::int64_t OwnAllocations::Count() const { return all.Count() - (foreign - foreignBefore); }

}  // namespace engine
