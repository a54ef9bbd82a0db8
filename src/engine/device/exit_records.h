#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace engine {

/// How one run of the app ended. The numbers are those of the operating system.
struct ExitRecord {
  std::int64_t time = 0;  // milliseconds since 1970
  int reason = 0, importance = 0, pid = 0, status = 0;
  std::int64_t pssKib = 0, rssKib = 0;
  std::string description, process;
};

/// Records of how earlier runs of the app ended.
class ExitRecords {
 public:
  virtual ~ExitRecords() = default;

  /// The newest first.
  virtual std::vector<ExitRecord> Latest(int count) = 0;
  /// The first lines of what the system wrote down for the record of that time.
  virtual std::vector<std::string> Trace(std::int64_t time, int lines) = 0;
  /// The stacks of this run's threads. Any thread.
  virtual std::string DumpThreads() = 0;
};

}  // namespace engine
