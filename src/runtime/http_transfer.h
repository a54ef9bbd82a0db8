#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

#include "runtime/http.h"

namespace runtime::detail {

// Connects the HTTP thread, which receives a response, with the caller, who waits for it and reads it.
class HttpTransfer : public std::enable_shared_from_this<HttpTransfer> {
 public:
  // `wake` makes the HTTP thread check IsAbandoned and HasRoomAgain.
  HttpTransfer(std::size_t mostAhead, std::function<void()> wake) : mostAhead(mostAhead), wake(std::move(wake)) {}

  // Call this once, before anything else. The token applies until the body is destroyed.
  Task<HttpResponse> Begin(CancelToken token);
  // Ends the transfer, from any thread: the response, a waiting read and all later ones fail with `reason`, even if
  // data has arrived.
  void Abandon(std::exception_ptr reason);

  // The functions below are for the HTTP thread. Data that it passes in may stay invisible until Deliver or End.
  void Answer(HttpResponse response);
  // Adds received bytes. False, without taking any, when the reader is too far behind.
  bool Offer(ByteSpan bytes);
  // Wakes the caller once for everything received so far, because waking a thread costs more than receiving a piece.
  void Deliver();
  // Ends the transfer, with an error or without. Data that has arrived is read first.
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
  std::optional<HttpResponse> undelivered;  // used by the HTTP thread only
  std::mutex mutex;
  std::optional<TaskSource<HttpResponse>> answer;
  std::optional<WaitingRead> waiting;
  std::deque<Bytes> pieces;
  std::size_t taken = 0;  // bytes already taken from the first piece
  std::size_t buffered = 0;
  bool full = false, ended = false;
  std::exception_ptr failure;
  CancelRegistration cancel;
};

}  // namespace runtime::detail
