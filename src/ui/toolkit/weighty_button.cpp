#include "ui/toolkit/weighty_button.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "engine/engine.h"
#include "engine/ui/controls/text_element.h"
#include "engine/ui/panel.h"
#include "engine/ui/panels.h"
#include "engine/ui/subject.h"
#include "ui/toolkit/press_delay.h"

namespace orvessa {
namespace {

// Around a finger; the next row of a list is further away.
constexpr float Reach = 28;
// Less movement than this is no reason to aim anew.
constexpr float Slack = 12;
// Between two presses of somebody who goes on pressing.
constexpr double LongestPause = 1;

// Since when each weighty button has been in sight and in its place, when the presses on them began, and where the last
// one counted.
class WeightyButtons final : public PanelService {
 public:
  explicit WeightyButtons(Engine& engine) : frame(engine.frame) {}

  void Add(const Ref<Element>& button) { built.push_back({button}); }

  void Down(int pointer) { presses[pointer].began = Earliest(); }
  void Up(int pointer) { presses[pointer].ended = frame.now; }
  // A click without a press always counts.
  bool Takes(const Element& button, const Click& click) {
    const Press& press = presses[click.pointer];
    return press.ended != frame.now || Takes(button, press.began, click.position);
  }
  bool TakesKey(const Element& button) { return Takes(button, Earliest(), std::nullopt); }
  bool CountsNow(const Element& button) {
    const Sight* sight = SightOf(button);
    return !sight || CouldBeMeant(*sight, Earliest(), button.PanelRect().Center());
  }

  // The picture with what the last frame has brought is there only now.
  void AfterInput() override {
    for (Sight& sight : known) {
      if (sight.shown) sight.since = std::min(sight.since, frame.now);
      sight.moved = std::min(sight.moved, frame.now);
    }
  }

  void AfterUpdate() override {
    // Whoever built them may have named them afterwards.
    for (Sight& sight : built) {
      if (!sight.button) continue;
      sight.key = KeyOf(*sight.button);
      if (const auto before = std::ranges::find(known, sight.key, &Sight::key); before != known.end())
        sight.since = before->since, sight.moved = before->moved, sight.place = before->place;
    }
    std::ranges::move(built, std::back_inserter(known));
    built.clear();
    std::erase_if(known, [](const Sight& sight) { return !sight.button; });
    for (Sight& sight : known) {
      if (HasMoved(sight)) sight.moved = NotYet;
      sight.shown = sight.button->IsVisible() && !IsCovered(sight.button);
      if (!sight.shown) sight.since = NotYet;
    }
  }

 private:
  static constexpr double NotYet = INFINITY;
  struct Sight {
    Ref<Element> button;
    std::string key{};
    double since = NotYet, moved = -INFINITY;
    bool shown = false;
    Rect place{};
  };
  struct Press {
    double began = 0, ended = -1;
  };

  // By a window or a question, whose frame fills the screen.
  static bool IsCovered(const Ref<Element>& button) {
    Ref<Element> above = button->GetPanel()->Pick(button->PanelRect().Center());
    while (above && !above->HasClass("modal-frame")) above = above->Parent();
    return above && !above->Contains(button);
  }

  static bool HasMoved(Sight& sight) {
    const Rect now = sight.button->PanelRect();
    // By how much its edges have gone outwards. Where it has only shrunk, nobody can have aimed at its neighbour.
    const Vec2 low = sight.place.Position() - now.Position(), high = now.Size() - sight.place.Size() - low;
    const auto [least, most] = std::minmax({low.x, low.y, high.x, high.y});
    if (std::max(-least, most) > Slack) sight.place = now;
    return most > Slack;
  }

  double Earliest() const { return frame.now - LongestPressDelay(); }

  // A key is aimed at no place: for it the button need not have lain still.
  bool CouldBeMeant(const Sight& sight, double pressedAt, std::optional<Vec2> finger) const {
    const bool there = glm::distance(sight.button->PanelRect().Center(), taken.place) <= Reach;
    const bool again = finger && glm::distance(*finger, taken.finger) <= Reach;
    double since = sight.since;
    // In a list, the next row's button comes to the place of one that has done its work; below one question may lie
    // another.
    if ((there || again) && sight.key != taken.key) since = std::max(since, taken.at);
    // The notice of each purchase moves the button away and back under a finger that goes on buying.
    const bool goesOn = there && sight.key == taken.key && pressedAt <= taken.at + LongestPause;
    if (finger && !goesOn) since = std::max(since, sight.moved);
    return pressedAt >= since + ReadingSeconds;
  }

  // What comes too early begins the wait anew: it may be one of a series of taps that mean something else.
  bool Takes(const Element& button, double pressedAt, std::optional<Vec2> finger) {
    Sight* sight = SightOf(button);
    if (!sight) return true;
    const bool counts = CouldBeMeant(*sight, pressedAt, finger);
    const Vec2 place = button.PanelRect().Center();
    if (counts) taken = {sight->key, frame.now, place, finger.value_or(place)};
    if (!counts) sight->since = std::max(sight->since, pressedAt);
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

  const Frame& frame;
  std::vector<Sight> known, built;
  std::array<Press, PointerCount> presses;
  struct {
    std::string key;
    double at = -INFINITY;
    Vec2 place{}, finger{};
  } taken;
};

// The last tap that put something in or took it out.
class DoubleTaps final : public PanelService {
 public:
  explicit DoubleTaps(Engine& engine) : frame(engine.frame) {}

  bool Take(const Element& button) {
    const bool repeats = Repeats(button);
    // A third tap in a row would take out what the first has put in. Of a list, the next row waits for one tap only.
    if (!repeats || button.Name() == name) at = frame.now;
    if (repeats) return false;
    name = button.Name();
    place = button.PanelRect().Center();
    return true;
  }
  bool Repeats(const Element& button) const {
    return frame.now - LongestPressDelay() - at <= DoubleTapSeconds &&
           glm::distance(button.PanelRect().Center(), place) <= Reach;
  }

 private:
  static constexpr double DoubleTapSeconds = 0.33;

  const Frame& frame;
  double at = -INFINITY;
  std::string name;
  Vec2 place{};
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
        if (!Weighty().TakesKey(*button)) event.StopNow();
      },
      Phase::TrickleDown);
}

void IgnoreDoubleTaps(const Ref<Element>& button, const Ref<Element>& other) {
  button->On<Click>(
      [button = button.Get(), other](Click& event) {
        if (other && other->Contains(event.target)) return;
        if (!Engine::Current().panels.Service<DoubleTaps>().Take(*button)) event.StopNow();
      },
      Phase::TrickleDown);
}

bool CountsPresses(const Ref<Element>& button) { return Weighty().CountsNow(*button); }

}  // namespace orvessa
