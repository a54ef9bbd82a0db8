/*
 * Rents byte buffers from a process-wide shelf and puts them back through the deleter of the
 * shared pointer, so a renter has nothing to call. The shelf is sorted by capacity: Take searches
 * it for the smallest fit, Put inserts in order and drops the shortest while a limit is exceeded.
 * One mutex guards the list, its limits and the retained bytes, which must match the capacities in
 * the list.
 */
#include "import/pacing/glb_read_buffers.h"

#include <algorithm>
#include <mutex>

#include "content/local/local_asset_reader.h"
#include "measure/game_performance.h"
#include "runtime/process_wide.h"

namespace orvessa {
namespace {

struct Limits {
  int upToMegabytes;
  std::size_t bytes, buffers;
};

// Ascending, as the search in SizeFor needs; the last bound catches every larger device. 6000
// megabytes select 64 MiB and 8 buffers.
constexpr Limits Tiers[] = {{4096, 32 * Mebibyte, 4}, {6144, 64 * Mebibyte, 8}, {INT32_MAX, 96 * Mebibyte, 8}};

class Shelf {
 public:
  // Empty when none fits without wasting too much.
  Bytes Take(std::size_t bytes) {
    const std::lock_guard lock(gate);
    const auto found = std::ranges::lower_bound(free, bytes, {}, &Bytes::capacity);
    // A request for 3 MiB accepts at most 7 MiB.
    if (found == free.end() || found->capacity() > 2 * bytes + GlbReadBuffers::Granularity) return {};
    Bytes taken = std::move(*found);
    free.erase(found);
    retained -= taken.capacity();
    return taken;
  }

  void Put(Bytes buffer) {
    const std::lock_guard lock(gate);
    retained += buffer.capacity();
    const auto place = std::ranges::upper_bound(free, buffer.capacity(), {}, &Bytes::capacity);
    free.insert(place, std::move(buffer));
    // Ends at the latest with an empty list, where `retained` is 0.
    while (free.size() > limits.buffers || retained > limits.bytes) {
      retained -= free.front().capacity();
      free.erase(free.begin());
    }
  }

  std::mutex gate;
  Limits limits = Tiers[0];
  std::vector<Bytes> free;  // the shortest first
  std::size_t retained = 0;
};

}  // namespace

std::shared_ptr<Bytes> GlbReadBuffers::Rent(std::size_t bytes) {
  if (bytes == 0) throw RangeError("A read buffer cannot be empty", "bytes");
  if (bytes < MinimumPooledBytes) return std::make_shared<Bytes>(bytes);
  Bytes buffer = ProcessWide<Shelf>().Take(bytes);
  // A capacity of zero means that the shelf had none. A new buffer is rounded up to whole MiB, 2.5
  // to 3, so that later requests of similar size can reuse it. The counter is posted because Rent
  // may run on any thread.
  if (buffer.capacity() > 0)
    MainThread::Post([] { GamePerformance::Increment("Import.GlbBufferReuse"); });
  else
    buffer.reserve((bytes + Granularity - 1) / Granularity * Granularity);
  buffer.resize(bytes);
  return {new Bytes(std::move(buffer)), [](Bytes* rented) {
            ProcessWide<Shelf>().Put(std::move(*rented));
            delete rented;
          }};
}

Task<SharedBytes> GlbReadBuffers::ReadVerified(std::string root, DeclaredFile file, CancelToken token) {
  std::shared_ptr<Bytes> buffer;
  // The captured `buffer` lives in the coroutine's frame, so the reference stays valid while the
  // read is awaited.
  const auto rent = [&buffer](std::size_t bytes) -> std::span<Byte> { return *(buffer = Rent(bytes)); };
  co_await LocalAssetReader::ReadVerifiedInto(std::move(root), std::move(file), rent, token, /*trustLedger=*/true);
  co_return buffer;
}

void GlbReadBuffers::SizeFor(int deviceMegabytes) {
  Shelf& shelf = ProcessWide<Shelf>();
  const std::lock_guard lock(shelf.gate);
  shelf.limits = *std::ranges::lower_bound(Tiers, deviceMegabytes, {}, &Limits::upToMegabytes);
}

int GlbReadBuffers::RetainedBuffers() {
  Shelf& shelf = ProcessWide<Shelf>();
  const std::lock_guard lock(shelf.gate);
  return static_cast<int>(shelf.free.size());
}

void GlbReadBuffers::Clear() {
  Shelf& shelf = ProcessWide<Shelf>();
  const std::lock_guard lock(shelf.gate);
  shelf.free.clear();
  shelf.retained = 0;
}

}  // namespace orvessa
