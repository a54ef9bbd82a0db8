#pragma once

#include <sys/resource.h>

#include <csignal>
#include <cstdint>

namespace support {

// While it lives, the system lets no file of this process grow beyond a size: the write stores what fits and then
// fails, as on a full disk. That holds for output that goes to a file too, so check results after its scope.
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
