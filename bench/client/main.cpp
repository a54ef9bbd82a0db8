// What the screens before the world cost the main thread, apart from drawing, and how soon the first one is there.
#include <algorithm>
#include <cstdio>

#include "support/client/client_rig.h"
#include "support/client/signing_in.h"
#include "support/engine/own_allocations.h"

namespace orvessa {
namespace {

constexpr int Frames = 120;
constexpr double FrameSeconds = 1.0 / 30;

double OwnMilliseconds(const FrameTimings& timings) {
  double sum = 0;
  for (int step = 0; step < int(FrameStep::Culling); ++step) sum += timings.Milliseconds(FrameStep(step));
  return sum;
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

void Run() {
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

}  // namespace
}  // namespace orvessa

int main() {
  runtime::MainThread::Attach();
  runtime::LogToStandardError(false);
  orvessa::Run();
}
