/*
 * Sets up the state that both servers share and keeps the world ticking through a chain of
 * one-shot timers, each of which sets the next.
 */
#include "sandbox/server/realm.h"

#include "runtime/text_numbers.h"

namespace orvessa::sandbox {

Realm::Realm(SandboxOptions options)
    : clock(*options.clock),
      tunnelWorld(Concat(options.worlds.empty() ? SandboxWorld().id : options.worlds.front().id)),
      worlds(options.worlds),
      roster(options),
      world(options.inhabitants, clock) {}

void Realm::KeepTime() {
  // Makes older timers stale: if timer 7 is waiting and another call raises the number to 8, the
  // callback of 7 does nothing.
  const int number = ++tickNumber;
  nextTick = {};
  if (world.Players() == 0) return;
  nextTick = clock.At(clock.Now() + World::TickSeconds, [weak = weak_from_this(), number] {
    const std::shared_ptr<Realm> self = weak.lock();
    if (!self) return;
    std::lock_guard lock(self->gate);
    // A cancelled timer may have started already.
    if (self->tickNumber != number) return;
    self->world.Tick();
    self->KeepTime();
  });
}

}  // namespace orvessa::sandbox
