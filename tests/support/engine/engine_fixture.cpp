/*
 * Owns the engine of a test case, runs its frames and looks for leaked objects at the end.
 */
#include "support/engine/engine_fixture.h"

#include <chrono>
#include <thread>

#include "engine/scene/object_table.h"
#include "engine/start_hooks.h"
#include "runtime/clock.h"

namespace engine {

EngineFixture::EngineFixture(const EngineOptions& options)
    : ownedEngine(std::make_unique<Engine>(options)), engine(*ownedEngine) {}

EngineFixture::~EngineFixture() {
  // The engine takes its scene with it, so whatever the table still lists was kept alive from
  // outside. The hooks reset shared state only after that check.
  ownedEngine.reset();
  for (const std::string& name : ObjectTable::Forgotten()) ADD_FAILURE() << "The object " << name << " is still alive";
  RunStartHooks(StartPhase::Reset);
}

void EngineFixture::Step(int frames, double seconds) {
  for (int i = 0; i < frames; ++i) engine.Step(seconds);
}

void EngineFixture::StepUntil(const std::function<bool()>& done, double seconds) {
  constexpr double Patience = 180;
  // Measured on the system clock, because the engine's time advances by `seconds` per frame
  // however long a frame takes.
  const double limit = Clock::System().Now() + Patience;
  while (!done()) {
    if (Clock::System().Now() > limit) throw TimeoutError("The frames did not bring what the case waits for");
    Step(1, seconds);
    std::this_thread::sleep_for(std::chrono::microseconds(200));
  }
}

}  // namespace engine
