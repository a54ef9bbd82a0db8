#include "app/application.h"

#include <algorithm>

#include "app/sample_inspection.h"
#include "app/start_hooks.h"
#include "diagnostics/reports/problem_reports.h"
#include "diagnostics/viewer/resource_viewer.h"
#include "engine/device/device.h"
#include "engine/render/display.h"
#include "engine/render/drawing.h"
#include "measure/load_profiler.h"
#include "protocol/deployment.h"
#include "runtime/preferences.h"
#include "runtime/text.h"
#include "sandbox/sandbox_content.h"
#include "ui/shell/display_scale.h"

namespace orvessa {
namespace {

constexpr std::size_t LargestScript = 1 << 20;

// Creates the data folder, without which the client could store nothing. A new folder is private, since it holds names,
// places and reports. An existing one stays as it is, since it may also hold other things.
AppOptions WithRealDataFolder(AppOptions options) {
  try {
    const bool isNew = !InfoOf(options.dataFolder);
    MakeFolders(options.dataFolder);
    std::error_code refused;
    if (isNew) std::filesystem::permissions(options.dataFolder, std::filesystem::perms::owner_all, refused);
    if (refused) LogWarning("[App] The data folder stays open to others: ", refused.message());
  } catch (const Error& error) {
    throw StartError(Concat("The data folder ", options.dataFolder.string(), " cannot be made: ", error.Message()));
  }
  options.dataFolder = RealPath(options.dataFolder);
  return options;
}

// Starts the engine with a window. If there is no display, a run that ends by itself draws offscreen.
Engine StartEngine(const AppOptions& options) {
  EngineOptions wanted = options.engine;
  try {
    return Engine(wanted);
  } catch (const NotSupportedError& error) {
    const bool endsByItself = !options.script.empty() || options.frames || !options.screenshot.empty();
    if (wanted.graphics != Graphics::Window || !endsByItself) throw StartError(error.Message());
    LogInfo("[App] Drawing offscreen. ", error.Message());
  }
  wanted.graphics = Graphics::Offscreen;
  return Engine(wanted);
}

}  // namespace

Application::Application(const AppOptions& wanted, const std::function<void(Device&)>& prepare)
    : options(WithRealDataFolder(wanted)), startHooks(AddStartHooks(options)), engine(StartEngine(options)) {
  if (options.inspect && !Deployment::Current().sampleContent)
    throw StartError("There is nothing to inspect: this deployment has no sample game");
  if (prepare) prepare(engine.device);
  engine.drawing.skipsScreen = options.picturesOnly;
  engine.display.SetTitle("Orvessa");
  if (options.problemReports) reports = std::make_unique<ProblemReports>(engine, options.dataFolder, *options.clock);
  const auto configureHost = [this](HostConfiguration& host) {
    options.configureHost ? options.configureHost(host) : ConfigureGame(host);
    const HostSettings& settings = host.Settings();
    if (reports && settings.game) reports->store->UseOrigin(settings.game->origin, settings.network);
  };
  client = SceneObject::Create("Orvessa").Add<MobileGameClient>(
      engine, ClientOptions{options.dataFolder, options.downloads, options.clock, configureHost, options.world});
  if (!client->IsBuilt()) throw InvalidOperationError("The client could not start");
  if (options.sandbox) {
    Client().Features().exit.leaveSandbox = nullptr;  // "Characters" leads to the lobby, as on any other server
    Client().Features().sandbox.Enter();
  }
  if (options.inspect) Client().Features().viewer->Open();
  // Reads the accounts before the first frame, or a sign-in would have to wait for them.
  Client().Features().accounts.EnsureAccountVault();
}

Application::~Application() {
  LogFailure("[App] The preferences were not saved", [] { Prefs().Flush(); });
  LoadProfiler::Shutdown();
}

void Application::ConfigureGame(HostConfiguration& host) {
  const Deployment& deployment = Deployment::Current();
  if (!deployment.sampleContent && deployment.contentOrigin.empty()) return;  // uses only packaged content
  if (deployment.sampleContent) {
    sampleGame = std::make_unique<SandboxContent>();
    host.ConfigureNetwork(sampleGame->Network());
  }
  if (options.inspect) return InspectSampleGame(host);
  const Uri origin = sampleGame ? SandboxContent::Origin() : Uri::Parse(deployment.contentOrigin).value();
  host.ConfigureGameDelivery(origin, EquipmentReleaseKeyRotation::Deployed().current, deployment.versionCode);
}

std::unique_ptr<InputScript> Application::Play(std::string_view text) {
  return MakePlayerScript(Client().Features(), text);
}

// Adjusts the scale of the interface, since a window, unlike a phone's screen, can change its size or move to another
// monitor.
void Application::FollowWindowSize() {
  const DeviceFacts& facts = engine.device.facts;
  if (facts.isPhone || options.engine.graphics != Graphics::Window) return;
  Client().Features().ui.uiScale = DisplayScale({.height = std::min(facts.width, facts.height), .dpi = facts.dpi});
}

bool Application::Run() {
  const std::unique_ptr<InputScript> script =
      options.script.empty() ? nullptr : Play(SkipMark(DecodeUtf8(ReadFile(options.script, LargestScript))));
  const Subscription ending = engine.frameEnded.Subscribe([&] {
    FollowWindowSize();
    if ((script && script->IsFinished()) || (options.frames && engine.frame.number >= *options.frames)) engine.Quit();
  });
  Client().Features().health.watchdog.Start();
  try {
    engine.Run();
  } catch (const std::exception& error) {
    if (reports) reports->ReportEnd(&error);
    throw;
  }

  if (!options.screenshot.empty()) engine.savePicture(RealPath(options.screenshot));
  if (script && !script->IsFinished()) LogError("[Script] The program ended before the script did");
  return !script || (script->IsFinished() && !script->Failure());
}

}  // namespace orvessa
