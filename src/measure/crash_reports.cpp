/*
 * Passes each reported problem to the listeners and logs it only when it is new. One Memory for
 * the whole process holds the times of logging and the last description of the game's state.
 * Report first asks whether the problem is news, then renews the description if it can, and logs
 * and raises last. The player's choice about sending is only stored here; Report does not consult
 * it.
 */
#include "measure/crash_reports.h"

#include <map>
#include <mutex>

#include "runtime/clock.h"
#include "runtime/errors.h"
#include "runtime/main_thread.h"
#include "runtime/preferences.h"
#include "runtime/reset.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr double RepeatSeconds = 5 * 60;
constexpr std::string_view PreferenceKey = "mobile.diagnostics.send-reports";

class Memory {
 public:
  static Memory& Get() {
    // Never deleted, so a report made while static objects are being destroyed still finds it.
    static Memory& memory = *new Memory;
    return memory;
  }

  bool IsNews(std::string problem) {
    const double now = Clock::System().Now();
    const std::lock_guard lock(gate);
    std::erase_if(loggedAt, [now](const auto& entry) { return now - entry.second >= RepeatSeconds; });
    // A repeat leaves the old time in place, so a lasting problem is logged again at intervals.
    // Logged at 100 s, it is a repeat at 399 s and news again at 400 s.
    return loggedAt.try_emplace(std::move(problem), now).second;
  }
  bool IsKnown(const std::string& problem) const {
    const std::lock_guard lock(gate);
    const auto found = loggedAt.find(problem);
    // The age is checked here too, because old entries are removed only by IsNews.
    return found != loggedAt.end() && Clock::System().Now() - found->second < RepeatSeconds;
  }
  std::string Context() const {
    const std::lock_guard lock(gate);
    return context;
  }
  void SetContext(std::string text) {
    const std::lock_guard lock(gate);
    context = std::move(text);
  }

  std::function<std::string()> contextProvider;  // main thread

 private:
  Memory() {
    AddRuntimeReset([] {
      const std::lock_guard lock(Get().gate);
      Get().loggedAt.clear();
    });
  }

  mutable std::mutex gate;
  std::map<std::string, double> loggedAt;
  std::string context;
};

}  // namespace

void CrashReports::Report(std::string_view kind, std::string_view title, std::string_view details) {
  const std::string problem = Concat(kind, ": ", title);
  const bool news = Memory::Get().IsNews(problem);
  // Repeats skip the provider, which would otherwise run in every frame that fails.
  if (news && MainThread::IsCurrent()) RefreshContext();
  const std::string context = Memory::Get().Context();
  if (news)
    LogWarning(LogMark, problem, details.empty() ? "" : "\n", details, context.empty() ? "" : "\n", TrimEnd(context));
  // Repeats are raised too. The problem holds only views, one of them into a local string, so a
  // listener must copy what it keeps.
  Reported().Raise({kind, title, details, context});
}

bool CrashReports::IsKnown(std::string_view kind, std::string_view title) {
  return Memory::Get().IsKnown(Concat(kind, ": ", title));
}

Subscription CrashReports::Install(std::function<std::string()> contextProvider) {
  Memory::Get().contextProvider = std::move(contextProvider);
  // Ending the subscription clears whatever provider is set at that time, so the old one must end
  // before the next Install.
  return Subscription([] {
    Memory::Get().contextProvider = nullptr;
    Memory::Get().SetContext({});
  });
}

std::string CrashReports::Snapshot() { return Memory::Get().Context(); }

bool CrashReports::Enabled() { return Prefs().GetInt(PreferenceKey, 1) != 0; }

void CrashReports::SetEnabled(bool on) {
  Prefs().Set(PreferenceKey, int(on));
  Prefs().Save();
}

void CrashReports::RefreshContext() {
  Memory& memory = Memory::Get();
  try {
    // The provider runs without the lock held, so it may itself call Snapshot. If it throws, the
    // error's name becomes the context and the report goes on.
    if (memory.contextProvider) memory.SetContext(memory.contextProvider());
  } catch (const std::exception& error) {
    memory.SetContext(Concat("context failed: ", ErrorName(error)));
  }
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
