// Measures the cost of a crowd in town for the real client, as on a device with 8 GB: its own work per frame,
// allocations, draw calls. With GALLIUM_NOOP=1 the software driver accepts every command but shades nothing, which is
// closer to a GPU, and fast.
#include <time.h>

#include <algorithm>
#include <cstdio>

#include "../support/import_watch.h"
#include "actors/actor_features.h"
#include "actors/dressing/avatar_armor.h"
#include "actors/dressing/avatar_skin_merge.h"
#include "engine/device/device.h"
#include "engine/scene/scene.h"
#include "sandbox/sandbox_servers.h"
#include "settings/graphics/game_graphics_settings.h"
#include "support/client/client_rig.h"
#include "support/client/signing_in.h"
#include "support/engine/own_allocations.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr int Crowd = 160, Frames = 60, SettlingFrames = 60;
constexpr double FrameSeconds = 1.0 / 30;

class Town {
 public:
  Town() {
    // Only the frames that are reported are drawn: the software driver needs long for each.
    rig.engine.drawing.skipsScreen = true;
    GameGraphicsSettings::SetCharacterLimit(0);
    GameGraphicsSettings::SetAnimationDetail(32);
    rig.Until([&] { return rig.features.host.GameContentReady(); });
    SignInTo(rig, servers);
    rig.Play("tap .lobby-enter");
    rig.Until([&] { return rig.client.InWorld() && !actors.state.visible.empty(); });
    LookAtTheSquare();
    rig.Play("loaded");
    // Measures processor time of the thread, so that neither the software driver nor a busy machine counts.
    rig.engine.timings.observer = [this](std::string_view step, bool begins) {
      drawing |= step == StepName(FrameStep::Culling);
      if (!drawing && (begins ? depth++ : --depth) == 0)
        own += begins ? -support::ThreadUsedMs() : support::ThreadUsedMs();
    };
  }

  // Runs a frame and returns the client's own time in milliseconds.
  double Frame() {
    // Ignores frames that are slow only because of the software driver.
    actors.state.lod.ResetPressure();
    clock.Advance(FrameSeconds);
    drawing = false;
    own = 0;
    rig.engine.Step(FrameSeconds);
    return own;
  }

  void Arrive() {
    servers.RunCommand(Concat("crowd ", Crowd));
    int frames = 0, mostPublished = 0;
    double longest = 0, longestPublishing = 0;
    int calm = 0;
    rig.Until([&] {
      ++frames;
      longest = std::max(longest, Frame());
      mostPublished = std::max(mostPublished, actors.spawner.Budget().Published());
      longestPublishing = std::max(longestPublishing, actors.spawner.Budget().Seconds() * 1000);
      calm = actors.state.visible.size() >= Crowd && actors.templates.LoadsRunning() == 0 ? calm + 1 : 0;
      return calm >= SettlingFrames;
    });
    std::printf(
        "%d arrive at once, in %d frames. At most %d avatars in a frame (limit 8), made in %.2f ms of the clock\n"
        "(none is begun after 2). Longest frame, with imports and dressing: %.2f ms.\n",
        Crowd, frames, mostPublished, longestPublishing, longest);
  }

  void Report(const char* name) {
    for (int frame = 0; frame < SettlingFrames; ++frame) Frame();
    // Also measures undrawn frames, because between drawn ones the software driver empties the processor's caches,
    // which a GPU would not.
    std::vector<double> times, undrawn;
    for (int frame = 0; frame < Frames; ++frame) undrawn.push_back(Frame());
    std::ranges::sort(undrawn);
    rig.engine.drawing.skipsScreen = false;
    Frame();
    std::vector<std::int64_t> allocations, draws;
    for (int frame = 0; frame < Frames; ++frame) {
      const OwnAllocations counted;
      const double milliseconds = Frame();
      const std::int64_t count = counted.Count();
      times.push_back(milliseconds);
      allocations.push_back(count);
      draws.push_back(rig.engine.drawing.statistics.counts.draws);
    }
    std::ranges::sort(times);
    std::ranges::sort(allocations);
    std::ranges::sort(draws);
    int moving = 0, dressed = 0;
    for (const auto& [id, shown] : actors.state.visible) {
      moving += rig.client.stores.world.Find(id)->moving;
      dressed += shown.view.armor && shown.view.armor->AppearanceKnown();
    }
    std::printf("%-28s %6zu %6d %7d %7.2f %7.2f %8.2f %12lld %6lld\n", name, actors.state.visible.size(), moving,
                dressed, times[Frames / 2], times[Frames * 95 / 100], undrawn[Frames / 2],
                (long long)allocations[Frames / 2], (long long)draws[Frames / 2]);
    rig.Picture(Concat("bench-actors-", ++pictures));
    rig.engine.drawing.skipsScreen = true;
    std::fflush(stdout);
  }

  void Unmerge() {
    for (auto& [id, shown] : actors.state.visible) {
      if (!shown.view.armor) continue;
      shown.view.armor->mergeSkins = false;
      shown.avatar->Find<AvatarSkinMerge>()->Restore();
    }
  }

  ManualClock clock;
  SandboxServers servers{{.inhabitants = 0, .clock = &clock}};
  ClientRig rig{{.graphics = Graphics::Offscreen,
                 .width = 960,
                 .height = 540,
                 .clock = &clock,
                 .prepare = [](Device& device) { device.facts.memoryMb = 8192; },
                 .sampleGame = true}};
  ActorFeatures& actors = *rig.features.actorFeatures;

 private:
  // Looks at the square from a place where nearly the whole crowd is visible.
  void LookAtTheSquare() {
    if (Camera* gameplay = rig.engine.scene.mainCamera.Get()) gameplay->SetEnabled(false);
    SceneObject& eye = SceneObject::Create("Benchmark camera");
    eye.SetLocal({EnginePosition(SandboxSquare) + Vec3(0, 1.1f, 2.4f), LookAlong({0, -0.35f, -1})});
    rig.engine.scene.mainCamera = eye.Add<Camera>();
  }

  bool drawing = false;
  double own = 0;
  int depth = 0, pictures = 0;
};

void Run() {
  Town town;
  std::printf("%-28s %6s %6s %7s %7s %7s %8s %12s %6s\n", "Own work, ms (limit 2)", "shown", "moving", "dressed",
              "median", "95 %", "undrawn", "allocations", "draws");
  town.Report("alone");
  town.Arrive();
  town.Report("crowd");
  town.actors.crowd.SetMode(2);
  town.Report("with the crowd tier");
  town.actors.crowd.SetMode(0);
  town.Unmerge();
  town.Report("without merging");
}

}  // namespace
}  // namespace orvessa

int main() {
  runtime::MainThread::Attach();
  runtime::LogToStandardError(false);
  orvessa::Run();
}
