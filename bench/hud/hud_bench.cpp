#include <benchmark/benchmark.h>

#include <ctime>
#include <thread>

#include "hud/combat_features.h"
#include "hud/hud_features.h"
#include "sandbox/packets/message_packets.h"
#include "settings/graphics/game_graphics_settings.h"
#include "support/client/window_rig.h"
#include "world/camera/gallery_camera.h"

// The interface's share of a frame of the whole application, without graphics: from the first step of the interface
// pass, over timers, styles and layout, to the finished list of what is to be drawn. In time of the main thread.
namespace orvessa {
namespace {

constexpr int SettlingFrames = 300, FightFrames = 1200, FramesBetweenLines = 15, Crowd = 80;
constexpr float CameraPitch = 75, CameraDistance = 24;

double ThreadSeconds() {
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
}

// On the crowded square, with a full party, a pet, effects, and a foe who takes long to fall.
struct Fight : WindowRig {
  Fight() : WindowRig({.sampleGame = true}, SandboxOptions::AllInhabitants) {
    GameGraphicsSettings::SetNameplates(NameplateRange::Far);
    Command(Concat("crowd ", Crowd));
    for (const char* command :
         {"party 8", "pet", "effect 7011 50", "effect 7004 40", "effect 7010", "foe 60005", "target Белый"})
      Command(command);
    features.uiPass.updaters.insert(features.uiPass.updaters.begin(), {"clock", [this] { began = ThreadSeconds(); }});
    Until([this] { return features.templates.LoadsRunning() == 0 && features.hud->state.skin->Remote(); });
    // From above, where no body hides another's name. Names appear one by one, as their sight is tested.
    features.hud->context.camera.SetGameplayPitchDegrees(CameraPitch);
    features.hud->context.camera.JumpToDistance(CameraDistance);
    Advance(3);
    for (int frame = 0; frame < SettlingFrames; ++frame) InterfaceSeconds();
  }

  double InterfaceSeconds() {
    clock.Advance(PanelTester::FrameSeconds);
    player.Frame();
    return ThreadSeconds() - began;
  }
  int Names() const {
    int shown = 0;
    for (const auto& [id, actor] : client.stores.world.Entities())
      shown += features.fighting->nameplates.ShownFace(id) != nullptr;
    return shown;
  }

  double began = 0;
};

void FrameOfAFight(benchmark::State& state) {
  Fight rig;
  const Bytes line = packets::Chat(
      {.objectId = 8, .name = "Эйра", .text = "Говорят, у маяка опять видели волков.", .playerSpeaker = true});
  const int rebuilds = rig.features.uiPass.RebuildCount();
  std::vector<double> times;
  double names = 0;
  for (auto _ : state) {
    if (times.size() % FramesBetweenLines == 0) rig.features.packets.ApplyWorldPacket({line, rig.clock.Now()});
    state.SetIterationTime(times.emplace_back(rig.InterfaceSeconds()));
    names += rig.Names();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));  // the servers' turn
  }
  std::ranges::sort(times);
  state.counters["p99_ms"] = times[times.size() * 99 / 100] * 1000;
  state.counters["names"] = names / double(times.size());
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
