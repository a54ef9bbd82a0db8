#pragma once

#include <sys/resource.h>

#include <csignal>
#include <cstdint>

namespace support {

// Simulates a full disk for its lifetime: no file of this process can grow beyond a size, so a write stores what fits
// and then fails. That holds for output that goes to a file too, so check results after its scope.
class FullDisk {
 public:
  explicit FullDisk(std::int64_t bytesPerFile = 0);
  FullDisk(const FullDisk&) = delete;
  FullDisk& operator=(const FullDisk&) = delete;
  ~FullDisk();

 private:
  rlimit limitBefore{};
  struct sigaction actionBefore{};
};

}  // namespace support
