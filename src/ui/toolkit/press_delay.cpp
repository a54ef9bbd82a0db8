#include "ui/toolkit/press_delay.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/input/input.h"
#include "engine/ui/panels.h"
#include "ui/base.h"

namespace orvessa {
namespace {

class PressDelay final : public PanelService {
 public:
  explicit PressDelay(Engine& engine) : engine(engine) {}

  // While the end of a touch is shown, the next one by that finger has to wait.
  void AfterInput() override {
    const bool ending = std::ranges::any_of(engine.input.Touches(), [](const Touch& touch) {
      return touch.phase == TouchPhase::Ended || touch.phase == TouchPhase::Cancelled;
    });
    waited = ending ? engine.frame.delta : 0;
  }
  double Longest() const { return engine.frame.delta + waited; }

 private:
  Engine& engine;
  double waited = 0;
};

}  // namespace

double LongestPressDelay() { return Engine::Current().panels.Service<PressDelay>().Longest(); }

}  // namespace orvessa
