#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/event.h"

namespace orvessa {

// Where every layer says that something went wrong for the player. Any thread. It goes to the log, and to whoever
// listens: that is where collecting and sending reports joins.
class CrashReports {
 public:
  struct Problem {
    std::string_view kind, title, details, context;
  };

  // How the log's line of a problem begins.
  static constexpr std::string_view LogMark = "[Problem] ";

  // Kinds are "disconnect", "packet-fault", "packet-handler", "frame", "ui", "window", "model-load", "world-load".
  // The log leaves out one that it has had within five minutes: a step may fail in every frame.
  static void Report(std::string_view kind, std::string_view title, std::string_view details = {});
  // Whether that problem was reported within those five minutes.
  static bool IsKnown(std::string_view kind, std::string_view title);
  // Something that happened and may explain a later problem.
  static void Event(std::string_view text);

  // Main thread, both. The provider says what state the game is in, for as long as the result lives. It is asked for
  // each new problem of the main thread; the others get its last answer, which RefreshContext renews.
  [[nodiscard]] static Subscription Install(std::function<std::string()> contextProvider);
  static void RefreshContext();
  // Its last answer.
  static std::string Snapshot();

  // Whether the player lets reports be sent.
  static bool Enabled();
  static void SetEnabled(bool on);

  static runtime::Event<const Problem&>& Reported();
  static runtime::Event<std::string_view>& Happened();
};

}  // namespace orvessa
