#pragma once

#include <algorithm>
#include <ctime>

namespace support {

// Time on a processor, so that other programs on the machine do not count.
inline double UsedMs(clockid_t clock) {
  timespec time;
  clock_gettime(clock, &time);
  return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

inline double ThreadUsedMs() { return UsedMs(CLOCK_THREAD_CPUTIME_ID); }

// Measures an import in frames that run only posted work. A stretch is everything that one frame does for the import.
class ImportWatch {
 public:
  template <class F>
  void Stretch(F work) {
    const double began = UsedMs(CLOCK_THREAD_CPUTIME_ID);
    work();
    const double used = UsedMs(CLOCK_THREAD_CPUTIME_ID) - began;
    mainMs += used;
    longestMs = std::max(longestMs, used);
  }
  double WorkerMs() const { return OthersMs() - othersAtFirst; }

  double mainMs = 0, longestMs = 0;

 private:
  static double OthersMs() { return UsedMs(CLOCK_PROCESS_CPUTIME_ID) - UsedMs(CLOCK_THREAD_CPUTIME_ID); }
  double othersAtFirst = OthersMs();
};

}  // namespace support
