/*
 * Limits how many callers hold a slot at once. WaitAsync takes a free slot or queues the caller; a
 * released slot passes straight to the next waiter and becomes free only when nobody waits. Slots
 * and gate share the state.
 */
#include "import/pacing/world_load_gate.h"

#include <mutex>

#include "import/pacing/world_load_queue.h"

namespace orvessa {

struct WorldLoadGate::State {
  struct Waiter {
    TaskSource<Slot> granted;
    CancelRegistration cancel;
  };

  // Returns the next waiting caller. When there is none, marks the slot as free and returns null.
  std::unique_ptr<Waiter> NextOrFree() {
    const std::lock_guard lock(sync);
    // `available` stays unchanged here, so a newcomer cannot take the slot ahead of the waiter.
    if (waiters.Count() > 0) return waiters.Dequeue();
    ++available;
    return nullptr;
  }

  Clock& clock;
  int available;
  std::mutex sync{};
  WorldLoadQueue<std::unique_ptr<Waiter>> waiters{};  // a cancelled one stays until its turn
};

void WorldLoadGate::Slot::Release() {
  while (from) {
    const std::unique_ptr<State::Waiter> next = from->NextOrFree();
    if (!next) return from.reset();
    // Runs without the lock, since the waiter's continuation may call the gate again.
    next->granted.SetResult(std::move(*this));  // when the waiter was cancelled, the slot stays here
  }
}

WorldLoadGate::WorldLoadGate(int count, Clock& clock) : state(new State{clock, count}) {
  if (count < 1) throw RangeError("A load gate needs a slot", "count");
}

int WorldLoadGate::Available() const {
  const std::lock_guard lock(state->sync);
  return state->available;
}

Task<WorldLoadGate::Slot> WorldLoadGate::WaitAsync(int priority, const CancelToken& token) {
  return WaitAsync(std::make_shared<WorldLoadBoost>(priority), token);
}

Task<WorldLoadGate::Slot> WorldLoadGate::WaitAsync(SharedBoost boost, const CancelToken& token) {
  if (!boost) throw NullArgumentError("boost");
  token.ThrowIfCancelled();
  // Held from the check to the enqueue; otherwise a slot released in between would be marked free
  // while this caller waits.
  const std::lock_guard lock(state->sync);
  if (state->available > 0) {
    --state->available;
    return Task<Slot>::Done(Slot(state));
  }
  auto waiter = std::make_unique<State::Waiter>();
  waiter->cancel = token.OnCancel([granted = waiter->granted, token] { granted.SetCancelled(token); });
  Task<Slot> wait = waiter->granted.Task();
  state->waiters.Enqueue(std::move(boost), state->clock.Now(), std::move(waiter));
  return wait;
}

}  // namespace orvessa
