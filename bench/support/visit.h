#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "../support/import_watch.h"
#include "engine/render/drawing.h"
#include "support/client/signing_in.h"

namespace orvessa {

inline double Percentile(std::vector<double> values, int percent) {
  if (values.empty()) return 0;
  std::ranges::sort(values);
  return values[std::min(values.size() - 1, values.size() * percent / 100)];
}

// Runs the real client in the sandbox at 60 frames a second, and measures the cost of each frame. Times are processor
// times of the main thread, which other programs disturb little.
class Visit {
 public:
  explicit Visit(SandboxOptions options) : servers(std::move(options)) {
    rig.engine.timings.observer = [this](std::string_view step, bool begins) {
      if (step == StepName(FrameStep::Drawing) || step == StepName(FrameStep::Showing))
        insideGl += begins ? -support::ThreadUsedMs() : support::ThreadUsedMs();
    };
    rig.Until([&] { return rig.features.host.GameContentReady(); });
    SignInTo(rig, servers);
  }
  ~Visit() { rig.engine.timings.observer = {}; }

  void Enter(const char* name) {
    rig.Play("see .lobby-enter\nwait 1");
    const std::int64_t started = Nanoseconds();
    rig.Play("tap .lobby-enter");
    PlayUntil([&] { return rig.client.InWorld(); });
    do Frame();
    while (rig.engine.drawing.isCovered);
    std::printf("%-58s %.2f s\n", name, double(Nanoseconds() - started) / 1e9);
  }

  void Play(const std::string& text) {
    const std::unique_ptr<InputScript> script = rig.app.Play(text);
    script->AddCommand("sandbox", [this](std::string_view line) { servers.RunCommand(line); });
    PlayUntil([&] { return script->IsFinished(); });
    if (script->Failure()) throw InvalidOperationError(*script->Failure());
  }

  void PlayUntil(const std::function<bool()>& done) {
    while (!done()) {
      const auto next = std::chrono::steady_clock::now() + FrameTime;
      Frame();
      std::this_thread::sleep_until(next);
    }
  }

 protected:
  // Milliseconds of the client's own work, and of the steps that pass the picture to the driver.
  struct Cost {
    double own, gl;
  };
  // Called after each frame.
  virtual void Spent(Cost) {}

  void Frame() {
    rig.log.Clear();  // it would count as memory that is not given back
    insideGl = 0;
    const double started = support::ThreadUsedMs();
    rig.engine.Step();
    Spent({support::ThreadUsedMs() - started - insideGl, insideGl});
  }

  SandboxServers servers;
  ClientRig rig{{.graphics = Graphics::Offscreen, .sampleGame = true}};

 private:
  static constexpr auto FrameTime = std::chrono::microseconds(16'667);

  double insideGl = 0;
};

}  // namespace orvessa
