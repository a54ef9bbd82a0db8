#pragma once

#include "runtime/errors.h"

namespace engine {

using namespace runtime;

/// Throws InvalidOperationError off the main thread. For functions that create, upload or destroy something.
void RequireMainThread(const char* what);

/// The same in debug builds only, for calls that are too frequent to pay for it.
inline void CheckMainThread([[maybe_unused]] const char* what) {
#ifndef NDEBUG
  RequireMainThread(what);
#endif
}

}  // namespace engine
