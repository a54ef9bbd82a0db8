/*
 * Lets a load wait for one of the process-wide permits, runs it and passes on its result; exit
 * handlers keep the counts right even on exceptions.
 */
#include "import/pacing/committed_engine_load_gate.h"

#include <algorithm>

#include "runtime/process_wide.h"

namespace orvessa {
namespace {

struct Gate {
  Semaphore slots{CommittedEngineLoadGate::MaximumActiveLoads};
  CommittedEngineLoadGate::Counts counts;
};

}  // namespace

CommittedEngineLoadGate::Counts CommittedEngineLoadGate::State() { return ProcessWide<Gate>().counts; }

Task<bool> CommittedEngineLoadGate::Run(Load load, CancelToken intent) {
  if (!load) throw NullArgumentError("load");
  intent.ThrowIfCancelled();
  Gate& gate = ProcessWide<Gate>();
  Permit slot;
  {
    ++gate.counts.waiting;
    AtExit waited([&] { --gate.counts.waiting; });
    slot = co_await gate.slots.Acquire(intent);
  }
  intent.ThrowIfCancelled();
  gate.counts.peakActive = std::max(gate.counts.peakActive, ++gate.counts.active);
  // Runs before the permit is released, as locals die in reverse order, so the active count stays
  // within the two permits.
  AtExit ended([&] { --gate.counts.active; });
  // The empty token keeps the cancellation of `intent` from the load.
  const bool loaded = co_await load({});
  intent.ThrowIfCancelled();
  co_return loaded;
}

}  // namespace orvessa
