/*
 * Passes a memory warning on to the subscribers of Trim, unless the last one went out less than 15
 * seconds ago.
 */
#include "measure/memory_pressure.h"

#include "runtime/reset.h"

namespace orvessa {
namespace {

// Any finite time minus this is infinite, so the first warning passes.
constexpr double Never = -std::numeric_limits<double>::infinity();
double last = Never;

}  // namespace

Event<>& MemoryPressure::Trim() {
  static auto& event = *new Event<>;
  return event;
}

void MemoryPressure::Raise(double now) {
  if (now - last < CooldownSeconds) return;
  AddRuntimeReset(Reset);
  last = now;
  Trim().Raise();
}

void MemoryPressure::Reset() { last = Never; }

}  // namespace orvessa
