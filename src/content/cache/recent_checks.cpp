/*
 * Answers from a mutex-guarded map whether a path had the same finding less than `limits.seconds`
 * ago; an expired entry stays until it is overwritten, forgotten or cleared.
 */
#include "content/cache/recent_checks.h"

#include "measure/base.h"
#include "runtime/clock.h"

namespace orvessa {

bool RecentChecks::Holds(const std::string& path, std::string_view finding) {
  const std::lock_guard lock(gate);
  const auto found = checks.find(path);
  return found != checks.end() && found->second.finding == finding &&
         Clock::System().Now() - found->second.at < limits.seconds;
}

void RecentChecks::Remember(const std::string& path, std::string_view finding) {
  const std::lock_guard lock(gate);
  // Tested before the insertion, so the map can reach capacity + 1 entries.
  if (checks.size() > limits.capacity) checks.clear();
  checks[path] = {std::string(finding), Clock::System().Now()};
}

void RecentChecks::Forget(const std::string& path) {
  const std::lock_guard lock(gate);
  checks.erase(path);
}

void RecentChecks::Clear() {
  const std::lock_guard lock(gate);
  checks.clear();
}

}  // namespace orvessa
