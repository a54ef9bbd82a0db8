#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "host/regions/stream_work.h"

namespace orvessa {

// Failures of streaming. A missing floor stops the stream until a retry; after a failed chunk that is only visible,
// nothing but floor is loaded for a while. Main thread.
class StreamFailures {
 public:
  static constexpr double ViewRetrySeconds = 3;

  StreamFailures(StreamState& stream, StreamWork& work) : stream(stream), work(work) {}

  void Fail(std::string failure, const std::exception& error);
  bool HasFailed() const { return failed; }
  const std::string& Failure() const { return failure; }  // message for the player
  // Number of retries since the last successful pass.
  int Recoveries() const { return recoveries; }
  void ForgetRecoveries() { recoveries = 0; }
  // Called in every frame. Retries after 3 s, and after twice the time for each further failure.
  void RecoverFailedNetworkStream();
  void StartAgain(std::string_view by);

  // ---- Failures of chunks that are only visible
  void ReportNetworkOptionalFailure(const std::exception& error);
  void PauseView(const std::exception& error);
  bool ViewRests() const { return stream.Now() < viewRetryAt; }

  // Called when the region is unloaded.
  void Forget();

 private:
  StreamState& stream;
  StreamWork& work;
  bool failed = false;
  std::string failure;
  int recoveries = 0;
  std::optional<double> failedAt;
  double viewRetryAt = 0;
  double optionalFailuresSince = 0;
  int optionalFailures = 0;
};

}  // namespace orvessa
