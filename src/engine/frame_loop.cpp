/*
 * Makes the engine's systems, takes them through each frame and ends them. Run and Step both lead
 * to Advance, which adds up the time passed, polls the platform and then runs a frame or, while
 * paused, only handles reports. Pauses, focus changes and low memory wait in `reports` until then,
 * and Quit sets a flag that Advance checks after the frame. `current` is set before the first
 * system is made and cleared after the last is gone, so Engine::Current() can be called throughout
 * their lives.
 */
#include "engine/engine.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

#include "engine/audio/audio.h"
#include "engine/collision/collision_world.h"
#include "engine/device/device.h"
#include "engine/device/this_device.h"
#include "engine/draw/fonts.h"
#include "engine/gui/gui.h"
#include "engine/input/input.h"
#include "engine/platform_events.h"
#include "engine/render/display.h"
#include "engine/render/drawing.h"
#include "engine/resources.h"
#include "engine/scene/object_table.h"
#include "engine/scene/scene.h"
#include "engine/start_hooks.h"
#include "engine/ui/panels.h"
#include "runtime/clock.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/main_thread.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

constexpr double LongestStep = 1.0 / 3;
constexpr double UsualFrameRate = 60;
constexpr double PausedPollSeconds = 0.05;

void Sleep(double seconds) { std::this_thread::sleep_for(std::chrono::duration<double>(seconds)); }

}  // namespace

// If this throws, ~Systems does not run, so the engine that exists already stays current.
Engine::Systems::Systems(Engine& engine) {
  RequireMainThread("Starting the engine");
  if (current) throw InvalidOperationError("There is an engine already");
  current = &engine;
}

// Runs after the body of ~Engine, and also when making a system throws: those made so far are then
// ended and `current` is cleared, so that another engine can be started.
Engine::Systems::~Systems() {
  while (!made.empty()) {
    made.back().reset();
    made.pop_back();
    ObjectTable::FreeHollow();
  }
  current = nullptr;
}

Engine::Engine(const EngineOptions& options)
    : options(options),
      systems(*this),
      device(systems.Make<Device>(ThisDevice(options.width, options.height))),
      display(systems.Make<Display>(options.graphics, options.width, options.height, device.facts)),
      drawing(systems.Make<Drawing>(display, device.facts, timings)),
      fonts(systems.Make<Fonts>(options.graphics != Graphics::None)),
      input(systems.Make<Input>()),
      collision(systems.Make<CollisionWorld>()),
      scene(systems.Make<Scene>()),
      resources(systems.Make<Resources>()),
      panels(systems.Make<ui::Panels>(*this)),
      gui(systems.Make<gui::Gui>(*this)),
      audio(systems.Make<Audio>(*this)),
      platformEvents(systems.Make<PlatformEvents>(*this)) {
  drawing.fontAtlas = [this] { return fonts.Atlas(); };
  if (options.graphics != Graphics::None)
    savePicture = [this](const FilePath& path) { WriteFileSafely(path, EncodePng(display.ReadScreen())); };
  RunStartHooks(StartPhase::Reset);
  RunStartHooks(StartPhase::Prepare);
  // Read last, so that the first frame's delta does not include the time that starting took.
  lastReading = Clock::System().Now();
}

// Tasks and objects go first, while all systems still exist; the member `systems` ends those
// afterwards.
Engine::~Engine() {
  Stop();
  resources.StopTasks();
  ObjectTable::DestroyAll();
}

// Catches whatever the work throws, so that a failing step is logged under its name and the
// following steps of the frame still run.
template <class F>
void Engine::Measure(FrameStep step, F work) {
  const auto scope = timings.Measure(step);
  try {
    work();
  } catch (...) {
    LogException(Concat("[Engine] ", StepName(step)), std::current_exception());
  }
}

// The order matters: input is current before the updates read it, late updates see what the clips
// have moved, and panels are laid out before they are painted.
void Engine::RunFrame() {
  AdvanceClocks();
  Measure(FrameStep::Input, [&] { input.BeginFrame(); });
  Measure(FrameStep::Input, [&] { panels.HandleInput(); });
  Measure(FrameStep::Input, [&] { HandleReports(); });
  Measure(FrameStep::PostedWork, [&] { MainThread::RunPosted(); });
  Measure(FrameStep::Updates, [&] { scene.Run(FramePass::Update); });
  Measure(FrameStep::Clips, [&] { scene.Run(FramePass::Animate); });
  Measure(FrameStep::LateUpdates, [&] { scene.Run(FramePass::LateUpdate); });
  Measure(FrameStep::LateUpdates, [&] { audio.Update(); });
  Measure(FrameStep::Interface, [&] { scene.Run(FramePass::Interface); });
  Measure(FrameStep::Layout, [&] { panels.Update(); });
  Measure(FrameStep::Painting, [&] { panels.Paint(); });
  Measure(FrameStep::Gui, [&] {
    gui.BeginFrame();
    scene.Run(FramePass::Gui);
    gui.EndFrame();
  });
  drawing.DrawFrame(frame.time);  // measures its own steps
  ObjectTable::FreeHollow();
  // Called before the picture is shown, so that the time in display.Show(), like the later sleep,
  // counts as waiting and not as work.
  timings.EndWork();
  Measure(FrameStep::Showing, [&] { display.Show(); });
  frameEnded.Raise();
}

void Engine::Run() {
  while (Advance({}, true)) {
  }
}

bool Engine::Step(std::optional<double> seconds) {
  // The finiteness test also refuses NaN, which would otherwise spoil the clocks for good.
  if (seconds && !(std::isfinite(*seconds) && *seconds >= 0)) throw RangeError("Time runs forwards", "seconds");
  return Advance(seconds, false);
}

bool Engine::Advance(std::optional<double> seconds, bool paced) {
  RequireMainThread("A frame");
  if (inFrame) throw InvalidOperationError("A frame is running already");
  if (stopped) return false;
  inFrame = true;
  // Resets the flag on every way out, including exceptions; otherwise all later frames would be
  // refused.
  const AtExit leave([this] { inFrame = false; });

  timings.BeginFrame();
  const double reading = Clock::System().Now();
  // Adds up instead of assigning, because a paused round does not reach AdvanceClocks. After a
  // pause of 10 s, the next frame has a delta of about 10 but a step of 1/3.
  passed += seconds.value_or(reading - lastReading);
  lastReading = reading;
  display.FollowWindow();
  platformEvents.Poll();

  if (WillBePaused()) {
    HandleReports();
    if (paced) Sleep(PausedPollSeconds);
  } else {
    RunFrame();
    if (paced && !quitAsked) SleepUntilDue();
    // Skipped while paused, so the published timings remain those of the last frame that ran.
    timings.EndFrame();
    drawing.EndFrame();
  }
  // `inFrame` is still set here, so a handler of `quitting` that calls Step gets an
  // InvalidOperationError.
  if (quitAsked) Stop();
  return !stopped;
}

// With 0.5 s passed, `now` grows by 0.5 and `time` by 1/3: after a long frame `time` lags behind
// `now` and never catches up.
void Engine::AdvanceClocks() {
  MainThread::BeginFrame();
  frame.number = MainThread::Frame();
  frame.delta = std::exchange(passed, 0);
  frame.now += frame.delta;
  frame.step = std::min(frame.delta, LongestStep);
  frame.time += frame.step;
}

// Input is released at once, although the report itself waits for the next Step.
void Engine::SetPaused(bool value) {
  if (value) input.ReleaseEverything();
  reports.push_back(value ? Report::Paused : Report::Resumed);
}

void Engine::SetFocused(bool value) {
  if (!value) input.ReleaseEverything();
  reports.push_back(value ? Report::Focused : Report::Unfocused);
}

// Looks ahead without changing anything; the last pause or resume report decides. When running,
// Paused followed by Resumed gives a normal frame, in which HandleReports still announces both
// changes.
bool Engine::WillBePaused() const {
  bool result = paused;
  for (const Report report : reports) {
    if (report == Report::Paused || report == Report::Resumed) result = report == Report::Paused;
  }
  return result;
}

void Engine::HandleReports() {
  const auto change = [&](bool& state, bool value, FramePass pass, Event<bool>& event) {
    // A report that changes nothing, such as a second Paused, is not announced.
    if (std::exchange(state, value) == value) return;
    scene.Run(pass, value);
    event.Raise(value);
  };
  // Takes the list away first, so that handlers may add reports during the loop; those wait for
  // the next Step.
  for (const Report report : std::exchange(reports, {})) {
    switch (report) {
      case Report::Paused:
      case Report::Resumed: change(paused, report == Report::Paused, FramePass::Pause, pauseChanged); break;
      case Report::Focused:
      case Report::Unfocused: change(focused, report == Report::Focused, FramePass::Focus, focusChanged); break;
      case Report::LowMemory: lowMemory.Raise(); break;
    }
  }
}

// At 60 frames per second and a last due time of 10.000, a frame done at 10.010 sleeps until about
// 10.017. One done at 10.030 does not sleep, and the next due time counts from 10.030.
void Engine::SleepUntilDue() {
  const std::vector<float>& rates = device.facts.refreshRates;
  const double displayRate = !rates.empty() && rates.front() > 0 ? rates.front() : UsualFrameRate;
  const double now = Clock::System().Now();
  // Counts from the last due time, so that the rate does not drift. Time lost by a late frame is not made up for.
  nextFrameDue = std::max(now, nextFrameDue + 1 / (targetFrameRate > 0 ? targetFrameRate : displayRate));
  Sleep(nextFrameDue - now);
}

void Engine::Stop() {
  // Marks the end before raising anything, so that a further call, as from the destructor, does
  // nothing.
  if (std::exchange(stopped, true)) return;
  quitting.Raise();
  scene.Clear();
  ObjectTable::FreeHollow();
}

}  // namespace engine
