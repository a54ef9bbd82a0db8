#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "measure/base.h"

namespace orvessa {

// Schedule for retrying models that failed to load for a temporary reason: after 5, 10, 20, 40 and then 60 seconds.
class AvatarLoadRetryGate {
 public:
  static constexpr int LargestCapacity = 1024;

  // When more than `capacity` jobs have failed, the oldest failure is forgotten.
  explicit AvatarLoadRetryGate(int capacity);

  int Count() const { return int(failures.size()); }
  bool Ready(std::string_view job, double now) const;
  void Failed(std::string_view job, double now);
  void Succeeded(std::string_view job);
  void Clear();

 private:
  struct Failure {
    int attempts = 0;
    double due = 0;
    std::int64_t touch = 0;
  };

  std::map<std::string, Failure, std::less<>> failures;
  int capacity;
  std::int64_t clock = 0;
};

}  // namespace orvessa
