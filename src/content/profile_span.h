#pragma once

#include <cstdint>
#include <string_view>

#include "measure/load_profiler.h"

namespace orvessa {

// Reports its own lifetime to the load profiler, however the scope ends. Its texts must outlive it.
class ProfileSpan {
 public:
  ProfileSpan(std::string_view category, std::string_view name, std::int64_t bytes = -1)
      : bytes(bytes), category(category), name(name) {}
  ProfileSpan(const ProfileSpan&) = delete;
  ~ProfileSpan() { LoadProfiler::SpanSince(category, name, started, bytes, count); }

  std::int64_t bytes;
  int count = -1;

 private:
  std::string_view category, name;
  std::int64_t started = LoadProfiler::Timestamp();
};

}  // namespace orvessa
