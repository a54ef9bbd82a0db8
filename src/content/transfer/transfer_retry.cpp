/*
 * Decides what follows a failed transfer attempt. RetryTransient catches the error and awaits
 * PauseOrGiveUp, which either pauses and returns, so that the loop goes round again, or tells the
 * failure report and rethrows.
 */
#include "content/transfer/transfer_retry.h"

#include <algorithm>
#include <cmath>

#include "content/transfer/network_failure_report.h"
#include "runtime/disk_full_error.h"
#include "runtime/log.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr int RequestTimeout = 408, TooManyRequests = 429, FirstServerError = 500;
constexpr double FirstPause = 0.5, LongestPause = 8;

}  // namespace

bool TransientTransfer(const std::exception_ptr& error) {
  if (!error || ErrorAs<EndOfStreamError>(error) || ErrorAs<DiskFullError>(error)) return false;
  if (const auto* refusal = ErrorAs<AssetHttpStatusError>(error)) {
    // So 503 and 429 are tried again, while 404 is final.
    return refusal->status >= FirstServerError || refusal->status == RequestTimeout ||
           refusal->status == TooManyRequests;
  }
  // A timeout may pass, but a cancellation that was asked for must end the transfer.
  if (const auto* cancelled = ErrorAs<CancelledError>(error)) return cancelled->timedOut;
  return ErrorAs<IoError>(error) != nullptr;
}

double TransferBackoff(int attempt) {
  // Attempt 3 gives 2 seconds, spread to between 1 and 3. The cap applies before the spread, so
  // from attempt 5 on a pause can approach 12 seconds.
  return std::min(LongestPause, std::ldexp(FirstPause, attempt - 1)) * (RandomUnit() + 0.5);
}

Task<> PauseOrGiveUp(std::exception_ptr error, int attempt, std::string label, CancelToken token, Backoff backoff) {
  if (attempt >= MaxTransferAttempts || token.IsCancelled() || !TransientTransfer(error)) {
    NetworkFailureReport::FinalAttempt(label, attempt);
    std::rethrow_exception(error);
  }
  const Error& failure = *ErrorAs<Error>(error);
  LogWarning("[AssetDownload] retry ", attempt, "/", MaxTransferAttempts, " ", label, ": ", ErrorName(failure), ": ",
             failure.Message());
  co_await Delay(backoff(attempt), token);
}

}  // namespace orvessa
