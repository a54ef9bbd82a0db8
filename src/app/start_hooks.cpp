/*
 * Holds one table of the steps that clear the program's shared state and then fill it from the
 * options and the device's facts, and registers them with the engine. Each row names its phase,
 * and the engine's device is looked up only when a row runs. The subscription that is returned
 * walks the same table to take the rows out again.
 */
#include "app/start_hooks.h"

#include "content/delivery/content_delivery_session.h"
#include "data/languages/localization_service.h"
#include "data/tables/class_name_catalog.h"
#include "engine/device/device.h"
#include "engine/device/this_device.h"
#include "engine/start_hooks.h"
#include "import/geometry/runtime_shader_resources.h"
#include "import/pacing/glb_read_buffers.h"
#include "import/pacing/job_worker_policy.h"
#include "measure/load_profiler.h"
#include "measure/memory_pressure.h"
#include "measure/perf_flags.h"
#include "measure/stall_stage_log.h"
#include "protocol/deployment.h"
#include "protocol/localization.h"
#include "runtime/preferences.h"
#include "settings/graphics/game_display_settings.h"
#include "settings/graphics/game_graphics_settings.h"
#include "settings/power/thermal_governor.h"

namespace orvessa {
namespace {

// Phase and name together identify a hook on removal, so no two rows may share both. The names
// "language" and "class names" each occur twice, but in different phases.
struct Hook {
  StartPhase phase;
  const char* name;
  // A plain function pointer, so the lambdas capture nothing and get all they need as arguments.
  // This lets the table be constexpr.
  void (*run)(const AppOptions& options, Device& device);
};

// Rows are registered from top to bottom. Keep "version" above "load profile", which reads the
// appVersion that it sets.
constexpr Hook Hooks[] = {
    {StartPhase::Reset, "language", [](const AppOptions&, Device&) { L::Publish({}, nullptr); }},
    {StartPhase::Reset, "class names", [](const AppOptions&, Device&) { ClassNameCatalog::Reset(); }},
    {StartPhase::Reset, "settings",
     [](const AppOptions&, Device&) {
       GameGraphicsSettings::Reset();
       GameDisplaySettings::Reset();
       ThermalGovernor::Reset();
       MemoryPressure::Reset();
     }},
    {StartPhase::Reset, "stall log",
     [](const AppOptions&, Device& device) { StallStageLog::Reset(device.facts.isDevelopmentBuild); }},

    {StartPhase::Prepare, "version",
     [](const AppOptions&, Device& device) { device.facts.appVersion = Deployment::Current().versionName; }},
    {StartPhase::Prepare, "storage",
     [](const AppOptions& options, Device& device) {
       Prefs().Open(options.dataFolder / "preferences.json");
       AddFileServices(device, options.dataFolder, options.pick);
     }},
    {StartPhase::Prepare, "language",
     [](const AppOptions& options, Device& device) {
       // Reset receives the folder and the language, while Initialize takes no arguments, so it
       // comes second.
       LocalizationService::Reset(options.dataFolder, device.facts.language);
       LocalizationService::Initialize();
     }},
    {StartPhase::Prepare, "class names", [](const AppOptions&, Device&) { ClassNameCatalog::Register(); }},
    {StartPhase::Prepare, "load profile",
     [](const AppOptions& options, Device& device) {
       const DeviceFacts& facts = device.facts;
       // The processor's name and count are joined: a name P with 8 processors is recorded as "P
       // x8".
       LoadProfiler::Install(options.dataFolder, {facts.appVersion, facts.engineVersion, facts.model, facts.system,
                                                  Concat(facts.processor, " x", facts.processors), facts.memoryMb});
     }},
    {StartPhase::Prepare, "imports",
     [](const AppOptions&, Device& device) {
       JobWorkerPolicy::Configure(device.facts.processors);
       GlbReadBuffers::SizeFor(device.facts.memoryMb);
       ContentDeliverySession::SizeTileDescriptorBudget(device.facts.memoryMb);
       RuntimeShaderResources::Initialize();
     }},
    {StartPhase::Prepare, "flags",
     [](const AppOptions& options, Device&) { PerfFlags::LoadStartupFlags(options.dataFolder); }},
};

}  // namespace

Subscription AddStartHooks(const AppOptions& options) {
  // The lambda can refer to its row because the table lasts as long as the program. The options
  // are copied, since the caller's object may be gone when the hook runs.
  for (const Hook& hook : Hooks)
    AddStartHook(hook.phase, hook.name, [&hook, options] { hook.run(options, Engine::Current().device); });
  return Subscription([] {
    for (const Hook& hook : Hooks) RemoveStartHook(hook.phase, hook.name);
  });
}

}  // namespace orvessa
