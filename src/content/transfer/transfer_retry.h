#pragma once

#include <exception>
#include <functional>
#include <string>

#include "measure/base.h"
#include "runtime/errors.h"
#include "runtime/task.h"

namespace orvessa {

// A status that the transfer does not accept.
class AssetHttpStatusError : public HttpError {
 public:
  explicit AssetHttpStatusError(int status)
      : HttpError("Asset response status " + std::to_string(status)), status(status) {}

  int status;
};

inline constexpr int MaxTransferAttempts = 9;

// Whether another attempt may end better.
bool TransientTransfer(const std::exception_ptr& error);
// The seconds to pause after an attempt (from 1): doubling from 0.5 to 8, each spread by half in both directions.
double TransferBackoff(int attempt);
using Backoff = std::function<double(int attempt)>;

// After a failed attempt: pauses when another is worth making, else tells the failure report and throws `error`.
Task<> PauseOrGiveUp(std::exception_ptr error, int attempt, std::string label, CancelToken token, Backoff backoff);

// Runs `action` until it succeeds or is given up. The label, which ends with the path of the request, names the
// transfer in the log and in the failure report.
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
