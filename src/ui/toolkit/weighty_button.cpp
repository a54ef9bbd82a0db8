#include "ui/toolkit/weighty_button.h"

#include <algorithm>
#include <string>
#include <vector>

#include "engine/engine.h"
#include "engine/ui/controls/button.h"
#include "engine/ui/controls/scroll_view.h"
#include "engine/ui/panel.h"
#include "engine/ui/panels.h"
#include "engine/ui/subject.h"
#include "ui/toolkit/press_delay.h"

namespace orvessa {
namespace {

// So far apart are two taps at the same place; the next row of a list is further away.
constexpr float Reach = 28;

// Since when each weighty button has been in sight at its place.
class WeightyButtons final : public PanelService {
 public:
  explicit WeightyButtons(Engine& engine) : frame(engine.frame) {}

  void Add(const Ref<Element>& button) { sights.push_back({button}); }
  // False for one that it knows already, which now shows something else.
  bool Watch(const Ref<Element>& element) {
    Sight* known = SightOf(*element);
    known ? void(known->since = frame.now) : sights.push_back({element, /*readsPresses=*/true});
    return !known;
  }
  bool ReadsPresses(const Element& element) {
    const Sight* sight = SightOf(element);
    return sight && sight->readsPresses;
  }

  bool CountsNow(const Element& button) {
    const Sight* sight = SightOf(button);
    return !sight || Earliest() >= sight->since + ReadingSeconds;
  }
  bool TakesPress(const Element& button) {
    const bool counts = CountsNow(button);
    // It may be one of a series of taps that mean something else.
    if (!counts) SightOf(button)->since = std::max(SightOf(button)->since, Earliest());
    return counts;
  }

  // A series of presses has to end first.
  void ReadAnew(Vec2 place) {
    for (Sight& sight : sights) {
      if (sight.place.Contains(place)) sight.since = std::max(sight.since, frame.now);
    }
  }

  void AfterUpdate() override {
    for (Sight& sight : sights) {
      if (sight.button && sight.key.empty()) Recognise(sight);
    }
    std::erase_if(sights, [](const Sight& sight) { return !sight.button; });
    for (Sight& sight : sights) sight.since = Rests(sight) ? std::min(sight.since, frame.now) : NotYet;
  }

 private:
  static constexpr double NotYet = INFINITY;
  struct Sight {
    Ref<Element> button;
    bool readsPresses = false;
    std::string key{};
    double since = NotYet;
    Rect place{};
  };

  double Earliest() const { return frame.now - LongestPressDelay(); }

  // Whoever built it may have named it afterwards. One that is built anew has been in sight as long as the one before.
  void Recognise(Sight& sight) {
    const auto* text = dynamic_cast<const TextElement*>(sight.button.Get());
    const std::string& name = sight.button->Name();
    const std::string key = Concat(name.empty() && text ? text->Text() : name, '\n', SubjectOf(*sight.button));
    if (const auto before = std::ranges::find(sights, key, &Sight::key); before != sights.end())
      sight.since = before->since, sight.place = before->place;
    sight.key = key;
  }

  // Not yet in the frame that has brought it there: the picture is still to come.
  static bool Rests(Sight& sight) {
    constexpr float Slack = 12;  // less movement is no reason to aim anew
    const Rect now = sight.button->IsVisible() && !IsCovered(sight.button) ? sight.button->PanelRect() : Rect();
    // By how much its edges have gone outwards. Where it has only shrunk, nobody can have aimed at its neighbour.
    const Vec2 low = sight.place.Position() - now.Position(), high = now.Size() - sight.place.Size() - low;
    const auto [least, most] = std::minmax({low.x, low.y, high.x, high.y});
    if (std::max(-least, most) > Slack) sight.place = now;
    return most <= Slack && !now.IsEmpty();
  }

  // By a card, or by a window or a question, whose frame fills the screen.
  static bool IsCovered(const Ref<Element>& button) {
    Ref<Element> above = button->GetPanel()->Pick(button->PanelRect().Center());
    while (above && !above->HasClass("modal-frame") && !above->HasClass("tooltip")) above = above->Parent();
    return above && !above->Contains(button);
  }

  Sight* SightOf(const Element& button) {
    const auto found = std::ranges::find(sights, &button, [](const Sight& sight) { return sight.button.Get(); });
    return found != sights.end() ? &*found : nullptr;
  }

  const Frame& frame;
  std::vector<Sight> sights;
};

WeightyButtons& Weighty() { return Engine::Current().panels.Service<WeightyButtons>(); }

// The last tap that put something in or took it out.
class DoubleTaps final : public PanelService {
 public:
  explicit DoubleTaps(Engine& engine) : frame(engine.frame) {}

  bool Take(const Element& button) {
    const bool repeats = Repeats(button);
    at = frame.now;  // a third tap in a row would take out what the first has put in
    if (!repeats) place = button.PanelRect().Center();
    return !repeats;
  }
  bool Repeats(const Element& button) const {
    return frame.now - LongestPressDelay() - at <= DoubleTapSeconds &&
           glm::distance(button.PanelRect().Center(), place) <= Reach;
  }

 private:
  static constexpr double DoubleTapSeconds = 0.33;

  const Frame& frame;
  double at = -INFINITY;
  Vec2 place{};
};

// The last press that reached something, and where.
class LastPress final : public PanelService {
 public:
  explicit LastPress(Engine& engine) : frame(engine.frame) {}

  bool IsRepeatedOnAnother(const Panel& panel, Vec2 now) const {
    if (frame.now - LongestPressDelay() > at + RepeatSeconds || glm::distance(now, place) > Reach) return false;
    const auto isThat = [this](const Ref<Element>& other) {
      return (other && other == thing) || LookOf(other).IsOf(look);
    };
    // It may have moved with the finger, as the handle of a frame does.
    return !isThat(ThingAt(panel, place)) && !isThat(ThingAt(panel, now));
  }
  void BeforePress(PointerDown& press) override {
    if (press.button != 0 || !press.target) return;
    if (!IsRepeatedOnAnother(*press.target->GetPanel(), press.position)) return Begin(press);
    pointer = NoPointer;
    Weighty().ReadAnew(press.position);
    press.target = DraggableAt(press.target);
  }
  // Something else lies there now, though it is in the same element.
  void Outdate() {
    thing = {};
    look = {.name = "outdated"};
  }
  void Forget() { at = -INFINITY; }
  void End(const PointerUp& press) {
    if (press.pointer != pointer || at == -INFINITY) return;
    // Whoever held it for so long has read what came up meanwhile.
    if (frame.now - at > ReadingSeconds) {
      thing = ThingAt(*press.current->GetPanel(), place);
      look = LookOf(thing);
    }
    // What was dragged there is not what was pressed. A list that moves has taken the press over.
    const bool dragged = RefAs<ScrollView>(press.target) || glm::distance(press.position, place) > Reach;
    at = dragged ? -INFINITY : frame.now;
  }

 private:
  static constexpr int NoPointer = -1;

  // It may have been built anew since. With other words and another subject it is another in spite of its name, and so
  // it is in another question.
  struct Look {
    std::string name, text, subject, question;
    bool IsOf(const Look& other) const {
      return name == other.name && question == other.question && (text == other.text || subject == other.subject);
    }
  };

  void Begin(const PointerDown& press) {
    pointer = press.pointer;
    place = press.position;
    thing = ThingAt(*press.target->GetPanel(), place);
    look = LookOf(thing);
    const bool seenThrough = IsSeenThrough(thing);
    at = seenThrough ? -INFINITY : frame.now;
    if (seenThrough) Weighty().ReadAnew(place);  // it may be a double tap
  }
  // Never what was hit itself, which would hear a click. A map reads its presses itself, and can be moved with any.
  static Ref<Element> DraggableAt(Ref<Element> element) {
    for (; element; element = element->Parent()) {
      if (const Ref<ScrollView> list = RefAs<ScrollView>(element)) return list->Viewport();
      if (Weighty().ReadsPresses(*element)) return element;
    }
    return {};
  }
  static Ref<Element> ThingAt(const Panel& panel, Vec2 place) {
    const Ref<Element> hit = panel.Pick(place);
    const Ref<ui::Button> button = hit ? hit->Closest<ui::Button>() : nullptr;
    return button ? button : hit;
  }
  // It closes a card or a list, and the next press is for what could be seen below it all the time.
  static bool IsSeenThrough(const Ref<Element>& thing) {
    return thing && thing->Parent() && thing->Count() == 0 && thing->Name().empty() && thing->Classes().empty() &&
           !RefAs<TextElement>(thing);
  }
  // What has no name goes by its text, or by what it lies in.
  static Look LookOf(const Ref<Element>& thing) {
    const auto textOf = [](const Ref<Element>& element) {
      const Ref<ui::Button> button = RefAs<ui::Button>(element);
      return button ? button->Text() : std::string();
    };
    Look look{.text = textOf(thing)};
    if (thing) look.subject = SubjectOf(*thing);
    if (thing && thing->Parent()) look.question = SubjectOf(*thing->Parent());
    for (Ref<Element> named = thing; named && look.name.empty(); named = named->Parent())
      look.name = named->Name().empty() ? textOf(named) : named->Name();
    return look;
  }

  const Frame& frame;
  int pointer = NoPointer;
  Ref<Element> thing;
  Look look;
  Vec2 place{};
  double at = -INFINITY;
};

}  // namespace

void MakeWeighty(const Ref<Element>& button) {
  Weighty().Add(button);
  // A press that it does not take is left to what lies around: that can be dragged, and nothing looks pressed.
  button->On<PointerDown>(
      [button = button.Get()](PointerDown& event) {
        if (!Weighty().TakesPress(*button)) button->Parent()->CapturePointer(event.pointer);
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

void IgnoreStalePresses(const Ref<Panel>& panel) {
  auto& last = Engine::Current().panels.Service<LastPress>();
  panel->Root()->On<PointerUp>([&last](PointerUp& event) { last.End(event); }, Phase::TrickleDown);
  panel->Root()->On<Wheel>([&last] { last.Forget(); }, Phase::TrickleDown);  // that was the player himself
}

bool IsStalePress(const Ref<Panel>& panel, Vec2 place) {
  return Engine::Current().panels.Service<LastPress>().IsRepeatedOnAnother(*panel, place);
}

void WatchPresses(const Ref<Element>& element) {
  if (!Weighty().Watch(element)) Engine::Current().panels.Service<LastPress>().Outdate();
}

bool TakesPress(const Ref<Element>& element) { return Weighty().TakesPress(*element); }

bool CountsPresses(const Ref<Element>& element) {
  return Weighty().CountsNow(*element) && (!element->Parent() || CountsPresses(element->Parent()));
}

}  // namespace orvessa
