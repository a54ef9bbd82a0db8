/*
 * Rethrows the exception being handled to sort it by type: cancellations are dropped, anything
 * else is logged under `context`.
 */
#include "engine/failures.h"

#include "engine/base.h"
#include "runtime/cancel.h"
#include "runtime/log.h"

namespace engine {

void LogCaught(std::string_view context) noexcept {
  try {
    // Outside a handler there is nothing to rethrow, and this would end the program.
    throw;
  } catch (const CancelledError&) {
  } catch (const std::exception& error) {
    LogException(context, error);
  } catch (...) {
    LogError(context, ": an unknown error");
  }
}

}  // namespace engine
