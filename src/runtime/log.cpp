#include "runtime/log.h"

#include <atomic>
#include <cstdio>

#include "runtime/callbacks.h"
#include "runtime/cancel.h"
#include "runtime/text.h"

namespace runtime {
namespace {

using Sink = detail::CallbackOf<const LogLine&>;

std::atomic<bool> toStandardError = true;

detail::Callbacks& Sinks() {
  static auto& sinks = *new detail::Callbacks;
  return sinks;
}

void Print(const LogLine& line) {
  static constexpr const char* prefixes[] = {"", "warning: ", "error: ", "error: "};
  const std::string text =
      MakeWellFormed(Concat(prefixes[int(line.level)], line.message, '\n', line.stack, line.stack.empty() ? "" : "\n"));
  std::fwrite(text.data(), 1, text.size(), stderr);
}

}  // namespace

void Log(const LogLine& line) {
  if (toStandardError) Print(line);
  const auto sinks = Sinks().Now();
  if (!sinks) return;
  for (const auto& sink : *sinks) {
    if (sink->CallsOnThisThread() > 0) continue;
    if (detail::Callback::Call call(*sink); call)
      LogFailure("[Log] A sink failed", [&] { static_cast<Sink&>(*sink).function(line); });
  }
}

void LogException(std::string_view context, const std::exception& error) {
  const char* separator = context.empty() || context.ends_with(' ') ? "" : ": ";
  Log({LogLevel::Exception, Concat(context, separator, DescribeCauses(error)), DescribeBirth(error)});
}

void LogException(std::string_view context, const std::exception_ptr& error) {
  const auto* known = ErrorAs<std::exception>(error);
  if (!known)
    LogError(context, ": an error of unknown kind");
  else if (!dynamic_cast<const CancelledError*>(known))
    LogException(context, *known);
}

Subscription AddLogSink(std::function<void(const LogLine&)> sink) {
  return Sinks().Add(std::make_shared<Sink>(std::move(sink)));
}

void RemoveLogSinks() { Sinks().Clear(); }
void LogToStandardError(bool on) { toStandardError = on; }

}  // namespace runtime
