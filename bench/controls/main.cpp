// Measures the cost of the camera, a tap and a new street for the real client in town, as processor time of the main
// thread.
#include <algorithm>
#include <cstdio>

#include "../support/import_watch.h"
#include "controls/control_features.h"
#include "engine/device/device.h"
#include "engine/render/camera.h"
#include "engine/render/drawing.h"
#include "sandbox/sandbox_servers.h"
#include "settings/graphics/game_graphics_settings.h"
#include "support/client/client_rig.h"
#include "support/client/signing_in.h"
#include "world/camera/game_camera.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr int Crowd = 160;
constexpr double FrameSeconds = 1.0 / 30;

template <class F>
double Milliseconds(F work) {
  const double began = support::UsedMs(CLOCK_THREAD_CPUTIME_ID);
  work();
  return support::UsedMs(CLOCK_THREAD_CPUTIME_ID) - began;
}

// Takes the times by value, so sorting leaves the caller's order alone. There must be at least
// one. Of 128 times it prints those at index 64, 121 and 127.
void Print(const char* name, double limit, std::vector<double> times) {
  std::ranges::sort(times);
  std::printf("%-44s %6.1f %8.3f %8.3f %8.3f\n", name, limit, times[times.size() / 2], times[times.size() * 95 / 100],
              times.back());
}

class Town {
 public:
  Town() {
    rig.engine.drawing.skipsScreen = true;
    GameGraphicsSettings::SetCharacterLimit(0);
    rig.Until([&] { return rig.features.host.GameContentReady(); });
    SignInTo(rig, servers);
    rig.Play("tap .lobby-enter\n loaded");
  }

  // Walks from the square to the west gate while the camera turns, so that every house is new to it.
  void Walk() {
    std::vector<double> frames, cameras;
    // At 30 frames a second this is 2 degrees a frame.
    camera.benchSpinDegreesPerSecond = 60;
    camera.SetHeightSlider(0.4f);
    servers.RunCommand("teleport 82200 148000");
    rig.Settle();
    rig.Play("at 82200 148000");
    servers.RunCommand("walk 80700 148000");
    rig.Until([&] {
      frames.push_back(Milliseconds([&] { Frame(); }));
      // Called on its own after the frame has been timed, so that the camera's cost stands alone
      // and is not added to the frame's.
      cameras.push_back(Milliseconds([&] { camera.OnLateUpdate(); }));
      // The walk leads towards smaller x, from 82200 to 80700. It counts as done 50 short of the
      // goal, so the exact end need not be reached.
      return ToServer(camera.Target()->Position()).x < 80750;
    });
    // The same camera serves the taps later, which need a view that stands still.
    camera.benchSpinDegreesPerSecond = 0;
    Print("the camera with its obstruction", 0.3, cameras);
    Print("a frame in a new street, without drawing", 8, frames);
  }

  void TapIntoCrowd() {
    constexpr int Columns = 16, Rows = 8;
    servers.RunCommand("teleport square");
    servers.RunCommand(Concat("crowd ", Crowd));
    // Taps begin only when the whole crowd is shown and no template is loading, so that the first
    // tap meets as many actors as the last.
    rig.Until([&] {
      Frame();
      return rig.features.actors.visible.size() >= Crowd && rig.features.templates.LoadsRunning() == 0;
    });
    std::vector<double> taps;
    for (int cell = 0; cell < Columns * Rows; ++cell) {
      // Aims at the middle of each cell of a 16 by 8 grid. Cell 17 is column 1, row 1, which gives
      // 1.5/16 of the width and 1.5/8 of the height.
      const Vec2 point =
          camera.View().PixelSize() * Vec2((cell % Columns + 0.5f) / Columns, (cell / Columns + 0.5f) / Rows);
      taps.push_back(Milliseconds([&] { rig.features.controls->combat.Tap(point); }));
      // A tap may start a walk or choose a target. Both are undone outside the measured time, so
      // that each tap starts from a similar state.
      rig.features.controls->movement.routed.CancelMapMovement();
      rig.Settle();
      rig.features.controls->combat.Clear();
      rig.Settle();
    }
    Print("a tap into a crowd of 160", 4, taps);
  }

 private:
  // The servers and the client share this clock, so it has to move by the same time as the
  // engine's step.
  void Frame() {
    clock.Advance(FrameSeconds);
    rig.engine.Step(FrameSeconds);
  }

  // The order of these members matters: servers and rig keep to the clock's address, and camera
  // refers into rig, so each must be built after what it uses.
  ManualClock clock;
  SandboxServers servers{{.inhabitants = 0, .clock = &clock}};
  ClientRig rig{{.graphics = Graphics::Offscreen,
                 .clock = &clock,
                 .prepare = [](Device& device) { device.facts.memoryMb = 8192; },
                 .sampleGame = true}};
  GameCamera& camera = rig.features.view.Orbit();
};

}  // namespace
}  // namespace orvessa

int main() {
  runtime::MainThread::Attach();
  runtime::LogToStandardError(false);
  std::printf("%-44s %6s %8s %8s %8s\n", "Milliseconds", "limit", "median", "95 %", "longest");
  orvessa::Town town;
  // Walks first, because the crowd called up for the taps would add to the frames measured in the
  // street.
  town.Walk();
  town.TapIntoCrowd();
}
