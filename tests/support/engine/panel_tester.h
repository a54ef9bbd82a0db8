#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/engine.h"
#include "engine/input/input.h"
#include "engine/ui/panel.h"

namespace engine::ui {

// An engine with one panel in it, and a player in front of it. Fingers and keys are injected as input, so what is
// covered cannot be tapped. Every action runs whole frames. A callback that throws fails the test, unless expected.
class PanelTester {
 public:
  static constexpr double FrameSeconds = 0.016;

  // A point in the units of the panel, or the middle of an element.
  class Place {
   public:
    Place(float x, float y) : point(x, y) {}
    Place(Vec2 point) : point(point) {}
    Place(const char* selector) : selector(selector) {}
    Place(std::string selector) : selector(std::move(selector)) {}
    template <class T>
    Place(const Ref<T>& element) : point(element->PanelRect().Center()) {}

   private:
    friend class PanelTester;
    Vec2 point{0, 0};
    std::string selector;
  };
  struct Modifiers {
    bool shift = false, control = false, alt = false;
  };
  struct Numbers : FrameCounts {
    int allocations = 0;
  };

  // The size is in pixels.
  explicit PanelTester(Vec2 size = {800, 400}, Graphics graphics = Graphics::None);
  // Uses a panel of an existing engine.
  explicit PanelTester(const Ref<Panel>& panel);
  ~PanelTester();

  Engine& GetEngine() const { return Engine::Current(); }
  Ref<Panel> GetPanel() const { return panel; }
  Ref<Element> Root() const { return panel->Root(); }
  // Returns the element that matches, or throws if there is none.
  template <class T = Element>
  Ref<T> Get(std::string_view selector) const {
    const Ref<T> found = Root()->Find<T>(selector);
    if (!found) throw KeyNotFoundError("No such element: " + std::string(selector));
    return found;
  }
  // Returns the text of the first text element at or below the selected element.
  std::string Text(std::string_view selector) const;
  // Parses a sheet and puts it on the root.
  std::shared_ptr<const StyleSheet> AddSheet(std::string_view text);

  void Frame(double seconds = FrameSeconds);
  // Runs frames that add up to exactly this time.
  void Wait(double seconds);

  void Press(const Place& place, int finger = 0);
  void Move(const Place& place, int finger = 0);
  // Lifts the finger where it is.
  void Release(int finger = 0);
  void Tap(const Place& place, int finger = 0);
  // Presses, moves during this many frames, and releases.
  void Drag(const Place& from, const Place& to, int frames = 8, int finger = 0);
  void MoveMouse(const Place& place);
  void Wheel(const Place& place, float notches);
  // Types one character per frame.
  void Type(std::string_view text);
  void PressKey(Key key, const Modifiers& modifiers);
  void PressKey(Key key) { PressKey(key, {}); }
  // Adds an event to the input of the next frame, without running it.
  void Inject(InputEvent::Kind kind, int pointer, const Place& place, int button = 0);

  // Counts of the last frame.
  const Numbers& Counts() const { return numbers; }
  // Expects this many more callbacks to throw before the tester is destroyed.
  void ExpectFailures(int count) { expectedFailures += count; }

 private:
  Vec2 PixelsOf(const Place& place) const;

  std::unique_ptr<Engine> ownEngine;
  Owned<Panel> ownPanel;
  Ref<Panel> panel;
  std::array<Vec2, PointerCount> positions{};
  Numbers numbers;
  int expectedFailures = 0;
};

}  // namespace engine::ui
