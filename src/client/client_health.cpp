/*
 * Ties device events to their reactions in the constructor, then applies the stored settings once,
 * so that the client starts with them before any event arrives. After that, Observe passes the
 * frame's time and the power service to the thermal governor.
 */
#include "client/client_health.h"

#include "engine/device/device.h"
#include "engine/device/stack_dump.h"
#include "engine/engine.h"
#include "measure/memory_pressure.h"
#include "measure/perf_flags.h"
#include "settings/controls/control_settings.h"
#include "settings/graphics/game_graphics_settings.h"
#include "settings/power/screen_settings.h"
#include "settings/power/thermal_governor.h"
#include "settings/sound/game_audio_settings.h"

namespace orvessa {
namespace {

// Without a stack dump service the result is an empty function. Otherwise the lambda shares
// ownership, so the service lives as long as the callback.
std::function<void()> DumpBy(std::shared_ptr<StackDump> service) {
  if (!service) return {};
  return [service] { service->Request(); };
}

}  // namespace

ClientHealth::ClientHealth(Engine& engine)
    : watchdog(DumpBy(engine.device.stackDump)),
      engine(engine),
      lowMemory(engine.lowMemory.Subscribe([] { MemoryPressure::Raise(); })),
      flags(PerfFlags::Changed().Subscribe([](std::string_view key) {
        if (key == "bench") GameGraphicsSettings::Apply();
      })),
      focus(engine.focusChanged.Subscribe([&engine](bool focused) { ScreenSettings::Apply(engine.device, focused); })) {
  ControlSettings::LoadLeftHanded();
  GameGraphicsSettings::Apply();
  GameAudioSettings::ApplyMaster();
  ScreenSettings::Apply(engine.device);
}

void ClientHealth::Observe() { ThermalGovernor::Tick(engine.frame.now, engine.device.power.get()); }

}  // namespace orvessa
