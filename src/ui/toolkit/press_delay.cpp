/*
 * Estimates how long ago input may really have happened, from the length of the frame plus the
 * time that input was held back. The service notes a start time for each pressed pointer and drops
 * it when the press ends. `LongestPress` therefore finds the start of an ending press only before
 * `AfterInput` has run for that frame.
 */
#include "ui/toolkit/press_delay.h"

#include <algorithm>
#include <map>

#include "engine/engine.h"
#include "engine/input/input.h"
#include "engine/ui/panels.h"
#include "ui/base.h"

namespace orvessa {
namespace {

class PressDelay final : public PanelService {
 public:
  explicit PressDelay(Engine& engine) : engine(engine) {}

  void AfterInput() override {
    for (const InputEvent& event : engine.input.Events()) {
      // Uses the wait gathered up to the previous frame, since `waited` is updated only after this
      // loop.
      if (event.kind == InputEvent::Kind::Press) began[event.pointer] = Earliest();
      if (IsEnd(event)) began.erase(event.pointer);
    }
    waited = engine.input.IsHoldingBack() ? waited + engine.frame.delta : 0;
  }
  double Longest() const { return engine.frame.delta + waited; }
  double LongestPress() const {
    double earliest = Earliest();
    for (const InputEvent& event : engine.input.Events()) {
      const auto press = began.find(event.pointer);
      // If several presses end together, the oldest start counts; if none is known, the result
      // equals `Longest()`.
      if (IsEnd(event) && press != began.end()) earliest = std::min(earliest, press->second);
    }
    return engine.frame.now - earliest;
  }

 private:
  static bool IsEnd(const InputEvent& event) {
    return event.kind == InputEvent::Kind::Release || event.kind == InputEvent::Kind::Cancel;
  }
  double Earliest() const { return engine.frame.now - Longest(); }

  Engine& engine;
  std::map<int, double> began;  // by pointer
  double waited = 0;
};

}  // namespace

double LongestPressDelay() { return Engine::Current().panels.Service<PressDelay>().Longest(); }
double LongestPress() { return Engine::Current().panels.Service<PressDelay>().LongestPress(); }

}  // namespace orvessa
