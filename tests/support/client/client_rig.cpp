#include "support/client/client_rig.h"

#include <thread>

#include "data/languages/localization_service.h"
#include "engine/device/device.h"
#include "engine/render/display.h"
#include "support/engine/pictures.h"

namespace orvessa {
namespace {

constexpr double PatienceSeconds = 60;

FilePath DataFolder(const RigOptions& options, const support::TempFolder& own) {
  return options.dataFolder.empty() ? own.Path() : options.dataFolder;
}

}  // namespace

ClientRig::ClientRig(const RigOptions& options)
    : app({.engine = {options.graphics, options.width, options.height},
           .dataFolder = DataFolder(options, folder),
           .clock = options.clock,
           .configureHost = options.configureHost,
           .world = options.world},
          [&](Device& device) {
            // The machine that runs the tests has no say in the language.
            device.facts.language = options.deviceLanguage;
            LocalizationService::Reset(DataFolder(options, folder), options.deviceLanguage);
            LocalizationService::Initialize();
            if (options.prepare) options.prepare(device);
          }),
      engine(app.GetEngine()),
      features(app.Client().Features()),
      client(features.client),
      player(features.document.panel) {
  features.ui.uiScale = options.scale;
  player.Frame();
}

void ClientRig::Until(const std::function<bool()>& done) {
  const double end = Clock::System().Now() + PatienceSeconds;
  while (!done()) {
    if (Clock::System().Now() > end) throw TimeoutError("Still waiting; the client says: " + client.message);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    // Real time: on a busy machine no notice leaves the screen sooner than it would for a player.
    if (!engine.Step() && !done()) throw InvalidOperationError("The application has quit");
  }
}

void ClientRig::Play(std::string_view text) {
  const std::unique_ptr<InputScript> script = app.Play(text);
  script->patience = PatienceSeconds / 2;
  Until([&] { return script->IsFinished(); });
  if (script->Failure()) throw InvalidOperationError(*script->Failure() + "; the client says: " + client.message);
}

void ClientRig::Resize(int width, int height, float scale) {
  engine.display.Resize(width, height);
  features.ui.uiScale = scale;
  player.Frame();
}

void ClientRig::Picture(std::string_view name) {
  player.Frame();
  KeepPicture(name);
}

}  // namespace orvessa
