/*
 * Times frames of the user interface under several loads. Most cases go through TimeLoad, which
 * builds one tester and one load, and then TimeFrames, which applies a change and draws a frame in
 * each iteration. WindowOpened and LabelsMeasuredFirst build a new tester in each iteration
 * instead and report the time themselves, because only a part of the iteration counts. The budgets
 * are only text in the labels: nothing compares them with the results.
 */
#include <benchmark/benchmark.h>

#include <chrono>

#include "runtime/text_numbers.h"
#include "support/allocations.h"
#include "support/engine/panel_loads.h"

// Each case times whole frames of an engine without graphics, and names its budget for one core of a desktop machine.
namespace engine::ui {
namespace {

template <class F>
void TimeFrames(benchmark::State& state, PanelTester& ui, const char* budget, F change) {
  // This frame takes the cost of the first layout, so that the loop measures only what the change
  // causes.
  ui.Frame();
  for (auto _ : state) {
    change();
    ui.Frame();
  }
  // Read once after the loop and stored as plain counters, which the library does not divide by
  // the iterations.
  const PanelTester::Numbers& counts = ui.Counts();
  state.counters["rounds"] = counts.rounds;
  state.counters["measured"] = counts.measured;
  state.counters["painted"] = counts.painted;
  state.counters["vertices"] = counts.vertices;
  state.counters["draws"] = counts.drawCalls;
  state.SetLabel(Concat("budget ", budget));
}

// The load is built on the tester and therefore declared after it, so that it is also destroyed
// first. A null `change` measures frames in which nothing happens.
template <class Load>
void TimeLoad(benchmark::State& state, void (Load::*change)(), const char* budget) {
  PanelTester ui(LoadScreen);
  Load load(ui);
  TimeFrames(state, ui, budget, [&] {
    if (change) (load.*change)();
  });
}

// The type of the load must be named here, because it cannot be deduced from nullptr.
void HudAtRest(benchmark::State& state) { TimeLoad<HudLoad>(state, nullptr, "20 us"); }
void HudMoving(benchmark::State& state) { TimeLoad(state, &HudLoad::Animate, "300 us"); }
void HudArranged(benchmark::State& state) { TimeLoad(state, &HudLoad::Arrange, "300 us"); }
void WindowTextChanged(benchmark::State& state) { TimeLoad(state, &WindowLoad::ChangeText, "200 us"); }
void WindowScrolledByRow(benchmark::State& state) { TimeLoad(state, &WindowLoad::ScrollByRow, "300 us"); }
void WindowClassOnRoot(benchmark::State& state) { TimeLoad(state, &WindowLoad::ToggleClass, "20 ms"); }
void ListScrolledByPage(benchmark::State& state) { TimeLoad(state, &ListLoad::ScrollByPage, "1000 us"); }

// Splits the opening of a window into stages. If building ends at 10 ms, the styles at 25 and the
// frame at 45, of which painting took 8, the counters get 10, 15, 12 and 8, which add up to the
// whole 45.
void WindowOpened(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  using Milliseconds = std::chrono::duration<double, std::milli>;
  // Sums the values of all iterations. The flag makes the library divide the sum by their number
  // at the end.
  const auto mean = [&](const char* name, double value) {
    state.counters[name].value += value;
    state.counters[name].flags = benchmark::Counter::kAvgIterations;
  };
  for (auto _ : state) {
    PanelTester ui(LoadScreen);
    const support::Allocations allocations;
    const auto began = Clock::now();
    const WindowLoad window(ui);
    const auto built = Clock::now();
    // The root hears of its styles when all elements have theirs, and before the layout.
    Clock::time_point styled;
    ui.Root()->On<StylesResolved>([&] { styled = Clock::now(); });
    ui.Frame();
    const auto ended = Clock::now();

    const double painting = ui.GetEngine().timings.Milliseconds(FrameStep::Painting);
    // The library expects seconds. Creating the tester is left out, as `began` is taken after it.
    state.SetIterationTime(std::chrono::duration<double>(ended - began).count());
    mean("building_ms", Milliseconds(built - began).count());
    mean("styles_ms", Milliseconds(styled - built).count());
    mean("layout_ms", Milliseconds(ended - styled).count() - painting);
    mean("picture_ms", painting);
    mean("bytes_per_element",
         static_cast<double>(allocations.Bytes()) / (WindowLoad::Rows * WindowLoad::ElementsPerRow));
  }
  state.SetLabel("budget 60 ms");
}

// Each iteration gets a new tester, so its labels have not been through an earlier frame of the
// same engine. Only the layout step is reported, converted to seconds: 8 ms become 0.008.
void LabelsMeasuredFirst(benchmark::State& state) {
  for (auto _ : state) {
    PanelTester ui(LoadScreen);
    AddLabelsLoad(ui);
    ui.Frame();
    state.SetIterationTime(ui.GetEngine().timings.Milliseconds(FrameStep::Layout) / 1000);
  }
  state.SetLabel("budget 10 ms");
}

BENCHMARK(HudAtRest)->Unit(benchmark::kMicrosecond);
BENCHMARK(HudMoving)->Unit(benchmark::kMicrosecond);
BENCHMARK(HudArranged)->Unit(benchmark::kMicrosecond);
// With manual time, each iteration must call SetIterationTime, as the library's own clock is not
// used for the result.
BENCHMARK(WindowOpened)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(WindowTextChanged)->Unit(benchmark::kMicrosecond);
// Scrolls through the list only once, because the second time no row would need painting.
BENCHMARK(WindowScrolledByRow)->Unit(benchmark::kMicrosecond)->Iterations(WindowLoad::Rows - 20);
BENCHMARK(WindowClassOnRoot)->Unit(benchmark::kMillisecond);
BENCHMARK(ListScrolledByPage)->Unit(benchmark::kMicrosecond);
BENCHMARK(LabelsMeasuredFirst)->Unit(benchmark::kMillisecond)->UseManualTime();

}  // namespace
}  // namespace engine::ui
