#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "engine/base.h"
#include "engine/frame_timings.h"
#include "runtime/event.h"

namespace engine {

// Only declared, so that a change to one system does not recompile the users of all others.
class Audio;
class CollisionWorld;
struct Device;
class Display;
class Drawing;
class Fonts;
class Input;
class PlatformEvents;
class Resources;
class Scene;
namespace gui {
class Gui;
}
namespace ui {
class Panels;
}

enum class Graphics {
  Window,
  Offscreen,
  None,  // everything works except pictures: for fast tests
};

struct EngineOptions {
  Graphics graphics = Graphics::Window;
  int width = 1280, height = 720;
  std::optional<bool> soundOutput{};  // nothing: only with a window
};

/// The number and times of the current frame. Constant within a frame.
struct Frame {
  std::int32_t number = 0;    // MainThread::Frame(): 1 for the first
  double now = 0, delta = 0;  // real seconds since the start, and since the previous frame
  double time = 0, step = 0;  // the same for things that move: no step is longer than 1/3 s
};

/// Owns the systems and runs the frames. One at a time per process; its destructor destroys everything in it. The
/// systems are only declared here: frame_loop.cpp makes and runs them.
class Engine {
  /// Owns the systems and ends them in the reverse order of their making.
  class Systems {
   public:
    explicit Systems(Engine& engine);
    ~Systems();
    template <class T, class... A>
    T& Make(A&&... arguments) {
      auto system = std::make_shared<T>(std::forward<A>(arguments)...);
      made.push_back(system);
      return *system;
    }

   private:
    std::vector<std::shared_ptr<void>> made;
  };

 public:
  explicit Engine(const EngineOptions& options);
  Engine(const Engine&) = delete;
  Engine& operator=(const Engine&) = delete;
  ~Engine();

  /// For code that cannot get the engine passed to its constructor; other code is given the systems that it uses.
  /// InvalidOperationError without an engine.
  static Engine& Current();
  static bool Exists();

  /// Runs frames at the target rate until Quit.
  void Run();
  /// Runs one frame, without sleeping, or none while the app is paused. Tests pass the seconds since the last frame.
  /// False once the engine has quit.
  bool Step(std::optional<double> seconds = {});
  /// The frame goes on to its end; then `quitting` is raised and the scene destroyed.
  void Quit() { quitAsked = true; }

  // Called by the platform, or by tests in its place. Each takes effect at the beginning of the next Step.
  void SetPaused(bool paused);
  void SetFocused(bool focused);
  void ReportLowMemory() { reports.push_back(Report::LowMemory); }
  bool IsPaused() const { return paused; }
  bool HasFocus() const { return focused; }

  const EngineOptions options;
  int targetFrameRate = -1;  // -1: that of the display
  Frame frame;
  FrameTimings timings;
  Event<bool> focusChanged, pauseChanged;
  Event<> lowMemory, quitting;
  /// Raised after the picture of a frame is shown: input injected here belongs to the next frame.
  Event<> frameEnded;
  /// Writes what the screen showed last as a PNG file. Empty without graphics.
  std::function<void(const std::filesystem::path&)> savePicture;

 private:
  Systems systems;

 public:
  // The systems, in the order in which they are made.
  Device& device;
  Display& display;
  Drawing& drawing;
  Fonts& fonts;
  Input& input;
  CollisionWorld& collision;
  Scene& scene;
  Resources& resources;
  ui::Panels& panels;
  gui::Gui& gui;
  Audio& audio;

 private:
  enum class Report { Paused, Resumed, Focused, Unfocused, LowMemory };

  bool Advance(std::optional<double> seconds, bool paced);
  void RunFrame();
  void AdvanceClocks();
  bool WillBePaused() const;
  void HandleReports();
  void SleepUntilDue();
  void Stop();
  template <class F>
  void Measure(FrameStep step, F work);

  static Engine* current;

  PlatformEvents& platformEvents;
  std::vector<Report> reports;
  double lastReading = 0;  // of the system clock
  double passed = 0;       // seconds that no frame has accounted for yet
  double nextFrameDue = 0;
  bool paused = false, focused = true, inFrame = false, quitAsked = false, stopped = false;
};

}  // namespace engine
