#include "ui/toolkit/weighty_button.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "engine/engine.h"
#include "engine/ui/controls/text_element.h"
#include "engine/ui/panels.h"
#include "engine/ui/subject.h"

namespace orvessa {
namespace {

// Since when each weighty button has been in sight, and when the presses on them began.
class WeightyButtons final : public PanelService {
 public:
  explicit WeightyButtons(Engine& engine) : panels(engine.panels) {}

  void Add(const Ref<Element>& button) { built.push_back({button, {}, NotYet}); }

  void Down(int pointer) { presses[pointer].began = panels.Now(); }
  void Up(int pointer) { presses[pointer].ended = panels.Now(); }
  // A click without a press always counts.
  bool Takes(const Element& button, const Click& click) {
    const Press& press = presses[click.pointer];
    return press.ended != panels.Now() || Takes(button, press.began);
  }
  bool TakesNow(const Element& button) { return Takes(button, panels.Now()); }
  bool CountsNow(const Element& button) {
    const Sight* sight = SightOf(button);
    return !sight || sight->CouldBeRead(panels.Now());
  }

  void AfterUpdate() override {
    // Whoever built them may have named them afterwards.
    for (Sight& sight : built) {
      if (!sight.button) continue;
      sight.key = KeyOf(*sight.button);
      if (const auto before = std::ranges::find(known, sight.key, &Sight::key); before != known.end())
        sight.since = before->since;
    }
    std::ranges::move(built, std::back_inserter(known));
    built.clear();
    std::erase_if(known, [](const Sight& sight) { return !sight.button; });
    for (Sight& sight : known) sight.since = sight.button->IsVisible() ? std::min(sight.since, panels.Now()) : NotYet;
  }

 private:
  static constexpr double NotYet = INFINITY;
  struct Sight {
    bool CouldBeRead(double at) const { return at >= since + ReadingSeconds; }

    Ref<Element> button;
    std::string key;
    double since;
  };
  struct Press {
    double began = 0, ended = -1;
  };

  // What comes too early begins the wait anew: it may be one of a series of taps that mean something else.
  bool Takes(const Element& button, double pressedAt) {
    Sight* sight = SightOf(button);
    const bool counts = !sight || sight->CouldBeRead(pressedAt);
    if (!counts) sight->since = panels.Now();
    return counts;
  }

  Sight* SightOf(const Element& button) {
    for (auto* list : {&known, &built}) {
      const auto found = std::ranges::find(*list, &button, [](const Sight& sight) { return sight.button.Get(); });
      if (found != list->end()) return &*found;
    }
    return nullptr;
  }

  static std::string KeyOf(const Element& button) {
    const auto* text = dynamic_cast<const TextElement*>(&button);
    return Concat(button.Name().empty() && text ? text->Text() : button.Name(), '\n', SubjectOf(button));
  }

  Panels& panels;
  std::vector<Sight> known, built;
  std::array<Press, PointerCount> presses;
};

WeightyButtons& Weighty() { return Engine::Current().panels.Service<WeightyButtons>(); }

}  // namespace

void MakeWeighty(const Ref<Element>& button) {
  Weighty().Add(button);
  button->On<PointerDown>([](PointerDown& event) { Weighty().Down(event.pointer); }, Phase::TrickleDown);
  button->On<PointerUp>([](PointerUp& event) { Weighty().Up(event.pointer); }, Phase::TrickleDown);
  button->On<Click>(
      [button = button.Get()](Click& event) {
        if (!Weighty().Takes(*button, event)) event.StopNow();
      },
      Phase::TrickleDown);
  button->On<Submit>(
      [button = button.Get()](Submit& event) {
        if (!Weighty().TakesNow(*button)) event.StopNow();
      },
      Phase::TrickleDown);
}

bool CountsPresses(const Ref<Element>& button) { return Weighty().CountsNow(*button); }

}  // namespace orvessa
