// Measures the real client on the sample land. Runs all of these parts, or the one named by the argument:
//   way          frames while entering, and on the way from the square into the wood. With GALLIUM_NOOP=1 Mesa draws
//                nothing
//   teleports    objects and memory after each of ten visits to the snow. Run it without GALLIUM_NOOP, under which
//                Mesa itself leaks
//   square       frames a second on the square with its townspeople
//   environment  time per frame for sky, weather, sea and light: by day, in a storm at night and in a blizzard
//   firsts       the longest frames when something is seen for the first time: a skill, rain, dusk, far lands. All
//                frames are drawn, and the driver finds no shader in its cache
// The time of a frame is the processor time of the main thread, which other programs disturb little.
#include <cstdio>

#include "../support/visit.h"
#include "host/host_world.h"
#include "import/pacing/world_import_budget.h"
#include "measure/perf_flags.h"
#include "sample_game/places.h"
#include "support/allocations.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

namespace places = sample::places;

// Waypoints around trees, at which the server's straight walk would stop.
constexpr sample::Point RoadBend{71500, 147800, -3500}, BeyondTheBridge{60500, 148000, -3560};
constexpr float LowPitch = 14;  // towards the horizon, where there is most to draw
constexpr int Gallop = 600;     // five times the running speed: saves time, and gives the streaming less time, too

// Calls a function right before or right after the late update that moves the environment.
template <int When>
struct LateProbe final : Component {
  static constexpr int Order = When;
  explicit LateProbe(std::function<void()> call) : call(std::move(call)) {}
  void OnLateUpdate() override { call(); }
  std::function<void()> call;
};

class Tour final : public Visit {
 public:
  using Visit::Visit;

  void Enter(const char* name) {
    Visit::Enter(name);
    rig.features.view.Orbit().SetGameplayPitchDegrees(LowPitch);
    frames.clear();
  }
  // Uses a small picture, for which the driver needs the same programs as for a large one, but less time per frame.
  void Shrink() { rig.Resize(320, 180, 0.25f); }
  void Leave() { rig.Play("exit\ntap #exit-to-lobby\nsee .lobby-enter"); }

  void Hurry() { servers.RunCommand(Concat("speed ", Gallop)); }
  void Go(sample::Point to) { Send("walk", to); }
  void Teleport(sample::Point to) {
    Send("teleport", to);
    Play("loaded");
  }

  // Draws a few frames. Not all are drawn, because loaded content appears bit by bit in each frame, and the software
  // driver needs long for one.
  void Glance() {
    constexpr int Frames = 3;
    rig.engine.drawing.skipsScreen = false;
    for (int i = 0; i < Frames; ++i) Frame();
    rig.engine.drawing.skipsScreen = true;
    frames.clear();
  }

  static void Heading() {
    std::printf("\n%-30s %6s | %6s %6s %6s %9s | %6s | %5s %9s | %s\n", "Frames in play, ms", "frames", "median",
                "99 %", "most", "99 % holes", "in GL", "draws", "triangles", "no ground");
    std::printf("%-30s %6s | %6d %6d %6s %9s | %6s | %5d %9s | %d\n", "limit", "", 2, 8, "", "", "", 500, "", 0);
  }
  // Reports the frames since the last report.
  void Report(const char* name) {
    std::vector<double> own, whole, withHoles, gl;
    DrawCounts most;
    int groundless = 0;
    for (const Sample& frame : frames) {
      own.push_back(frame.cost.own);
      (frame.holes ? withHoles : whole).push_back(frame.cost.own);
      gl.push_back(frame.cost.gl);
      most.draws = std::max(most.draws, frame.counts.draws);
      most.triangles = std::max(most.triangles, frame.counts.triangles);
      groundless += !frame.ground;
    }
    std::printf("%-30s %6zu | %6.2f %6.2f %6.2f %9.2f | %6.2f | %5ld %9ld | %d\n", name, frames.size(),
                Percentile(own, 50), Percentile(whole, 99), Percentile(own, 100), Percentile(withHoles, 99),
                Percentile(gl, 50), most.draws, most.triangles, groundless);
    reported.insert(reported.end(), frames.begin(), frames.end());
    frames.clear();
  }
  void ReportAll(const char* name) {
    frames = std::exchange(reported, {});
    Report(name);
  }
  void ReportHoldings(int round) {
    frames = {};
    std::printf("%2d:", round);
    for (const Counter& counter : rig.engine.drawing.statistics.Counters()) {
      if (counter.unit == "bytes") std::printf(" %s %.1f MB,", counter.name.data(), counter.value / (1 << 20));
      if (counter.name == "Objects" || counter.name.starts_with("Live"))
        std::printf(" %s %.0f,", counter.name.data(), counter.value);
    }
    std::printf("\b \n");
  }
  // Measures the step that updates the environment, which also includes the render budget and the culling of details.
  void ReportEnvironment(const char* name) {
    constexpr std::size_t Frames = 600;
    std::vector<double> times;
    times.reserve(Frames);
    std::optional<support::Allocations> counting;
    std::int64_t allocations = 0;
    double started = 0;
    const Owned<SceneObject> probes(SceneObject::Create("Probes"));
    probes->Add<LateProbe<14>>([&] {
      counting.emplace();
      started = support::ThreadUsedMs();
    });
    probes->Add<LateProbe<16>>([&] {
      times.push_back(support::ThreadUsedMs() - started);
      allocations += counting->Count();
    });
    PlayUntil([&] { return times.size() == Frames; });
    std::printf("%-24s median %.3f ms, 99 %% %.3f, most %.3f (limit 0.3); %ld allocations (limit 0)\n", name,
                Percentile(times, 50), Percentile(times, 99), Percentile(times, 100), allocations);
  }
  // Reports the longest frames since the last report, in play and on loading screens.
  void ReportLongest(const char* name) {
    const auto longest = [](const std::vector<Cost>& costs) {
      Cost most{};
      for (const Cost& cost : costs) most = {std::max(most.own, cost.own), std::max(most.gl, cost.gl)};
      return most;
    };
    std::vector<Cost> playing;
    for (const Sample& frame : std::exchange(frames, {})) playing.push_back(frame.cost);
    const Cost play = longest(playing), load = longest(std::exchange(loading, {}));
    std::printf("%-28s %8.1f %8.1f | %8.1f %8.1f\n", name, play.own, play.gl, load.own, load.gl);
  }
  void ReportFrameRate() {
    constexpr int Frames = 150;
    const std::int64_t started = Nanoseconds();
    const double mainBefore = support::ThreadUsedMs(), allBefore = support::UsedMs(CLOCK_PROCESS_CPUTIME_ID);
    for (int i = 0; i < Frames; ++i) rig.engine.Step();
    const DrawCounts& counts = rig.engine.drawing.statistics.counts;
    std::printf("%.1f frames a second (limit 15): %ld draws, %ld triangles, %zu actors\n",
                Frames * 1e9 / double(Nanoseconds() - started), counts.draws, counts.triangles,
                rig.features.actors.visible.size());
    std::printf("A frame at render scale %.2f takes %.1f ms of the main thread, and %.1f of all threads\n",
                rig.engine.drawing.quality.renderScale, (support::ThreadUsedMs() - mainBefore) / Frames,
                (support::UsedMs(CLOCK_PROCESS_CPUTIME_ID) - allBefore) / Frames);
    rig.Picture("bench-square");
  }

 private:
  struct Sample {
    Cost cost;
    DrawCounts counts;
    bool holes, ground;
  };

  void Send(const char* how, sample::Point to) {
    servers.RunCommand(Concat(how, ' ', to.x, ' ', to.y, ' ', to.z));
    Play(Concat("at ", to.x, ' ', to.y));
  }

  void Spent(Cost cost) override {
    const bool inWorld = std::exchange(playing, rig.client.InWorld() && !rig.engine.drawing.isCovered);
    const SceneObject* avatar = rig.features.actors.Avatar(rig.client.stores.world.PlayerId());
    if (!playing) loading.push_back(cost);
    if (!inWorld || !playing || !avatar) return;
    frames.push_back({cost, rig.engine.drawing.statistics.counts, LoadingSituation::Now().viewHoles,
                      rig.features.host.World().TryGround(avatar->Position()).has_value()});
  }

  std::vector<Sample> frames, reported;
  std::vector<Cost> loading;
  bool playing = false;
};

void MeasureTheWay() {
  Tour visit({.inhabitants = 0});
  visit.Enter("From the button to the first frame, with downloads");
  visit.Play("loaded");
  visit.Leave();
  visit.Enter("The same with everything cached (limit 3)");

  Tour::Heading();
  visit.Play("loaded\nwait 2");
  visit.Hurry();
  visit.Report("arriving on the square");
  visit.Go({places::Square.x - 300, places::WestGate.at.y, places::Square.z});
  visit.Go(places::Pasture);
  visit.Report("through the town");
  visit.Go(RoadBend);
  visit.Go(places::BorderStone);
  visit.Report("over the meadows");
  visit.Go(BeyondTheBridge);
  visit.Report("across the border, in the wood");
  visit.Teleport(places::SnowCamp);
  visit.Report("arriving in the snow");
  visit.ReportAll("the whole way");
}

void MeasureTeleports() {
  // Otherwise a far chunk would be merged only if it happened to arrive while the view has no holes, and the counts
  // would vary.
  PerfFlags::Set("mergeinview", 0);
  const AtExit restore([] { PerfFlags::Set("mergeinview", 1); });
  Tour visit({.inhabitants = 0});
  visit.Enter("From the button to the first frame, with downloads");
  std::printf("\nBack on the square after each visit to the snow (limit: as after the second)\n");
  for (int round = 1; round <= 10; ++round) {
    for (const sample::Point place : {places::SnowCamp, places::Square}) {
      visit.Glance();
      visit.Teleport(place);
    }
    visit.ReportHoldings(round);
  }
}

void MeasureTheEnvironment() {
  Tour visit({.inhabitants = 0});
  visit.Enter("From the button to the first frame, with downloads");
  visit.Play("loaded\nwait 5");
  visit.ReportEnvironment("the square by day");
  visit.Teleport(places::Quay);
  visit.Play("minute 135\nweather 2\nwait 30");  // long enough to hear both thunders
  visit.ReportEnvironment("a storm at night");
  visit.Teleport(places::SnowCamp);
  visit.Play("weather 4\nwait 2");
  visit.ReportEnvironment("a blizzard");
}

void MeasureTheFirsts() {
  const auto enter = [](Tour& visit) {
    visit.Shrink();
    visit.Enter("From the button to the first frame, with downloads");
    visit.Play("minute 720\nweather 0\nloaded\nwait 5");
  };
  const support::TempFolder cache;
  setenv("MESA_SHADER_CACHE_DIR", (cache / "rain").c_str(), true);
  {
    Tour visit({.inhabitants = 0});
    enter(visit);
    std::printf("\n%-28s %8s %8s | %8s %8s\n", "The longest frame, ms", "own work", "driver", "loading:", "driver");
    std::printf("%-28s %8d %8d |\n", "limit", 12, 400);
    visit.ReportLongest("arriving");
    visit.Play("aim 7008\ntap #ground-aim-cast\ngone #ground-aim-cast\nwait 3");
    visit.ReportLongest("the first skill");
    visit.Play("weather 1\nwait 5");
    visit.ReportLongest("the first rain");
  }
  setenv("MESA_SHADER_CACHE_DIR", (cache / "dusk").c_str(), true);
  Tour visit({.inhabitants = 0});
  enter(visit);
  visit.ReportLongest("arriving again");
  for (int minute = 1080; minute <= 1320; minute += 10) visit.Play(Concat("minute ", minute, "\nwait 0.2"));
  visit.ReportLongest("the first dusk");
  visit.Play("minute 720\nwait 1");
  visit.Teleport(places::SnowCamp);
  visit.Play("wait 3");
  visit.ReportLongest("a far teleport to the snow");
  visit.Teleport(places::Square);
  visit.Play("wait 3");
  visit.ReportLongest("and back");
}

void MeasureTheSquare() {
  Tour visit(SandboxOptions{});
  visit.Enter("From the button to the first frame, with downloads");
  visit.Play("loaded\nwait 5");
  visit.ReportFrameRate();
}

}  // namespace
}  // namespace orvessa

int main(int count, char** arguments) {
  runtime::MainThread::Attach();
  runtime::LogToStandardError(false);
  const auto wanted = [&](std::string_view part) { return count < 2 || part == arguments[1]; };
  if (wanted("way")) orvessa::MeasureTheWay();
  if (wanted("teleports")) orvessa::MeasureTeleports();
  if (wanted("environment")) orvessa::MeasureTheEnvironment();
  if (wanted("square")) orvessa::MeasureTheSquare();
  if (wanted("firsts")) orvessa::MeasureTheFirsts();
}
