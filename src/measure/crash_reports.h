#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/event.h"

namespace orvessa {

// Collects problems that affect the player, from all layers and any thread. They are written to the log and raised as
// an event, to which code that stores or sends reports can listen.
class CrashReports {
 public:
  struct Problem {
    std::string_view kind, title, details, context;
  };

  // The beginning of a problem's line in the log.
  static constexpr std::string_view LogMark = "[Problem] ";

  // Kinds are "disconnect", "packet-fault", "packet-handler", "frame", "ui", "window", "model-load", "world-load",
  // "net-failure", "sandbox".
  // A problem is logged only once in five minutes, because a step may fail in every frame.
  static void Report(std::string_view kind, std::string_view title, std::string_view details = {});
  // True when that problem was reported within the last five minutes.
  static bool IsKnown(std::string_view kind, std::string_view title);
  // Something that happened and may explain a later problem.
  static void Event(std::string_view text);

  // Both are called on the main thread. The provider describes the state of the game, for as long as the result exists.
  // It is called for each new problem of the main thread; problems of other threads get its last result, which
  // RefreshContext renews.
  [[nodiscard]] static Subscription Install(std::function<std::string()> contextProvider);
  static void RefreshContext();
  // The last result of the provider.
  static std::string Snapshot();

  // True when the player allows reports to be sent.
  static bool Enabled();
  static void SetEnabled(bool on);

  static runtime::Event<const Problem&>& Reported();
  static runtime::Event<std::string_view>& Happened();
};

}  // namespace orvessa
