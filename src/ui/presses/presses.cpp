#include "ui/presses/presses.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "engine/engine.h"
#include "engine/input/input.h"
#include "engine/ui/controls/button.h"
#include "engine/ui/controls/scroll_view.h"
#include "engine/ui/controls/shade.h"
#include "engine/ui/panel.h"
#include "engine/ui/panels.h"
#include "engine/ui/subject.h"

namespace orvessa {
namespace {

// Two presses are at the same place if they are at most this far apart, in units of the panel. The rows of a list are
// further apart.
constexpr float SamePlace = 28;
constexpr double DoubleTapSeconds = 0.33;
// What goes sooner after a press may have gone because of it.
constexpr double AnswerSeconds = 1;

// Returns what identifies an element after a rebuild. An unnamed button is identified by its text, and any other
// unnamed element by what it lies in.
std::string IdentityOf(Ref<Element> element) {
  const std::string subject = element ? SubjectOf(*element) : "";
  std::string name;
  for (; element && name.empty(); element = element->Parent()) {
    const Ref<ui::Button> button = RefAs<ui::Button>(element);
    name = button && element->Name().empty() ? button->Text() : element->Name();
  }
  return Concat(name, '\n', subject);
}

// Returns whether the element belongs to the cross of a window or a card.
bool IsCross(const Ref<Element>& element) { return element && element->Closest(".close"); }

std::string IdentityAt(const Panel& panel, Vec2 place) {
  const Ref<Element> hit = panel.Pick(place);
  const Ref<ui::Button> button = hit ? hit->Closest<ui::Button>() : nullptr;
  return IdentityOf(button ? button : hit);
}

class PressGuard final : public PanelService {
 public:
  explicit PressGuard(Engine& engine) : input(engine.input), frame(engine.frame) {}

  void BeforePress(PointerDown& press) override {
    isIgnored = false;
    // Otherwise `End` would take the release of this press for that of the remembered one, and each ignored tap or
    // click of the right button would prolong the time in which taps are ignored.
    if (press.pointer == pointer) pointer = NoPointer;
    if (press.button != 0 || !press.target) return;
    isIgnored = IsStale(*press.target->GetPanel(), press.position) || WasMeantForGone(press.position);
    if (isIgnored) {
      RestartReading(press.position);
      press.target = DraggableAt(press.target);
      return;
    }
    Remember(press);
    for (Ref<Element> element = press.target; element; element = element->Parent()) {
      if (CanBeRead(*element)) continue;
      isIgnored = true;
      RestartReading(press.position);
      if (WeightOf(*element) != Weight::Checked) press.target = DraggableAt(element);
    }
  }
  void AfterInput() override { heldBack = input.IsHoldingBack() ? heldBack + frame.delta : 0; }

  // ---- Repeated presses

  bool IsStale(const Panel& panel, Vec2 at) const {
    if (!IsSamePlace(at) || Earliest() > lastedUntil + RepeatSeconds) return false;
    if (isCross && !IsCross(panel.Pick(at)) && Earliest() > touchedUntil + DoubleTapSeconds) return false;
    // An element that was dragged a little, like the handle of a frame, has moved with the finger.
    return IdentityAt(panel, *place) != pressed && IdentityAt(panel, at) != pressed;
  }
  // Returns whether something with a weight lay there until a moment ago, and has gone by itself.
  bool WasMeantForGone(Vec2 at) const {
    return std::ranges::any_of(
        gone, [&](const Gone& each) { return each.place.Contains(at) && Earliest() <= each.at + ReactionSeconds; });
  }
  // Makes the next press count wherever it is.
  void Forget() { place.reset(); }
  void ExpectRepetition() { lastedUntil = std::max(lastedUntil, frame.now + ReadingSeconds - RepeatSeconds); }
  void End(const PointerUp& press) {
    if (IsSamePlace(press.position)) touchedUntil = frame.now;
    if (press.pointer != pointer) return;
    lastedUntil = frame.now;
    // Whoever drags something expects another element at the place where the press began. A list that scrolls has taken
    // the press over.
    if (!IsSamePlace(press.position) || RefAs<ScrollView>(press.target)) Forget();
  }

  bool IsIgnored() const { return isIgnored; }
  double PauseBefore() const { return IsReleased() ? sinceLast : INFINITY; }
  bool IsDoubleTap() const { return PauseBefore() <= DoubleTapSeconds; }
  double GreatestPressAge() const { return frame.now - (IsReleased() ? began : Earliest()); }

  // ---- Reading

  void SetWeight(const Ref<Element>& element, Weight weight) { watched.push_back({element, weight}); }
  Weight WeightOf(const Element& element) {
    const Watched* found = Find(element);
    return found ? found->weight : Weight::None;
  }
  bool CanBeRead(const Element& element) {
    const Watched* found = Find(element);
    return !found || Earliest() >= found->since + ReadingSeconds;
  }
  void RestartReading(const Element& element) {
    if (Watched* found = Find(element)) found->since = frame.now;
    pressed.clear();
  }

  void AfterUpdate() override {
    for (Watched& each : watched) {
      if (each.element && each.identity.empty()) Recognise(each);
    }
    FollowGone();
    for (Watched& each : watched) each.since = Rests(each) ? std::min(each.since, frame.now) : NotYet;
  }

 private:
  static constexpr double NotYet = INFINITY;
  static constexpr int NoPointer = -1;

  // An element with a weight.
  struct Watched {
    Ref<Element> element;
    Weight weight;
    std::string identity{};  // empty in its first frame, because names and subjects are set after construction
    Rect place{};
    double since = NotYet;  // time at which the first picture with the element at this place was complete
  };

  struct Gone {
    Rect place;
    double at;
  };

  // Returns the earliest time at which a press that is reported in this frame can have begun.
  double Earliest() const { return frame.now - frame.delta - heldBack; }
  // Returns whether the clicks of this frame come from a pointer, not from a key.
  bool IsReleased() const {
    return std::ranges::count(input.Events(), InputEvent::Kind::Release, &InputEvent::kind) > 0;
  }
  bool IsSamePlace(Vec2 at) const { return place && glm::distance(at, *place) <= SamePlace; }

  void Remember(const PointerDown& press) {
    sinceLast = IsSamePlace(press.position) ? Earliest() - lastedUntil : INFINITY;
    began = Earliest();
    lastedUntil = touchedUntil = frame.now;
    pointer = press.pointer;
    place = press.position;
    isCross = IsCross(press.target);
    pressed = IdentityAt(*press.target->GetPanel(), press.position);
    if (!RefAs<Shade>(press.target)) return;
    // The press closes a card or a list. What lies below was visible all the time, so rule 1 must not ignore the next
    // press there. Rule 2 still protects elements with a weight from the second half of a double tap.
    Forget();
    RestartReading(press.position);
  }

  void RestartReading(Vec2 at) {
    for (Watched& each : watched) {
      if (each.place.Contains(at)) each.since = std::max(each.since, frame.now);
    }
  }
  // Returns the list or the map around an element, or else the root. It gets an ignored press: the element itself would
  // take the focus, look pressed and be clicked.
  Ref<Element> DraggableAt(Ref<Element> element) {
    for (;; element = element->Parent()) {
      if (const Ref<ScrollView> list = RefAs<ScrollView>(element)) return list->Viewport();
      if (WeightOf(*element) == Weight::Checked || !element->Parent()) return element;
    }
  }

  // A rebuilt element has been in sight as long as the one before.
  void Recognise(Watched& element) {
    std::string identity = IdentityOf(element.element);
    const auto before = std::ranges::find(watched, identity, &Watched::identity);
    if (before != watched.end()) element.since = before->since, element.place = before->place;
    element.identity = std::move(identity);
  }

  // Removes elements that have been destroyed, and remembers the places of those that went without a press and were not
  // rebuilt.
  void FollowGone() {
    std::erase_if(gone, [this](const Gone& each) { return Earliest() > each.at + ReactionSeconds; });
    const bool byItself = frame.now - std::max(lastedUntil, touchedUntil) > AnswerSeconds;
    const auto isRebuilt = [this](const Watched& old) {
      return std::ranges::any_of(watched,
                                 [&](const Watched& each) { return each.element && each.identity == old.identity; });
    };
    for (const Watched& each : watched) {
      if (byItself && !each.element && !each.place.IsEmpty() && !isRebuilt(each))
        gone.push_back({each.place, frame.now});
    }
    std::erase_if(watched, [](const Watched& each) { return !each.element; });
  }
  // Returns whether the element is in sight and none of its edges has moved outwards. An element that has only become
  // smaller counts as resting: a press inside it would have hit the larger one as well. Updates `place`.
  static bool Rests(Watched& each) {
    constexpr float Slack = 12;
    const Rect now = each.element->IsVisible() && !IsCovered(each.element) ? each.element->PanelRect() : Rect();
    // How far each edge has moved outwards.
    const Vec2 low = each.place.Position() - now.Position(), high = now.Size() - each.place.Size() - low;
    const auto [least, most] = std::minmax({low.x, low.y, high.x, high.y});
    if (std::max(-least, most) > Slack) each.place = now;
    return most <= Slack && !now.IsEmpty();
  }

  // Returns whether a card or another window lies above the element. The frame of a window fills the screen.
  static bool IsCovered(const Ref<Element>& element) {
    Ref<Element> above = element->GetPanel()->Pick(element->PanelRect().Center());
    while (above && !above->HasClass("modal-frame") && !above->HasClass("tooltip")) above = above->Parent();
    return above && !above->Contains(element);
  }

  Watched* Find(const Element& element) {
    const auto found = std::ranges::find(watched, &element, [](const Watched& each) { return each.element.Get(); });
    return found != watched.end() ? &*found : nullptr;
  }

  const Input& input;
  const Frame& frame;
  double heldBack = 0;  // for how many seconds Input has been holding back a press
  std::vector<Watched> watched;
  std::vector<Gone> gone;

  bool isIgnored = false;  // refers to the newest press
  // The newest press that was not ignored as a repeated one.
  int pointer = NoPointer;
  double began = -INFINITY, lastedUntil = -INFINITY;
  double sinceLast = INFINITY;      // seconds since the one before, if that was at the same place
  std::optional<Vec2> place;        // empty if the next press cannot repeat it
  std::string pressed;              // the identity of what lay there
  bool isCross = false;             // it was a cross
  double touchedUntil = -INFINITY;  // when the last press there ended, ignored or not
};

PressGuard& Guard() { return Engine::Current().panels.Service<PressGuard>(); }

}  // namespace

void GuardPresses(const Ref<Panel>& panel) {
  PressGuard& guard = Guard();
  panel->Root()->On<PointerUp>([&guard](PointerUp& event) { guard.End(event); }, Phase::TrickleDown);
  panel->Root()->On<Wheel>([&guard] { guard.Forget(); }, Phase::TrickleDown);  // scrolls, as a drag does
}

void SetWeight(const Ref<Element>& element, Weight weight) {
  if (weight != Weight::None) Guard().SetWeight(element, weight);
}

Weight WeightOf(const Element& element) { return Guard().WeightOf(element); }

void RestartReading(const Ref<Element>& element) { Guard().RestartReading(*element); }

void IgnoreDoubleTaps(const Ref<Element>& element, const Ref<Element>& other) {
  element->On<Click>(
      [other](Click& event) {
        if (Guard().IsDoubleTap() && !(other && other->Contains(event.target))) event.StopNow();
      },
      Phase::TrickleDown);
}

void ExpectRepetition() { Guard().ExpectRepetition(); }

bool PressIsIgnored() { return Guard().IsIgnored(); }
double GreatestPressAge() { return Guard().GreatestPressAge(); }
double PauseBeforePress() { return Guard().PauseBefore(); }

bool CountsPresses(const Ref<Element>& element) {
  return Guard().CanBeRead(*element) && (!element->Parent() || CountsPresses(element->Parent()));
}

bool IsStalePress(const Ref<Panel>& panel, Vec2 place) {
  return Guard().IsStale(*panel, place) || Guard().WasMeantForGone(place);
}

}  // namespace orvessa
