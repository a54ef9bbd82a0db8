/*
 * Hands out runs that share one state, where a generation number decides which run still owns the
 * active slot.
 */
#include "state/inventory/macro_execution_lifetime.h"

#include <utility>

namespace orvessa {

MacroExecutionLifetime::Run::Run(std::shared_ptr<State> state, std::int64_t epoch)
    : owner(std::move(state)), source(*owner->active), generation(owner->generation), epoch(epoch) {}

MacroExecutionLifetime::Run::~Run() {
  // A moved-from or superseded run is no owner, so its end leaves a newer run's slot alone.
  if (IsOwner()) owner->active.reset();
}

MacroExecutionLifetime::Run MacroExecutionLifetime::Begin(CancelToken connection, std::int64_t epoch) {
  Cancel();
  ++state->generation;
  state->active.emplace(connection);
  return Run(state, epoch);
}

void MacroExecutionLifetime::Cancel() {
  ++state->generation;
  if (auto dropped = std::exchange(state->active, std::nullopt)) dropped->Cancel();
}

}  // namespace orvessa
