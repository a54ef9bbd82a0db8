#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/clock.h"
#include "runtime/http.h"

namespace orvessa {

// The latest failure of a content transfer, and one check of the content server that explains it to the player.
// Process-wide, for any thread.
class NetworkFailureReport {
 public:
  enum class Stage { Request, Read };
  enum class Reachability { None, MobileData, LocalNetwork };
  struct FailedTransfer {
    Uri origin;                              // the content directory
    std::shared_ptr<HttpTransport> network;  // the way there, for the check
    std::string path;
    Stage stage = Stage::Request;
    std::int64_t elapsedMs = 0;
  };

  // Every frame, by whoever owns the game connection: its round trip in milliseconds or -1, and whether it is sound.
  static void PublishGame(int ping, bool alive);
  // How to ask the device for its network: it is asked when a check starts, on any thread. Empty: a local one.
  static void WatchNetwork(std::function<Reachability()> network);

  static void Success();
  static void Record(FailedTransfer transfer, const std::exception& error);
  // A transfer has given up. When it is the one that failed last, the check starts.
  static void FinalAttempt(std::string_view path, int attempts);
  // Once for each failure; whoever shows the diagnosis calls it too. The end of the check files a problem report.
  static void StartProbe();

  // Whether an error that the player sees comes from a transfer that failed in the last ten minutes.
  static bool Explains(std::string_view message);
  // For the player. They change when the check ends, and are empty while nothing has failed.
  static std::string Verdict();
  static std::string Details();
  static std::string Text();  // both
  static std::string Counts();

  // One line of at most 220 characters.
  static std::string Clean(std::string_view text);
  // The kind of the error at the bottom.
  static std::string FailureReason(const std::exception& error);

  // Forgets everything and ends a running check. The clock must live until the next reset.
  static void Reset(Clock& clock = Clock::System());
};

}  // namespace orvessa
