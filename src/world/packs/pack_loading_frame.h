#pragma once

#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// Time in each frame that all pack builders share. It starts with the frame's first call.
class PackLoadingFrame {
 public:
  static constexpr double GameplaySecondsPerFrame = 0.004, EntrySecondsPerFrame = 0.05, LoadingSecondsPerFrame = 0.2;

  static bool HasTime();
  // Completes at once while there is time left, otherwise in a later frame. CancelledError when the token is cancelled.
  static Task<> Turn(CancelToken token);

 private:
  int frame = -1;
  double opened = 0;
};

}  // namespace orvessa
