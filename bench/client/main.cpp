// Measures the whole client. Without an argument it runs the first three of these parts, otherwise the one named:
//   screens  time of the main thread, without drawing, on the screens before the world, and until the first is shown
//   square   frames on the town's square with everything at once. With GALLIUM_NOOP=1 Mesa draws nothing
//   memory   memory of the process on that square, by owner; with the software driver it includes what a graphics card
//            would hold. Run it without GALLIUM_NOOP, under which Mesa itself leaks
//   hour [MINUTES]  memory of the process after each round through land and windows. Also without GALLIUM_NOOP
#include <array>
#include <cstdio>
#include <fstream>

#include "../support/visit.h"
#include "actors/actor_features.h"
#include "effects/combat/combat_visual_pool.h"
#include "effects/effect_features.h"
#include "engine/device/device.h"
#include "engine/device/memory.h"
#include "hour.h"
#include "runtime/text_numbers.h"
#include "settings/graphics/game_graphics_settings.h"
#include "support/engine/own_allocations.h"
#include "support/live_bytes.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

constexpr int Frames = 120;
constexpr double FrameSeconds = 1.0 / 30;

double OwnMilliseconds(const FrameTimings& timings) {
  double sum = 0;
  for (int step = 0; step < int(FrameStep::Culling); ++step) sum += timings.Milliseconds(FrameStep(step));
  return sum;
}

// Resident memory of the program and its libraries, in bytes.
struct MappedFiles {
  std::int64_t all = 0, driver = 0;
};

MappedFiles ReadMappedFiles() {
  MappedFiles files;
  bool isFile = false, isDriver = false;
  std::ifstream maps("/proc/self/smaps");
  for (std::string line; std::getline(maps, line);) {
    // The first line of a mapping begins with its address, the lines describing it with a name.
    if (line.find('-') < line.find(' ')) {
      isFile = line.find('/') != line.npos;
      isDriver = std::ranges::any_of(std::array{"_dri.so", "libgallium", "libLLVM", "libEGL", "libGLES", "libglapi"},
                                     [&](const char* library) { return line.find(library) != line.npos; });
    } else if (long kilobytes = 0; isFile && std::sscanf(line.c_str(), "Rss: %ld", &kilobytes) == 1) {
      files.all += kilobytes << 10;
      if (isDriver) files.driver += kilobytes << 10;
    }
  }
  return files;
}

void Report(const char* name, ClientRig& rig, const std::function<void(int frame)>& act = {}) {
  std::vector<double> own;
  own.reserve(Frames);
  const OwnAllocations allocations;
  for (int frame = 0; frame < Frames; ++frame) {
    if (act) act(frame);
    rig.engine.Step(FrameSeconds);
    own.push_back(OwnMilliseconds(rig.engine.timings));
  }
  const double allocated = double(allocations.Count()) / Frames;
  std::ranges::sort(own);
  std::printf("%-44s %8.3f %8.3f %8.3f %12.1f\n", name, own[Frames / 2], own[Frames * 95 / 100], own.back(), allocated);
}

void MeasureTheScreens() {
  const std::int64_t started = Nanoseconds();
  ClientRig rig({.graphics = Graphics::Offscreen});
  std::printf("To the first picture of the sign-in screen: %.2f s (limit 2)\n\n",
              double(Nanoseconds() - started) / 1e9);
  std::printf("%-44s %8s %8s %8s %12s\n", "Own work of a frame, ms (limit 2)", "median", "95 %", "longest",
              "allocations");

  rig.Play("wait 1");
  Report("sign-in, still (limit: no allocation)", rig);
  Report("sign-in, built anew in every frame", rig, [&](int) { rig.features.ui.toolkitDirty = true; });
  rig.Play("tap #auth-login\ntext devyard\ntap #auth-enter");
  AwaitLobby(rig);
  rig.Play("wait 3");
  Report("lobby, still (limit: no allocation)", rig);
  Report("lobby, another character every tenth frame", rig, [&](int frame) { rig.client.selected = frame / 10 % 4; });
  Report("lobby, another character every third frame", rig, [&](int frame) { rig.client.selected = frame / 3 % 4; });
}

// The town's square with 160 players, the most that are ever shown, 20 of whom cast at a boar; rain, a party and a busy
// chat.
class Evening final : public Visit {
 public:
  Evening() : Visit({.inhabitants = 0}) {
    // Few frames are drawn: without GALLIUM_NOOP the software driver needs long for each.
    rig.engine.drawing.skipsScreen = !std::getenv("GALLIUM_NOOP");
    GameGraphicsSettings::SetCharacterLimit(0);
    Enter("From the button to the first frame, with downloads");
    // Looks from above, so that most of the players are in the picture.
    rig.features.view.Orbit().SetGameplayPitchDegrees(Pitch);
    rig.features.view.Orbit().JumpToDistance(Distance);
    servers.RunCommand("dummy 150");
    servers.RunCommand(Concat("crowd ", Players, ' ', Casters));
    servers.RunCommand("party 8");
    Play("weather 1\nloaded");
    int calm = 0;
    PlayUntil([&] {
      const bool loading = actors.state.visible.size() < Players || actors.templates.LoadsRunning() > 0;
      return (calm = loading ? 0 : calm + 1) >= CalmFrames;
    });
    Play("loaded");
  }

  void ReportFrames() {
    costs.clear();
    particles = 0;
    PlayUntil([&] { return costs.size() >= Frames; });
    std::vector<double> own, gl;
    for (const Cost& cost : costs) {
      own.push_back(cost.own);
      gl.push_back(cost.gl);
    }
    std::printf(
        "Own work, ms: median %.2f (limit 6, aim 4), 99 %% %.2f (limit 12), most %.2f; in GL %.2f. "
        "%zu actors, %ld draws, up to %d particles of skills\n",
        Percentile(own, 50), Percentile(own, 99), Percentile(own, 100), Percentile(gl, 50), actors.state.visible.size(),
        long(rig.engine.drawing.statistics.counts.draws), particles);
    std::fflush(stdout);
  }

  void ReportMemory() {
    rig.engine.drawing.skipsScreen = false;
    costs.clear();
    PlayUntil([&] { return costs.size() >= DrawnFrames; });
    const MemoryFigures memory = rig.engine.device.memory->Figures().value();
    const MappedFiles files = ReadMappedFiles();
    const std::int64_t own = support::OwnLiveBytes();
    const auto megabytes = [](std::int64_t bytes) { return long(bytes >> 20); };
    std::printf("The process holds %ld MB (limit 600):\n", megabytes(memory.resident));
    std::printf("  %4ld own objects\n", megabytes(own));
    std::printf("  %4ld blocks of C libraries, nearly all the graphics driver's; the engine has given it",
                megabytes(memory.nativeHeap - own));
    for (const Counter& counter : rig.engine.drawing.statistics.Counters()) {
      if (counter.unit == "bytes" && counter.name != "Heap")
        std::printf(" %s %.0f", counter.name.data(), counter.value / (1 << 20));
    }
    std::printf("\n  %4ld code and data of the program and its libraries, %ld of them the driver's\n",
                megabytes(files.all), megabytes(files.driver));
    std::printf("  %4ld stacks, compiled shaders, and free blocks in the heap\n",
                megabytes(memory.resident - memory.nativeHeap - files.all));
    rig.Picture("bench-evening");
  }

 private:
  static constexpr int Players = 160, Casters = 20, CalmFrames = 60, Frames = 1000, DrawnFrames = 30;
  static constexpr int FramesBetweenLines = 15;
  static constexpr float Pitch = 28, Distance = 3;

  void Spent(Cost cost) override {
    if (!rig.client.InWorld()) return;
    // Ignores frames that are slow only because of the software driver.
    actors.state.lod.ResetPressure();
    if (CombatVisualPool* pool = rig.features.effects->combat.Pool())
      particles = std::max(particles, pool->SourceEffects().layers.VisibleParticles());
    costs.push_back(cost);
    if (costs.size() % FramesBetweenLines == 0)
      servers.RunCommand(
          Concat("say ", costs.size() / FramesBetweenLines % 2, " Кто со мной к маяку? Нас уже ", costs.size()));
  }

  ActorFeatures& actors = *rig.features.actorFeatures;
  std::vector<Cost> costs;
  int particles = 0;
};

void MeasureTheSquare() {
  Evening evening;
  for (int round = 0; round < 3; ++round) evening.ReportFrames();
}

}  // namespace
}  // namespace orvessa

int main(int count, char** arguments) {
  runtime::MainThread::Attach();
  runtime::LogToStandardError(false);
  if (count > 1 && std::string_view(arguments[1]) == "hour") {
    orvessa::PlayForMinutes(count > 2 ? runtime::ParseDouble(arguments[2]).value() : 60);
    return 0;
  }
  const auto wanted = [&](std::string_view part) { return count < 2 || part == arguments[1]; };
  if (wanted("screens")) orvessa::MeasureTheScreens();
  if (wanted("square")) orvessa::MeasureTheSquare();
  if (wanted("memory")) orvessa::Evening().ReportMemory();
}
