#pragma once

#include <cstddef>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>

namespace orvessa {

// Remembers successful checks of paths for a short time, to avoid system calls in frequently used code. For any thread.
class RecentChecks {
 public:
  struct Limits {
    double seconds;
    std::size_t capacity;  // when it is exceeded, everything is forgotten
  };
  explicit RecentChecks(Limits limits) : limits(limits) {}

  bool Holds(const std::string& path, std::string_view finding = {});
  void Remember(const std::string& path, std::string_view finding = {});
  void Forget(const std::string& path);
  void Clear();

 private:
  struct Check {
    std::string finding;
    double at;
  };

  const Limits limits;
  std::mutex gate;
  std::unordered_map<std::string, Check> checks;
};

}  // namespace orvessa
