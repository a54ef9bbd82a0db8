#pragma once

#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// The share of a frame that all builders of packs have together. It opens with the frame's first question.
class PackLoadingFrame {
 public:
  static constexpr double GameplaySecondsPerFrame = 0.004, EntrySecondsPerFrame = 0.05, LoadingSecondsPerFrame = 0.2;

  static bool HasTime();
  // Completed at once while there is time. CancelledError with the token.
  static Task<> Turn(CancelToken token);

 private:
  int frame = -1;
  double opened = 0;
};

}  // namespace orvessa
