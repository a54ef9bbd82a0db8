#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

#include "runtime/http.h"

namespace runtime::detail {

// Where the thread that moves an answer meets the caller who waits for it and reads it.
class HttpTransfer : public std::enable_shared_from_this<HttpTransfer> {
 public:
  // `wake` makes the moving thread look at IsAbandoned and HasRoomAgain.
  HttpTransfer(std::size_t mostAhead, std::function<void()> wake) : mostAhead(mostAhead), wake(std::move(wake)) {}

  // Once, before anything else. The token holds until the body is gone.
  Task<HttpResponse> Begin(CancelToken token);
  // From any thread: the answer, a waiting read and all later ones fail with this, whatever has arrived.
  void Abandon(std::exception_ptr reason);

  // The rest is for the moving thread. What it hands in may stay unseen until Deliver or End.
  void Answer(HttpResponse response);
  // False when the reader is too far behind: nothing was taken.
  bool Offer(ByteSpan bytes);
  // Wakes the caller, once for all that has come: waking a thread costs more than receiving a piece.
  void Deliver();
  // With an error or without; what has arrived is read first.
  void End(std::exception_ptr error);
  bool IsAbandoned() const { return abandoned; }
  bool HasRoomAgain();

 private:
  class Body;
  struct WaitingRead {
    std::span<Byte> into;
    TaskSource<std::size_t> count;
  };

  // Memory is filled under the lock only, so the read may end as soon as the transfer is abandoned.
  Task<std::size_t> Read(std::span<Byte> into);
  CancelRegistration AbandonOn(const CancelToken& token);
  std::size_t TakeBuffered(std::span<Byte> into);
  void FinishWaiting(std::unique_lock<std::mutex> lock);

  const std::size_t mostAhead;
  const std::function<void()> wake;
  std::atomic<bool> abandoned = false;
  std::optional<HttpResponse> undelivered;  // the moving thread's own
  std::mutex mutex;
  std::optional<TaskSource<HttpResponse>> answer;
  std::optional<WaitingRead> waiting;
  std::deque<Bytes> pieces;
  std::size_t taken = 0;  // of the first piece
  std::size_t buffered = 0;
  bool full = false, ended = false;
  std::exception_ptr failure;
  CancelRegistration cancel;
};

}  // namespace runtime::detail
