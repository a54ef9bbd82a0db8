#include <malloc.h>

#include "engine/device/linux/linux_services.h"
#include "engine/device/linux/system_files.h"
#include "engine/device/memory.h"

namespace engine {
namespace {

constexpr int LowShare = 20;  // memory is low when less than a twentieth is left

class ProcMemory final : public Memory {
 public:
  explicit ProcMemory(std::filesystem::path root) : root(std::move(root)) {}

  std::optional<MemoryFigures> Figures() override {
    const std::string system = ReadSystemFile(root / "proc/meminfo");
    const auto total = BytesOfLine(system, "MemTotal"), available = BytesOfLine(system, "MemAvailable");
    const auto resident = BytesOfLine(ReadSystemFile(root / "proc/self/status"), "VmRSS");
    if (!total || !available || !resident) return {};
    const struct mallinfo2 heap = mallinfo2();
    return MemoryFigures{.total = *total,
                         .available = *available,
                         .lowThreshold = *total / LowShare,
                         .nativeHeap = std::int64_t(heap.uordblks + heap.hblkhd),
                         .resident = *resident,
                         .low = *available < *total / LowShare};
  }

  void GiveBack() override { malloc_trim(0); }

 private:
  std::filesystem::path root;
};

}  // namespace

std::shared_ptr<Memory> MakeProcMemory(std::filesystem::path root) {
  return std::make_shared<ProcMemory>(std::move(root));
}

// By default the C library raises its threshold for heap blocks whenever a large block is freed. Loading a world then
// leaves holes in the heap that are never filled. Free memory at the end of the heap is kept, because a frame soon
// needs it again. Threads share heaps, because each heap would have holes of its own.
void ReturnLargeBlocks() {
  constexpr int LargeBlock = 256 << 10, KeptAtTheEnd = 8 << 20, Heaps = 2;
  mallopt(M_MMAP_THRESHOLD, LargeBlock);
  mallopt(M_TRIM_THRESHOLD, KeptAtTheEnd);
  mallopt(M_ARENA_MAX, Heaps);
}

}  // namespace engine
