#pragma once

#include <concepts>
#include <functional>
#include <memory>

#include "runtime/clock.h"
#include "runtime/errors.h"
#include "runtime/subscription.h"

namespace runtime {

namespace detail {
class CancelState;
}

// Destroying a registration waits for its callback if that runs on another thread: hold no lock that the callback
// takes.
using CancelRegistration = Subscription;

// Made without a source, it can never be cancelled.
class CancelToken {
 public:
  CancelToken() = default;

  bool CanBeCancelled() const { return state != nullptr; }
  bool IsCancelled() const;
  // True when a timer has cancelled it, either that of its own source or that of a parent.
  bool TimedOut() const;
  void ThrowIfCancelled() const;
  // On a cancelled token the callback runs at once.
  [[nodiscard]] CancelRegistration OnCancel(std::function<void()> callback) const;

  friend bool operator==(const CancelToken&, const CancelToken&) = default;

 private:
  friend class CancelSource;
  std::shared_ptr<detail::CancelState> state;
};

// Thrown when a token has ended the work. It is never logged as a failure, and its message is never shown. To find out
// whether you have cancelled the work yourself, check your own token before the type of the error.
struct CancelledError : Error {
  explicit CancelledError(CancelToken token = {}, std::string message = "Operation cancelled")
      : Error(std::move(message)), token(std::move(token)), timedOut(this->token.TimedOut()) {}
  CancelToken token;
  bool timedOut;
};

// Copies are the same source. Destroying one cancels nothing.
class CancelSource {
 public:
  CancelSource();
  // Creates a source that is also cancelled when any of its parents is.
  template <std::same_as<CancelToken>... More>
  explicit CancelSource(const CancelToken& parent, const More&... more) : CancelSource() {
    Follow(parent);
    (Follow(more), ...);
  }
  // No move, so that there is never a source without a token.
  CancelSource(const CancelSource&) = default;
  CancelSource& operator=(const CancelSource&) = default;

  CancelToken Token() const { return token; }
  bool IsCancelled() const { return token.IsCancelled(); }
  // Runs all callbacks inside the call, then throws the first error that one of them threw.
  void Cancel() const;
  // Cancels after that time. Calling it again replaces the time; infinity switches the timer off.
  void CancelAfter(double seconds, Clock& clock = Clock::System()) const;

  friend bool operator==(const CancelSource&, const CancelSource&) = default;

 private:
  void Follow(const CancelToken& parent);
  CancelToken token;
};

}  // namespace runtime
