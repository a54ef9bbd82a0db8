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
    std::shared_ptr<HttpTransport> network;  // connection to it, for the check
    std::string path;
    Stage stage = Stage::Request;
    std::int64_t elapsedMs = 0;
  };

  // Called every frame by the owner of the game connection, with its round-trip time in milliseconds or -1, and whether
  // it is working.
  static void PublishGame(int ping, bool alive);
  // Sets the function that returns the device's kind of network. It is called when a check starts, on any thread. When
  // empty, a local network is assumed.
  static void WatchNetwork(std::function<Reachability()> network);
  // Sets the folder of the game release, which the check reads whatever has failed. Until then it is that of the failed
  // transfer.
  static void SetGameFolder(Uri folder);

  static void Success();
  static void Record(FailedTransfer transfer, const std::exception& error);
  // Called when a transfer has given up. Starts the check if this was the transfer that failed last.
  static void FinalAttempt(std::string_view path, int attempts);
  // Starts the check, once for each failure; also called by code that shows the diagnosis. When the check ends, it
  // files a problem report.
  static void StartProbe();

  // Whether an error that the player sees comes from a transfer that failed in the last ten minutes.
  static bool Explains(std::string_view message);
  // For the player. They change when the check ends, and are empty while nothing has failed.
  static std::string Verdict();
  static std::string Details();
  static std::string Text();  // verdict and details together
  static std::string Counts();

  // One line of at most 220 characters.
  static std::string Clean(std::string_view text);
  // Returns the kind of the innermost error.
  static std::string FailureReason(const std::exception& error);

  // Clears everything and cancels a running check. The clock must exist until the next reset.
  static void Reset(Clock& clock = Clock::System());
};

}  // namespace orvessa
