#include "support/client/window_rig.h"

#include "data/languages/localization_service.h"
#include "measure/load_profiler.h"
#include "measure/stall_stage_log.h"
#include "objects/object_features.h"
#include "protocol/localization.h"
#include "support/client/careful_player.h"

namespace orvessa {
namespace {

// Longest step of the clock, in seconds: after a longer one the session would consider the server silent.
constexpr double LongestStep = 1;
// Longer than any label waits before it reads its source again.
constexpr double PollSeconds = 0.3;
// Enough for the frame counter's current measurement, a whole new one, and the strip's next look at it.
constexpr double FrameCounterSeconds = 3;

RigOptions Placed(RigOptions options, WindowSurroundings& surroundings) {
  options.clock = &surroundings.clock;
  options.world = &surroundings.world;
  return options;
}

}  // namespace

WindowRig::WindowRig(RigOptions options, int inhabitants)
    : WindowSurroundings(inhabitants),
      ClientRig(Placed(options, *this)),
      windows(*features.windows),
      draws(options.graphics != Graphics::None),
      delivered(options.sampleGame) {
  if (options.sampleGame) Until([&] { return features.host.GameContentReady(); });
  SignInTo(*this, servers);
  Play("tap .lobby-enter");
  Until([&] { return client.InWorld(); });
  Settle();
  Sent();
}

WindowRig::~WindowRig() {
  if (!expectsErrors) EXPECT_THAT(log.All(LogLevel::Error), testing::IsEmpty());
}

void WindowRig::Settle() {
  ClientRig::Settle();
  ClientRig::Settle();  // some answers make the client ask again
  do player.Frame(PollSeconds);
  while (features.uiPass.RebuildPending());
}

void WindowRig::Command(std::string_view line) {
  servers.RunCommand(line);
  Settle();
}

void WindowRig::Receive(ByteSpan packet) {
  ClientRig::Receive(packet);
  Settle();
}

void WindowRig::Tap(std::string_view what) {
  const auto find = [&] {
    const Ref<Element> target = FindOnScreen(player.GetPanel(), what);
    if (!target) throw KeyNotFoundError(Concat("Nothing to tap: ", what));
    return target;
  };
  ScrollIntoView(find());
  player.Frame();
  // That frame may have rebuilt the window.
  if (!CountsPresses(find()) || IsStalePress(player.GetPanel(), find()->PanelRect().Center())) LookAtScreen(player);
  player.Tap(find());
  Settle();
}

void WindowRig::Type(std::string_view field, std::string_view text) {
  Tap(field);
  player.Get<TextField>(field)->SetValue("");
  player.Type(text);
  Settle();
}

void WindowRig::Advance(double seconds) {
  for (double left = seconds; left > 0; left -= LongestStep) {
    clock.Advance(std::min(left, LongestStep));
    ClientRig::Settle();
  }
  Settle();
}

void WindowRig::Open(GameWindowKind kind) {
  windows.Open(kind);
  Settle();
}

void WindowRig::Disconnect() {
  features.disconnect({});
  Settle();
}

int WindowRig::AllocationsWhileStill(int frames) {
  // In a development build both log a line about each frame that a busy machine makes slow.
  LoadProfiler::Stop("test");
  StallStageLog::Reset(/*developmentBuild=*/false);
  // This updater reads the battery's files every few seconds, whatever is on the screen.
  std::erase_if(features.uiPass.updaters, [](const auto& updater) { return std::string_view(updater.name) == "heat"; });
  // A loaded template may request another one, as a body does for its weapon. Meanwhile the long frames of Settle drop
  // out of the frame counter, whose colour they would change.
  // The film of the town's screen opens, or fails, whenever its worker gets to that.
  const auto loaded = [&] {
    const DunmarCinemaPlayback* film = features.objects->cinema.Playback();
    return features.templates.LoadsRunning() + features.templates.gaits.PendingCount() == 0 &&
           !(film && film->Notice() == L::T("Загрузка видео…"));
  };
  do {
    Until(loaded);
    player.Wait(FrameCounterSeconds);
  } while (!loaded());
  // Allocations of a still screen recur in every attempt; those for late results of a worker or the server do not.
  constexpr int Attempts = 4;
  int allocations = 1;
  for (int attempt = 0; attempt < Attempts && allocations > 0; ++attempt) {
    allocations = 0;
    for (int frame = -frames; frame < frames; ++frame) {  // the first half lets buffers reach their size
      player.Frame();
      if (frame >= 0) allocations += player.Counts().allocations;
    }
  }
  return allocations;
}

void WindowRig::Picture(std::string_view name) {
  if (!draws) return;
  for (const std::string_view language : {"en", "ru"}) {
    LocalizationService::SetLanguage(language);
    for (const bool phone : {true, false}) {
      phone ? Resize(1600, 720, 2) : Resize(1280, 720, 1);
      Settle();
      if (delivered)
        Until([&] {
          return std::ranges::all_of(features.document.safe->FindAll<ui::Image>(),
                                     [](const auto& image) { return image->HasPicture() || !image->IsVisible(); });
        });
      Settle();
      ClientRig::Picture(Concat(name, phone ? "-phone-" : "-", language));
    }
  }
}

}  // namespace orvessa
