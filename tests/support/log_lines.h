#pragma once

#include <algorithm>
#include <mutex>
#include <string>
#include <vector>

#include "runtime/log.h"

namespace support {

// Collects the lines that any thread logs during its lifetime.
class LogLines {
 public:
  std::vector<std::string> All(runtime::LogLevel lowest = runtime::LogLevel::Info) const {
    std::lock_guard lock(gate);
    std::vector<std::string> messages;
    for (const auto& [level, message] : lines)
      if (level >= lowest) messages.push_back(message);
    return messages;
  }

  // Returns the number of lines that contain `part`.
  int Count(std::string_view part) const {
    return int(std::ranges::count_if(All(), [&](const std::string& line) { return line.find(part) != line.npos; }));
  }

  void Clear() {
    std::lock_guard lock(gate);
    lines.clear();
  }

 private:
  mutable std::mutex gate;
  std::vector<std::pair<runtime::LogLevel, std::string>> lines;
  runtime::Subscription sink = runtime::AddLogSink([this](const runtime::LogLine& line) {
    std::lock_guard lock(gate);
    lines.emplace_back(line.level, line.message);
  });
};

}  // namespace support
