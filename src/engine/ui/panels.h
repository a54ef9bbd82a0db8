#pragma once

#include <any>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base.h"
#include "engine/math.h"
#include "engine/scene/object.h"
#include "runtime/event.h"

namespace engine {
class Engine;
class Pass;
struct InputEvent;
}  // namespace engine

namespace engine::ui {

class Element;
class FocusKeeper;
class Panel;
struct PointerDown;
class Pointers;
class StyleSheet;
class Template;
struct Palette;
class TimerQueue;

// The work of one frame, over all panels.
struct FrameCounts {
  int rounds = 0;       // of settling
  int restyled = 0;     // elements whose rules were looked up
  int stylesMade = 0;   // look-ups that found no style to share
  int measured = 0;     // sizes that were worked out, not remembered
  int arranged = 0;     // elements whose children were placed
  int transitions = 0;  // elements on which some stepped
  int painted = 0;
  int composed = 0;  // panels
  int vertices = 0, drawCalls = 0;
};

// Something that all controls of a kind share, such as the soft keyboard. See Panels::Service.
class PanelService {
 public:
  virtual ~PanelService() = default;
  // Can redirect the press to an element around its target, which can then drag it but gets no click, or to none.
  virtual void BeforePress(PointerDown&) {}
  virtual void AfterInput() {}
  virtual void AfterUpdate() {}
};

// All panels of an engine, and what they share: pointers, focus, timers.
class Panels {
 public:
  explicit Panels(Engine& engine);
  ~Panels();

  // Panels of a higher order lie above others; among equal ones, the last opened is above.
  Owned<Panel> Open(int order);

  // These load by resource path, and return null if the file is missing or broken; either result is remembered. A sheet
  // can use the colours that Palette.colors in its folder defines.
  std::shared_ptr<const StyleSheet> LoadSheet(std::string_view path);
  std::shared_ptr<const Template> LoadTemplate(std::string_view path);

  // The state that scroll views keep across rebuilds, by their path.
  std::map<std::string, std::any, std::less<>> scrollMemory;
  void ForgetScrolls() { scrollMemory.clear(); }

  // The focused element, on any panel.
  Ref<Element> Focused() const;
  // Real seconds, constant within a frame.
  double Now() const;
  // The only T of this engine, created from the Engine& at the first call.
  template <class T>
  T& Service() {
    for (const auto& service : services) {
      if (auto* found = dynamic_cast<T*>(service.get())) return *found;
    }
    return static_cast<T&>(*services.emplace_back(std::make_unique<T>(engine)));
  }

  // Gets every event first, and returns true to keep it from the panels: for things drawn above them.
  std::function<bool(const InputEvent&)> intercept;

  const FrameCounts& Counts() const { return counts; }
  // The number of callbacks that have thrown so far.
  int Failures() const { return failures; }

  // The steps of a frame, for the engine.
  void HandleInput();
  void Update();
  void Paint();

 private:
  friend class Element;
  friend class FocusKeeper;
  friend class Panel;
  friend class Pointers;
  friend class TimerQueue;

  void Handle(const InputEvent& event);
  void SettleAll();
  void Review(bool lastCall);
  void RenewGlyphs();
  void Draw(Pass& pass);
  template <class F>
  void ForEachPanel(F action);

  Engine& engine;
  std::vector<Ref<Panel>> open;  // from the bottom to the top
  std::vector<Ref<Panel>> visiting;
  std::vector<Ref<Element>> busy;
  std::unique_ptr<Pointers> pointers;
  std::unique_ptr<FocusKeeper> focus;
  std::unique_ptr<TimerQueue> timers;
  std::vector<std::unique_ptr<PanelService>> services;
  std::map<std::string, std::shared_ptr<const Palette>, std::less<>> palettes;
  std::map<std::string, std::shared_ptr<const StyleSheet>, std::less<>> sheets;
  std::map<std::string, std::shared_ptr<const Template>, std::less<>> templates;
  Subscription drawPass;
  FrameCounts counts;
  int failures = 0;
  int roundsReviewed = 0;
};

}  // namespace engine::ui
