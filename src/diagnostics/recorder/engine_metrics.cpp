/*
 * Reads a fixed table of engine figures after each frame and adds them up over a window. Each row
 * of the table pairs a name and unit with a function, and the row's position is the index into
 * both `latest` and `sums`. Read updates the two arrays, while Take hands out the sums and starts
 * again from zero. The latest values survive a Take.
 */
#include "diagnostics/recorder/engine_metrics.h"

#include "engine/engine.h"
#include "engine/render/drawing.h"

namespace orvessa {
namespace {

struct Source {
  const char *name, *unit;
  double (*read)(const Engine& engine);
};

// Adds up the listed steps, so the row for frame rendering contains culling, skinning and drawing,
// which also have rows of their own. Totalling all rows would count them twice.
template <FrameStep... Steps>
double Step(const Engine& engine) {
  return (engine.timings.Milliseconds(Steps) + ...);
}
// Without graphics the counts are NaN instead of zero, so Read leaves them out of the sums.
template <auto Count>
double Drawn(const Engine& engine) {
  return engine.options.graphics == Graphics::None ? NAN : double(engine.drawing.statistics.counts.*Count);
}
// Take compares against this function's address to mark a figure as not provided. A row without a
// figure must use it, not another function that returns NaN.
double Absent(const Engine&) { return NAN; }

// The first seven rows must keep the order of EngineMetrics::Index. With fewer rows than Count,
// the remaining ones would have a null `read`, which Read calls without a test.
constexpr Source Sources[EngineMetrics::Count] = {
    {"Main thread", "ms", [](const Engine& engine) { return engine.timings.mainThreadMs; }},
    {"Render thread", "ms", Absent},
    {"Draws", "count", Drawn<&DrawCounts::draws>},
    {"Batches", "count", Drawn<&DrawCounts::batches>},
    {"Shader passes", "count", Drawn<&DrawCounts::batches>},  // a batch ends where program or material changes
    {"Triangles", "count", Drawn<&DrawCounts::triangles>},
    {"Heap allocated in frame", "bytes", Absent},
    {"Physics", "ms", Absent},
    {"Clips", "ms", Step<FrameStep::Clips>},
    {"Gui", "ms", Step<FrameStep::Gui>},
    {"Showing", "ms", Step<FrameStep::Showing>},
    {"Wait for the frame rate", "ms",
     [](const Engine& engine) { return engine.timings.waitMs - engine.timings.Milliseconds(FrameStep::Showing); }},
    {"Updates", "ms", Step<FrameStep::Updates>},
    {"Garbage collection", "ms", Absent},
    {"Frame rendering", "ms", Step<FrameStep::Culling, FrameStep::Skinning, FrameStep::Drawing>},
    {"Drawing", "ms", Step<FrameStep::Drawing>},
    {"Culling", "ms", Step<FrameStep::Culling>},
    {"Wait for the render thread", "ms", Absent},
    {"Renderers", "ms", Absent},
    {"Skinning", "ms", Step<FrameStep::Skinning>},
    {"Early clips", "ms", Absent},
    {"Layout", "ms", Step<FrameStep::Layout>},
    {"Painting", "ms", Step<FrameStep::Painting>},
    {"Late updates", "ms", Step<FrameStep::LateUpdates>},
    {"Posted work", "ms", Step<FrameStep::PostedWork>},
    {"Fixed physics", "ms", Absent},
    {"Audio", "ms", Absent},
};

}  // namespace

EngineMetrics::EngineMetrics() {
  latest.fill(NAN);
  // Called only to give the sums their names and units; the returned copy is dropped.
  Take();
}

void EngineMetrics::Read(const Engine& engine) {
  for (int index = 0; index < Count; ++index) {
    const double value = latest[index] = Sources[index].read(engine);
    // A frame without a value does not raise the count: 4, NaN and 6 give a sum of 10 over 2
    // frames.
    if (std::isnan(value)) continue;
    PerformanceMetric& sum = sums[index];
    ++sum.count;
    sum.sum += value;
    sum.max = std::max(sum.max, value);
  }
}

std::vector<PerformanceMetric> EngineMetrics::Take() {
  std::vector<PerformanceMetric> taken(sums.begin(), sums.end());
  for (int index = 0; index < Count; ++index)
    sums[index] = {Sources[index].name, Sources[index].unit, Sources[index].read != Absent};
  return taken;
}

}  // namespace orvessa
