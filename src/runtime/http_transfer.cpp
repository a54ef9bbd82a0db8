/*
 * Hands a response from the HTTP thread over to the caller's tasks. The HTTP thread stores the
 * head with Answer and bytes with Offer; Deliver or End then completes the task from Begin or a
 * waiting read. The caller pulls the body through Body, whose Read comes back to the transfer. One
 * mutex guards the buffer and both pending tasks, which are moved out under it and completed after
 * it is released, so that each is answered once.
 */
#include "runtime/http_transfer.h"

#include <algorithm>

#include "runtime/errors.h"

namespace runtime::detail {

namespace {

constexpr std::size_t smallPiece = 4096;
// Amount that is delivered at once. Otherwise a fast transfer would have to pause until the reader wakes up.
constexpr std::size_t worthWaking = 128 * 1024;

}  // namespace

class HttpTransfer::Body final : public Reader, public WorkerTasks {
 public:
  explicit Body(std::shared_ptr<HttpTransfer> transfer) : transfer(std::move(transfer)) {}
  // Passes no reason, because no read is left to report it, and creating an error is not cheap.
  ~Body() override { transfer->Abandon(nullptr); }

  Task<std::size_t> Read(std::span<Byte> into, CancelToken token) override {
    // Held until the read is done. Cancelling ends the whole transfer, not just this read, so
    // later reads fail as well.
    const CancelRegistration registration = transfer->AbandonOn(token);
    co_return co_await transfer->Read(into);
  }

  void Close() override { transfer->Abandon(std::make_exception_ptr(DisposedError("HttpBody"))); }

 private:
  const std::shared_ptr<HttpTransfer> transfer;
};

Task<HttpResponse> HttpTransfer::Begin(CancelToken token) {
  // The task is taken before the token is registered, because abandoning moves answer out.
  Task<HttpResponse> task = answer.emplace().Task();
  cancel = AbandonOn(token);
  return task;
}

CancelRegistration HttpTransfer::AbandonOn(const CancelToken& token) {
  // A weak pointer, because the transfer keeps the registration itself and a strong one would hold
  // it alive in a circle.
  return token.OnCancel([weak = weak_from_this(), token] {
    if (const auto self = weak.lock()) self->Abandon(std::make_exception_ptr(CancelledError(token)));
  });
}

void HttpTransfer::Abandon(std::exception_ptr reason) {
  std::unique_lock lock(mutex);
  if (abandoned.exchange(true)) return;
  const bool running = !std::exchange(ended, true);
  failure = std::move(reason);
  pieces.clear();
  taken = buffered = 0;
  FinishWaiting(std::move(lock));
  if (running) wake();
}

void HttpTransfer::Answer(HttpResponse response) { undelivered = std::move(response); }

bool HttpTransfer::Offer(ByteSpan bytes) {
  std::unique_lock lock(mutex);
  // Bytes that arrive after the end are dropped but reported as taken, so that the HTTP thread
  // does not pause for them.
  if (ended || bytes.empty()) return true;
  full = buffered + bytes.size() > mostAhead;
  if (full) return false;
  // Tiny pieces are joined, or their bookkeeping would outweigh the limit.
  if (pieces.empty() || pieces.back().size() >= smallPiece) pieces.emplace_back();
  pieces.back().insert(pieces.back().end(), bytes.begin(), bytes.end());
  buffered += bytes.size();
  if (buffered < worthWaking) return true;
  lock.unlock();
  Deliver();
  return true;
}

void HttpTransfer::Deliver() {
  std::unique_lock lock(mutex);
  if (waiting && buffered > 0) {
    const WaitingRead read = *std::exchange(waiting, std::nullopt);
    const std::size_t count = TakeBuffered(read.into);
    lock.unlock();
    read.count.SetResult(count);
  } else if (answer && undelivered) {
    const TaskSource<HttpResponse> source = *std::exchange(answer, std::nullopt);
    lock.unlock();  // a body that nobody wants closes itself, and that takes the lock
    HttpResponse response = *std::exchange(undelivered, std::nullopt);
    response.body = std::make_shared<Body>(shared_from_this());
    source.SetResult(std::move(response));
  }
}

void HttpTransfer::End(std::exception_ptr error) {
  // Goes first, so that a finished response or a waiting read still gets its data before
  // FinishWaiting fails or ends it.
  Deliver();
  std::unique_lock lock(mutex);
  if (std::exchange(ended, true)) return;
  failure = std::move(error);
  FinishWaiting(std::move(lock));
}

bool HttpTransfer::HasRoomAgain() {
  const std::lock_guard lock(mutex);
  return !full;
}

Task<std::size_t> HttpTransfer::Read(std::span<Byte> into) {
  if (into.empty()) throw ArgumentError("There is no room to read into", "into");
  const std::lock_guard lock(mutex);
  if (waiting) throw InvalidOperationError("Another read is still running");
  // Buffered bytes win over the failure. With neither, and the transfer ended, TakeBuffered yields
  // 0, the end of the body.
  if (buffered == 0 && failure) std::rethrow_exception(failure);
  if (buffered == 0 && !ended) return waiting.emplace(into, TaskSource<std::size_t>()).count.Task();
  const std::size_t count = TakeBuffered(into);
  // With 917504 bytes allowed ahead, a paused transfer resumes at 458752 or fewer, so it does not
  // stop and start at each read.
  if (full && buffered <= mostAhead / 2) {
    full = false;
    wake();
  }
  return Task<std::size_t>::Done(count);
}

std::size_t HttpTransfer::TakeBuffered(std::span<Byte> into) {
  // With pieces of 5000 and 3000 bytes, a read of 6000 takes the first whole and 1000 of the
  // second; taken is then 1000.
  std::size_t count = 0;
  while (count < into.size() && !pieces.empty()) {
    const std::size_t part = std::min(into.size() - count, pieces.front().size() - taken);
    std::copy_n(pieces.front().data() + taken, part, into.data() + count);
    count += part;
    taken += part;
    if (taken < pieces.front().size()) break;
    pieces.pop_front();
    taken = 0;
  }
  buffered -= count;
  return count;
}

void HttpTransfer::FinishWaiting(std::unique_lock<std::mutex> lock) {
  auto unanswered = std::exchange(answer, std::nullopt);
  auto read = std::exchange(waiting, std::nullopt);
  const std::exception_ptr error = failure;
  lock.unlock();
  if (unanswered) unanswered->SetError(error);
  if (read && error) read->count.SetError(error);
  if (read && !error) read->count.SetResult(std::size_t{0});
}

}  // namespace runtime::detail
