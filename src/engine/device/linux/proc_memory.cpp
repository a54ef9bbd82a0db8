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

 private:
  std::filesystem::path root;
};

}  // namespace

std::shared_ptr<Memory> MakeProcMemory(std::filesystem::path root) {
  return std::make_shared<ProcMemory>(std::move(root));
}

}  // namespace engine
