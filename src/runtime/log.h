#pragma once

#include <exception>
#include <functional>
#include <string_view>

#include "runtime/errors.h"
#include "runtime/subscription.h"
#include "runtime/text_numbers.h"

// A line begins with the tag of its area. Passwords, keys, tickets, chat and whole packets are never logged.
namespace runtime {

enum class LogLevel { Info, Warning, Error, Exception };

struct LogLine {
  LogLevel level;
  std::string_view message, stack;  // a stack only with Exception
};

void Log(const LogLine& line);

// Values as in Concat.
template <class... V>
void LogInfo(const V&... values) {
  Log({LogLevel::Info, Concat(values...)});
}
template <class... V>
void LogWarning(const V&... values) {
  Log({LogLevel::Warning, Concat(values...)});
}
template <class... V>
void LogError(const V&... values) {
  Log({LogLevel::Error, Concat(values...)});
}

void LogException(std::string_view context, const std::exception& error);
// A cancellation is no failure: this form leaves it out.
void LogException(std::string_view context, const std::exception_ptr& error);

// Runs a step whose failure must not stop its neighbours. False when it threw, which is logged.
template <class F>
bool LogFailure(std::string_view context, F&& step) {
  try {
    step();
    return true;
  } catch (...) {
    LogException(context, std::current_exception());
    return false;
  }
}

// A sink runs inside the logging call, on its thread and under no lock. What it logs goes to the other sinks only.
[[nodiscard]] Subscription AddLogSink(std::function<void(const LogLine&)> sink);
void RemoveLogSinks();
// The built-in sink: on at first.
void LogToStandardError(bool on);

}  // namespace runtime
