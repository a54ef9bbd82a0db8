/*
 * Takes an image through a chain slot, a byte reservation, its read and its upload, in that order.
 * The slot and the reservation are locals of Run, so both are held until the upload ends and are
 * given back on an exception too. The limits and counts are one process-wide object without a
 * lock, which is why Run insists on the main thread.
 */
#include "import/pacing/astc_image_read_queue.h"

#include <algorithm>
#include <list>

#include "import/pacing/world_load_gate.h"
#include "runtime/process_wide.h"

namespace orvessa {
namespace {

class Reservation;

struct Limits {
  WorldLoadGate bufferSlots{ASTCImageReadQueue::MaximumBufferedChains};
  std::list<Reservation*> waiting;
  ASTCImageReadQueue::Counts counts;
};

// A place in the queue for memory, and later the reserved bytes. A large request at the head delays those behind it.
class Reservation {
 public:
  Reservation(Limits& limits, std::int64_t bytes) : limits(limits), bytes(bytes) {
    limits.waiting.push_back(this);
    Grant();
  }
  Reservation(const Reservation&) = delete;

  // A request that was not granted, for example after a cancellation, returns no bytes but leaves
  // the queue. Either way the next ones may now fit.
  ~Reservation() {
    if (granted.IsCompleted()) limits.counts.reservedBytes -= bytes;
    limits.waiting.remove(this);
    Grant();
  }

  Task<> Granted() const { return granted.Task(); }

 private:
  void Grant() {
    ASTCImageReadQueue::Counts& counts = limits.counts;
    while (!limits.waiting.empty()) {
      const Reservation& first = *limits.waiting.front();
      // With 40 of 64 MiB reserved, a head of 30 MiB waits, and so does a request of 5 MiB behind
      // it.
      if (first.bytes > ASTCImageReadQueue::MaximumReservedBytes - counts.reservedBytes) return;
      limits.waiting.pop_front();
      counts.peakBytes = std::max(counts.peakBytes, counts.reservedBytes += first.bytes);
      first.granted.SetResult();
    }
  }

  Limits& limits;
  const std::int64_t bytes;
  TaskSource<> granted;
};

}  // namespace

ASTCImageReadQueue::Counts ASTCImageReadQueue::State() {
  const Limits& limits = ProcessWide<Limits>();
  Counts counts = limits.counts;
  counts.chains = MaximumBufferedChains - limits.bufferSlots.Available();
  return counts;
}

Task<Owned<Texture>> ASTCImageReadQueue::Run(std::int64_t reservation, Read read, TextureOptions options,
                                             SharedBoost boost, CancelToken token) {
  RequireMainThread("Queueing an image");
  // A request above the limit would never fit, and would block all others once it is the head of
  // the queue.
  if (reservation < 1 || reservation > MaximumReservedBytes)
    throw RangeError("An image cannot reserve that many bytes", "reservation");
  Limits& limits = ProcessWide<Limits>();
  const WorldLoadGate::Slot slot = co_await limits.bufferSlots.WaitAsync(boost, token);
  const Reservation bytes(limits, reservation);
  co_await bytes.Granted().Until(token);
  token.ThrowIfCancelled();

  PooledBuffer chain;
  {
    ++limits.counts.reads;
    AtExit readEnded([&] { --limits.counts.reads; });
    chain = co_await read(token);
  }
  co_return co_await TextureUploadScheduler::Upload(std::move(options), std::move(chain), std::move(boost), token);
}

}  // namespace orvessa
