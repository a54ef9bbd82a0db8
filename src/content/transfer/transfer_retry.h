#pragma once

#include <exception>
#include <functional>
#include <string>

#include "measure/base.h"
#include "runtime/errors.h"
#include "runtime/task.h"

namespace orvessa {

// Thrown for a response status that the transfer does not accept.
class AssetHttpStatusError : public HttpError {
 public:
  explicit AssetHttpStatusError(int status)
      : HttpError("Asset response status " + std::to_string(status)), status(status) {}

  int status;
};

inline constexpr int MaxTransferAttempts = 9;

// True when another attempt may succeed.
bool TransientTransfer(const std::exception_ptr& error);
// The seconds to pause after an attempt (from 1): doubling from 0.5 to 8, each spread by half in both directions.
double TransferBackoff(int attempt);
using Backoff = std::function<double(int attempt)>;

// Called after a failed attempt: pauses if another attempt is worthwhile, otherwise notifies the failure report and
// throws `error`.
Task<> PauseOrGiveUp(std::exception_ptr error, int attempt, std::string label, CancelToken token, Backoff backoff);

// Runs `action` until it succeeds or is given up. `label` identifies the transfer in the log and in the failure report,
// and must end with the path of the request.
template <class T>
Task<T> RetryTransient(std::function<Task<T>()> action, std::string label, CancelToken token,
                       Backoff backoff = TransferBackoff) {
  for (int attempt = 1;; ++attempt) {
    std::exception_ptr error;
    try {
      co_return co_await action();
    } catch (const std::exception&) {
      error = std::current_exception();
    }
    co_await PauseOrGiveUp(error, attempt, label, token, backoff);
  }
}

}  // namespace orvessa
