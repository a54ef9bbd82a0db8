#include "app/start_hooks.h"

#include "data/languages/localization_service.h"
#include "data/tables/class_name_catalog.h"
#include "engine/device/device.h"
#include "engine/device/this_device.h"
#include "engine/start_hooks.h"
#include "measure/load_profiler.h"
#include "measure/perf_flags.h"
#include "measure/stall_stage_log.h"
#include "protocol/deployment.h"
#include "protocol/localization.h"
#include "runtime/preferences.h"

namespace orvessa {
namespace {

struct Hook {
  StartPhase phase;
  const char* name;
  void (*run)(const AppOptions& options, Device& device);
};

constexpr Hook Hooks[] = {
    {StartPhase::Reset, "language", [](const AppOptions&, Device&) { L::Publish({}, nullptr); }},
    {StartPhase::Reset, "class names", [](const AppOptions&, Device&) { ClassNameCatalog::Reset(); }},
    {StartPhase::Reset, "stall log",
     [](const AppOptions&, Device& device) { StallStageLog::Reset(device.facts.isDevelopmentBuild); }},

    {StartPhase::Prepare, "version",
     [](const AppOptions&, Device& device) { device.facts.appVersion = Deployment::Current().versionName; }},
    {StartPhase::Prepare, "storage",
     [](const AppOptions& options, Device& device) {
       MakeFolders(options.dataFolder);
       Prefs().Open(options.dataFolder / "preferences.json");
       AddFileServices(device, options.dataFolder, options.pick);
     }},
    {StartPhase::Prepare, "language",
     [](const AppOptions& options, Device& device) {
       LocalizationService::Reset(options.dataFolder, device.facts.language);
       LocalizationService::Initialize();
     }},
    {StartPhase::Prepare, "class names", [](const AppOptions&, Device&) { ClassNameCatalog::Register(); }},
    {StartPhase::Prepare, "load profile",
     [](const AppOptions& options, Device& device) {
       const DeviceFacts& facts = device.facts;
       LoadProfiler::Install(options.dataFolder, {facts.appVersion, facts.engineVersion, facts.model, facts.system,
                                                  Concat(facts.processor, " x", facts.processors), facts.memoryMb});
     }},
    {StartPhase::Prepare, "flags",
     [](const AppOptions& options, Device&) { PerfFlags::LoadStartupFlags(options.dataFolder); }},
};

}  // namespace

Subscription AddStartHooks(const AppOptions& options) {
  for (const Hook& hook : Hooks)
    AddStartHook(hook.phase, hook.name, [&hook, options] { hook.run(options, Engine::Current().device); });
  return Subscription([] {
    for (const Hook& hook : Hooks) RemoveStartHook(hook.phase, hook.name);
  });
}

}  // namespace orvessa
