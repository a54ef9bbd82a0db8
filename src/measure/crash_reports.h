#pragma once

#include <string_view>

#include "measure/base.h"
#include "runtime/event.h"

namespace orvessa {

// Where every layer says that something went wrong for the player. Any thread. It goes to the log, and to whoever
// listens: that is where collecting and sending reports joins.
class CrashReports {
 public:
  struct Problem {
    std::string_view kind, title, details;
  };

  // Kinds are "disconnect", "packet-fault", "packet-handler", "ui", "window", "model-load", "world-load".
  static void Report(std::string_view kind, std::string_view title, std::string_view details = {});
  // Something that happened and may explain a later problem.
  static void Event(std::string_view text);

  static runtime::Event<const Problem&>& Reported();
  static runtime::Event<std::string_view>& Happened();
};

}  // namespace orvessa
