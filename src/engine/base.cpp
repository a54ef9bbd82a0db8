/*
 * Forwards the main-thread check, so that engine/base.h need not include the runtime's header.
 */
#include "engine/base.h"

#include "runtime/main_thread.h"

namespace engine {

void RequireMainThread(const char* what) { MainThread::Require(what); }

}  // namespace engine
