#include <benchmark/benchmark.h>

#include <ctime>
#include <thread>

#include "hud/hud_features.h"
#include "hud/others_hud.h"
#include "sandbox/packets/message_packets.h"
#include "settings/graphics/game_graphics_settings.h"
#include "support/client/window_rig.h"
#include "world/camera/game_camera.h"

// Measures the interface's share of a frame of the whole application, without graphics: from the first step of the
// interface pass, including timers, styles and layout, to the finished draw list, in processor time of the main thread.
namespace orvessa {
namespace {

constexpr int FightFrames = 1200, FramesBetweenLines = 15, Crowd = 80, WantedNames = 48, MostFrames = 20 * FightFrames;
constexpr float Pitch = 70, Distance = 24, DegreesPerSecond = 10;

double ThreadSeconds() {
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
}

// A fight on the crowded square, with a full party, a pet, effects, and an enemy who takes long to defeat.
struct Fight : WindowRig {
  Fight() : WindowRig({.sampleGame = true}, SandboxOptions::AllInhabitants) {
    GameGraphicsSettings::SetNameplates(NameplateRange::Far);
    Command(Concat("crowd ", Crowd));
    for (const char* command :
         {"party 8", "pet", "effect 7011 50", "effect 7004 40", "effect 7010", "foe 60005", "target Белый"})
      Command(command);
    features.uiPass.updaters.insert(features.uiPass.updaters.begin(), {"clock", [this] { began = ThreadSeconds(); }});
    // Looks from above, so that no character hides another's name.
    features.view.Orbit().SetGameplayPitchDegrees(Pitch);
    features.view.Orbit().JumpToDistance(Distance);
    Until([this] { return features.templates.LoadsRunning() == 0 && features.hud->state.skin->Remote(); });
    Advance(3);
  }

  double InterfaceSeconds() {
    clock.Advance(PanelTester::FrameSeconds);
    player.Frame();
    return ThreadSeconds() - began;
  }
  int Names() const {
    int shown = 0;
    for (const auto& [id, actor] : client.stores.world.Entities())
      shown += features.othersHud->nameplates.ShownFace(id) != nullptr;
    return shown;
  }

  double began = 0;
};

// Turns the camera, so that every name moves. A name that replaces another one is shown only after a visibility check:
// so the mean is taken over the frames that show all 48 names, the percentile over all frames.
void FrameOfAFight(benchmark::State& state) {
  Fight rig;
  rig.features.view.Orbit().benchSpinDegreesPerSecond = DegreesPerSecond;
  const Bytes line = packets::Chat(
      {.objectId = 8, .name = "Эйра", .text = "Говорят, у маяка опять видели волков.", .playerSpeaker = true});
  const int rebuilds = rig.features.uiPass.RebuildCount();
  std::vector<double> times;
  for (auto _ : state) {
    do {
      if (times.size() % FramesBetweenLines == 0) rig.features.packets.ApplyWorldPacket({line, rig.clock.Now()});
      times.push_back(rig.InterfaceSeconds());
      std::this_thread::sleep_for(std::chrono::milliseconds(1));  // gives the servers time to run
    } while (rig.Names() < WantedNames && times.size() < MostFrames);
    if (rig.Names() < WantedNames) {
      state.SkipWithError(Concat("only ", rig.Names(), " names are shown").c_str());
      break;
    }
    state.SetIterationTime(times.back());
  }
  state.counters["frames"] = double(times.size());
  std::ranges::sort(times);
  state.counters["p99_ms"] = times[times.size() * 99 / 100] * 1000;
  state.counters["names"] = rig.Names();
  state.counters["rebuilds"] = rig.features.uiPass.RebuildCount() - rebuilds;
  state.SetLabel("budget 1 ms, no rebuild");
}
BENCHMARK(FrameOfAFight)->UseManualTime()->Iterations(FightFrames)->Unit(benchmark::kMillisecond);

void FullRebuild(benchmark::State& state) {
  Fight rig;
  for (auto _ : state) {
    rig.features.ui.toolkitDirty = true;
    state.SetIterationTime(rig.InterfaceSeconds());
  }
  state.counters["elements"] = double(rig.features.document.hud->FindAll().size());
  state.SetLabel("budget 10 ms");
}
BENCHMARK(FullRebuild)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);

void StillFrame(benchmark::State& state) {
  Fight rig;
  state.counters["allocations"] = rig.AllocationsWhileStill(200);
  for (auto _ : state) {
    rig.player.Frame();
    state.SetIterationTime(ThreadSeconds() - rig.began);
  }
  state.SetLabel("no allocations");
}
BENCHMARK(StillFrame)->UseManualTime()->Iterations(300)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace orvessa
