#include "support/full_disk.h"

#include "runtime/errors.h"

namespace support {

FullDisk::FullDisk(std::int64_t bytesPerFile) {
  struct sigaction ignore{};
  ignore.sa_handler = SIG_IGN;  // else the system ends the process instead of failing the write
  sigaction(SIGXFSZ, &ignore, &actionBefore);
  getrlimit(RLIMIT_FSIZE, &limitBefore);
  const rlimit limit{static_cast<rlim_t>(bytesPerFile), limitBefore.rlim_max};
  if (setrlimit(RLIMIT_FSIZE, &limit) != 0) throw runtime::NotSupportedError("The size of files cannot be limited");
}

FullDisk::~FullDisk() {
  setrlimit(RLIMIT_FSIZE, &limitBefore);
  sigaction(SIGXFSZ, &actionBefore, nullptr);
}

}  // namespace support
