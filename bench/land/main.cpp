// bench_land [VIEW...]: measures the cost of a frame of the sample land at 1280 x 720, and saves a picture of each view
// in build/pictures. SHADOWS=1 switches shadows on.
#include <algorithm>
#include <cstdio>

#include "engine/device/device.h"
#include "runtime/log.h"
#include "settings/graphics/game_graphics_settings.h"
#include "support/engine/pictures.h"
#include "support/host/land_tour.h"

using namespace orvessa;

int main(int argc, char** argv) {
  constexpr int Frames = 20;
  MainThread::Attach();
  LogToStandardError(false);
  // Prints warnings and errors between the rows of the table, while plain information is dropped.
  const Subscription warnings = AddLogSink([](const LogLine& line) {
    if (line.level != LogLevel::Info) std::printf("%s\n", std::string(line.message).c_str());
  });
  Engine engine({.graphics = Graphics::Offscreen});
  // Only the presence of the variable counts: SHADOWS=0 switches them on too.
  const bool shadows = std::getenv("SHADOWS");
  GameGraphicsSettings::SetResolution(RenderResolution::Native);
  if (shadows) GameGraphicsSettings::SetShadows(ShadowQuality::Near);
  GameGraphicsSettings::Apply();
  LandTour tour(engine);
  std::printf("%s\n%-12s %6s %10s %10s %12s %10s\n", engine.device.facts.gpu.c_str(), "view", "draws", "triangles",
              "frame ms", "all CPUs ms", "cull ms");
  for (const LandTour::View& view : LandTour::Views) {
    // Without arguments every view is measured; otherwise only those whose exact name is among
    // them.
    if (argc > 1 && std::find(argv + 1, argv + argc, std::string_view(view.name)) == argv + argc) continue;
    tour.Visit(view);
    // Saved before the clocks start, so writing the picture is not part of the frame time.
    KeepPicture(Concat("land-", view.name, shadows ? "-shadows" : ""));
    const std::int64_t began = Nanoseconds();
    // Processor time of all threads together, so it can exceed the frame time: four threads busy
    // for 10 ms give 40 ms.
    const std::clock_t cpuBegan = std::clock();
    for (int frame = 0; frame < Frames; ++frame) engine.Step();
    ScreenBitmap();  // waits for the GPU
    // Draws, triangles and culling are single values read after the loop, while both times are
    // means over the 20 frames.
    const Statistics& last = engine.drawing.statistics;
    std::printf("%-12s %6d %10d %10.1f %12.1f %10.2f\n", view.name, int(last.counts.draws), int(last.counts.triangles),
                double(Nanoseconds() - began) / 1e6 / Frames,
                1000.0 * double(std::clock() - cpuBegan) / CLOCKS_PER_SEC / Frames,
                last.stepMs[int(FrameStep::Culling)]);
  }
}
