#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "host/regions/stream_work.h"

namespace orvessa {

// What has gone wrong. A floor that does not come stops the stream until it is tried again; after a chunk that only the
// eye misses, nothing but floor is loaded for a while. Main thread.
class StreamFailures {
 public:
  static constexpr double ViewRetrySeconds = 3;

  StreamFailures(StreamState& stream, StreamWork& work) : stream(stream), work(work) {}

  void Fail(std::string failure, const std::exception& error);
  bool HasFailed() const { return failed; }
  const std::string& Failure() const { return failure; }  // for the player
  // Tries since the last pass that went well.
  int Recoveries() const { return recoveries; }
  void ForgetRecoveries() { recoveries = 0; }
  // In every frame. It waits 3 s, and twice as long after each further failure.
  void RecoverFailedNetworkStream();
  void StartAgain(std::string_view by);

  // Of the view.
  void ReportNetworkOptionalFailure(const std::exception& error);
  void PauseView(const std::exception& error);
  bool ViewRests() const { return stream.Now() < viewRetryAt; }

  // With the region.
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
