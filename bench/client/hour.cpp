/*
 * Repeats a scripted round of play on one client and prints the memory of the process after each,
 * so that growth shows as a difference between rounds. PlayForMinutes creates an Hour, which
 * enters the world, and then calls PlayRound and Report in turn. The client is kept for the whole
 * run, so whatever a round leaves behind is still counted in the next.
 */
#include "hour.h"

#include <malloc.h>

#include "../support/visit.h"
#include "engine/device/device.h"
#include "engine/device/memory.h"
#include "support/live_bytes.h"
#include "windows/game_windows.h"

namespace orvessa {
namespace {

constexpr std::string_view Round = R"(
# A shop in town.
sandbox teleport 82640 148370
at 82640 148370
loaded
face 45 14
choose Ивона
tap @Ивона
tap товар
tap #commerce-add-1539
tap #window-close
gone #commerce
minute 400
weather 1
frames 30

# A wolf on the pasture.
sandbox teleport pasture
at 79000 148000
loaded
face 0 14
minute 900
weather 0
chosen
tap #hud-primary-action
fallen

# Across the border and over the bridge; then into the snow.
sandbox speed 600
sandbox teleport 71500 147800
at 71500 147800
loaded
sandbox walk border
at 65700 148000
sandbox walk bridge
at 63300 148000
loaded
sandbox teleport snow
at 82000 -115000
loaded
minute 1330
weather 3
frames 60
weather -1
minute -1
sandbox teleport square
at 82550 148200
loaded
)";

constexpr std::string_view OutAndIn = R"(
exit
tap #exit-to-lobby
tap .lobby-enter
loaded
)";

constexpr std::string_view Panels[] = {"inventory", "skills", "stats", "macros", "actions", "menu"};

class Hour final : public Visit {
 public:
  Hour() : Visit({}) {
    servers.Intercept({});  // the rig keeps each request
    Enter("From the button to the first frame, with downloads");
  }

  void PlayRound() {
    // A round that failed may have left a window open, and the script starts without one.
    rig.features.windows->Close();
    Play(std::string(Round));
    for (const std::string_view tab : Panels) Play(Concat("panel ", tab, "\nframes 20\ntap #panel-close\nframes 5"));
    // Starts at 1, so the kind with value 0 is not opened, while Last itself is. Each window is
    // closed before the next opens.
    for (int kind = 1; kind <= int(GameWindowKind::Last); ++kind) {
      Play(Concat("open ", NameOf(GameWindowKind(kind)), "\nframes 20"));
      rig.features.windows->Close();
      Play("frames 5");
    }
    Play(std::string(OutAndIn));
  }

  void Report(int round, double minutes) {
    // In glibc's figures uordblks leaves out blocks that were mapped on their own. Adding hblkhd
    // gives everything in use.
    const struct mallinfo2 heap = mallinfo2();
    constexpr double Mb = 1 << 20;
    std::printf("%3d %5.1f min: %4.0f MB; heap %5.1f used, %5.1f free; %6.2f own objects", round, minutes,
                double(rig.engine.device.memory->Figures().value().resident) / Mb,
                double(heap.uordblks + heap.hblkhd) / Mb, double(heap.fordblks) / Mb,
                double(support::OwnLiveBytes()) / Mb);
    // Heap is left out here because the line already gives the heap. Other byte counters are
    // printed in units of 1048576 bytes, live objects as plain numbers.
    for (const Counter& counter : rig.engine.drawing.statistics.Counters()) {
      if (counter.unit == "bytes" && counter.name != "Heap")
        std::printf(", %s %.1f", counter.name.data(), counter.value / Mb);
      if (counter.name.starts_with("Live") || counter.name == "Objects")
        std::printf(", %s %.0f", counter.name.data(), counter.value);
    }
    std::printf("\n");
    std::fflush(stdout);
  }

 private:
  // Few frames are drawn, because the software driver needs long for each.
  static constexpr int FramesForOneDrawn = 300;

  // Frames 300 and 600 are drawn, as their remainder is 0, and 301 to 599 are skipped.
  void Spent(Cost) override { rig.engine.drawing.skipsScreen = rig.engine.frame.number % FramesForOneDrawn != 0; }
};

}  // namespace

void PlayForMinutes(double minutes) {
  Hour hour;
  // Starts after Hour is built, so that signing in and downloads do not use up the minutes.
  const std::int64_t started = Nanoseconds();
  const auto played = [&] { return double(Nanoseconds() - started) / 60e9; };
  // The time is checked only between rounds: with a limit of 60, a round begun at 59.9 is still
  // played. With 0 none is.
  for (int round = 1; played() < minutes; ++round) {
    try {
      hour.PlayRound();
    } catch (const Error& error) {
      // A failed round does not end the run. Its memory is reported too, and the next round goes
      // on with the same client.
      std::printf("Not played to its end: %s\n", error.what());
    }
    hour.Report(round, played());
  }
}

}  // namespace orvessa
