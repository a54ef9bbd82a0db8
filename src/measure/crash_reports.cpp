#include "measure/crash_reports.h"

namespace orvessa {

void CrashReports::Report(std::string_view kind, std::string_view title, std::string_view details) {
  LogWarning("[Problem] ", kind, ": ", title, details.empty() ? "" : "\n", details);
  Reported().Raise({kind, title, details});
}

void CrashReports::Event(std::string_view text) {
  LogInfo("[Trail] ", text);
  Happened().Raise(text);
}

runtime::Event<const CrashReports::Problem&>& CrashReports::Reported() {
  static auto& event = *new runtime::Event<const Problem&>;
  return event;
}

runtime::Event<std::string_view>& CrashReports::Happened() {
  static auto& event = *new runtime::Event<std::string_view>;
  return event;
}

}  // namespace orvessa
