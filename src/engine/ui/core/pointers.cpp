/*
 * Turns raw input into pointer, wheel and click events for elements. Handle stores the position,
 * runs the step for the kind of input and then updates the active elements. From Down to Up a
 * press keeps the road from the root to its holder, and moves go there even when the pointer is
 * elsewhere. Event handlers may cancel or reroute a press, so its state is read again after a
 * dispatch. If the holder is removed, Leaving notes its identity, and HandOver finds a successor
 * or cancels.
 */
#include "engine/ui/core/pointers.h"

#include <algorithm>

#include "engine/ui/core/focus_keeper.h"

namespace engine::ui {
namespace {

constexpr int PrimaryButton = 0;

bool IsPointer(int pointer) { return pointer >= 0 && pointer < PointerCount; }
bool IsOn(const Road& road, const Ref<Element>& element) { return std::ranges::find(road, element) != road.end(); }

// The count is also used as a length: the first that many steps of the road are the ones that hear
// events. This relies on enabled elements coming before disabled ones, as the road starts at the
// root.
int EnabledOn(const Road& road) {
  return static_cast<int>(std::ranges::count_if(road, [](const auto& step) { return step->IsEnabledInTree(); }));
}

// Compares from the innermost element upwards, so an element that has got another parent no longer
// matches. The road must also end where the parents do; an empty road matches no element.
bool LeadsTo(const Road& road, Ref<Element> element) {
  for (auto step = road.rbegin(); step != road.rend(); ++step, element = element->Parent()) {
    if (!element || *step != element) return false;
  }
  return !element;
}

}  // namespace

template <class E>
E Pointers::EventOf(int pointer, const Ref<Panel>& panel, int button) const {
  E event;
  event.pointer = pointer;
  event.button = button;
  if (panel) event.position = panel->FromScreen(pointers[pointer].pixels);
  return event;
}

// Returns the element at a position, or the root of the topmost panel if there is none.
Ref<Element> Pointers::HitAt(Vec2 pixels) const {
  for (auto panel = panels.open.rbegin(); panel != panels.open.rend(); ++panel) {
    if (const Ref<Element> hit = (*panel)->Pick((*panel)->FromScreen(pixels))) return hit;
  }
  return panels.open.empty() ? nullptr : panels.open.back()->Root();
}

bool Pointers::IsInside(const Ref<Element>& element, Vec2 pixels) const {
  if (!element || !element->panel) return false;
  const Vec2 point = element->panel->FromScreen(pixels);
  const auto covers = [point](const Element& box) {
    return Rect{0, 0, box.layout.rect.width, box.layout.rect.height}.Contains(box.FromPanel(point));
  };
  // Outside its rectangle the element may still be hit through a child that extends beyond it.
  if (!covers(*element)) return element->Contains(element->panel->Pick(point));
  // A clipped part does not count: with a list 50 high that hides its overflow, a point at 70 is
  // outside, even if a row of the list covers it.
  for (const Element* above = element->parent; above; above = above->parent) {
    if (above->shown->overflow == Overflow::Hidden && !covers(*above)) return false;
  }
  return true;
}

void Pointers::Handle(const InputEvent& input) {
  if (!IsPointer(input.pointer)) return;
  Pointer& state = pointers[input.pointer];
  // A cancellation leaves the last position as it was.
  if (input.kind != InputEvent::Kind::Cancel) {
    state.pixels = input.position;
    state.known = true;
  }
  switch (input.kind) {
    case InputEvent::Kind::Press: Down(input.pointer, input.button); break;
    case InputEvent::Kind::Move: Move(input.pointer); break;
    case InputEvent::Kind::Release: Up(input.pointer, input.button); break;
    case InputEvent::Kind::Wheel: Scroll(input); break;
    default: Cancel(input.pointer); break;
  }
  // Being muted lasts until the pointer is lifted, so this must follow the step above, where
  // Cancel may have set it.
  if (input.kind == InputEvent::Kind::Release || input.kind == InputEvent::Kind::Cancel) state.muted = false;
  // A finger without a press is over nothing, unlike the mouse.
  if (input.pointer != MousePointer && !state.press) SetOver(input.pointer, {});
  UpdateActive();
}

void Pointers::Down(int pointer, int button) {
  Pointer& state = pointers[pointer];
  // A second button does not start a press of its own; the elements of the current one just hear
  // of it. The road is copied, because a handler may reroute the press.
  if (state.press && state.press->button != button) {
    auto event = EventOf<PointerDown>(pointer, state.press->panel, button);
    if (!state.press->vacancy) Dispatch::Along(Road(state.press->road), event, {.hearers = state.press->hearers});
    return;
  }
  // The same button again means that its release never arrived, so the old press ends first.
  // Cancel mutes the pointer, which has to be undone for the new press.
  Cancel(pointer);
  state.muted = false;
  SetOver(pointer, HitAt(state.pixels));
  // Looked up again, because the PointerLeave handlers called by SetOver may have changed the
  // elements.
  const Ref<Element> hit = HitAt(state.pixels);
  if (!hit) return;
  auto event = EventOf<PointerDown>(pointer, hit->GetPanel(), button);
  event.target = hit;
  // A service may put another target into the event or remove it. Without a target the press is
  // swallowed, and the pointer stays muted until it is lifted.
  for (std::size_t i = 0; i < panels.services.size(); ++i) panels.services[i]->BeforePress(event);
  const Ref<Element> target = event.target;
  state.muted = !target;
  if (!target) return;

  const Road road = RoadTo(target);
  Press& press = state.press.emplace(Press{});
  press.button = button;
  press.panel = hit->panel;
  press.road = road;
  press.pressed = target;
  press.hearers = EnabledOn(road);
  // The last match wins, which is the innermost enabled element that handles clicks. There is none
  // for other buttons or if a service has changed the target.
  for (const Ref<Element>& element : road) {
    if (target == hit && button == PrimaryButton && element->IsEnabledInTree() &&
        element->Handles(TypeOfEvent<Click>)) {
      press.clickArea = element;
    }
  }

  // Copied, because moving the focus runs code that may end the press.
  const int hearers = press.hearers;
  // From here on SayFarewell queues cancellations, so that no element gets PointerCancel before
  // its PointerDown.
  state.beginning = true;
  if (target == hit) panels.focus->MoveToPressed(hit);
  if (state.press) {
    const Dispatch::Progress reached = Dispatch::Along(road, event, {.hearers = hearers});
    // Up passes this on as the limit of the click, which thereby gets no further along the road
    // than the PointerDown did.
    if (state.press) state.press->reached = reached;
  }
  state.beginning = false;
  // The flag has to be cleared first, or SayFarewell would queue these again.
  for (Farewell& farewell : std::exchange(state.farewells, {})) SayFarewell(std::move(farewell));
}

void Pointers::Move(int pointer) {
  Pointer& state = pointers[pointer];
  if (state.muted || (!state.press && pointer != MousePointer)) return;
  const Ref<Element> hit = HitAt(state.pixels);
  SetOver(pointer, hit);
  // Decided after SetOver, whose handlers may have ended the press. While a press waits for a
  // successor, Holder is null and the move is dropped.
  const Ref<Element> target = state.press ? Holder(pointer) : state.muted ? nullptr : hit;
  if (!target) return;
  auto event = EventOf<PointerMove>(pointer, target->GetPanel(), state.press ? state.press->button : PrimaryButton);
  Dispatch::Along(RoadTo(target), event, {.hearers = state.press ? state.press->hearers : INT_MAX});
}

void Pointers::Up(int pointer, int button) {
  Pointer& state = pointers[pointer];
  if (!state.press) return;
  auto up = EventOf<PointerUp>(pointer, state.press->panel, button);
  if (state.press->button != button) {
    if (!state.press->vacancy) Dispatch::Along(Road(state.press->road), up, {.hearers = state.press->hearers});
    return;
  }
  // The holder has been removed and not yet replaced, so there is nothing to click.
  if (state.press->vacancy) return Cancel(pointer);

  // Taken out before any event is sent: handlers of PointerUp and Click find no press to capture
  // or release.
  const Press press = *std::exchange(state.press, std::nullopt);
  // Whether and where it clicks is settled before PointerUp, whose handlers may move or remove the
  // elements.
  const bool clicks = IsInside(press.clickArea, state.pixels);
  // The click goes to the pressed element if that is inside the click area, and otherwise to the
  // area itself.
  const Road clickRoad = RoadTo(clicks && press.clickArea->Contains(press.pressed) ? press.pressed : press.clickArea);
  auto click = EventOf<Click>(pointer, press.panel, button);
  // Elements below the click area that handle clicks were disabled when it was pressed.
  const auto clickHearers = static_cast<int>(RoadTo(press.clickArea).size());
  Dispatch::Along(press.road, up, {.hearers = press.hearers});
  // Must come before the use of the road's last element, as there may be no click area and so no
  // road.
  if (!clicks) return;
  click.target = clickRoad.back();
  Dispatch::Along(clickRoad, click, {.limit = press.reached, .hearers = clickHearers});
}

// Goes to whatever is below the pointer, even while another element holds a press.
void Pointers::Scroll(const InputEvent& input) {
  const Ref<Element> hit = HitAt(input.position);
  if (!hit) return;
  auto event = EventOf<Wheel>(input.pointer, hit->GetPanel(), PrimaryButton);
  event.delta = input.wheel;
  Dispatch::Along(RoadTo(hit), event);
}

void Pointers::Cancel(int pointer) {
  Pointer& state = pointers[pointer];
  if (!state.press) return;
  // The press is gone before anyone hears of it, so a handler that cancels again does nothing. The
  // event is built from the copy.
  const Press press = *std::exchange(state.press, std::nullopt);
  state.muted = true;
  UpdateActive();
  SayFarewell({press.road, press.hearers, EventOf<PointerCancel>(pointer, press.panel, press.button)});
  if (pointer != MousePointer) SetOver(pointer, {});
}

// Sends PointerCancel to every element that got the press: after its PointerDown has ended, and even to an element that
// has been disabled since.
void Pointers::SayFarewell(Farewell farewell) {
  Pointer& state = pointers[farewell.event.pointer];
  if (state.beginning) return state.farewells.push_back(std::move(farewell));
  Dispatch::Along(farewell.road, farewell.event, {.disabledToo = true, .hearers = farewell.hearers});
}

// Gives the press to another holder. Elements that were on the old road and are not on the new one get PointerCancel.
void Pointers::Reroute(int pointer, Element& holder) {
  // The pointer must have a press.
  Press& press = *pointers[pointer].press;
  // The members are initialized in order, so the farewell gets the old road, count and panel
  // before they are replaced below.
  Farewell farewell{std::exchange(press.road, RoadTo(holder)), press.hearers,
                    EventOf<PointerCancel>(pointer, press.panel, press.button)};
  press.hearers = EnabledOn(press.road);
  press.panel = holder.panel;
  press.vacancy.reset();
  const auto hearing = std::span(press.road).first(press.hearers);
  // Entries are blanked and not erased, because the number of hearers counts from the start of the
  // road. From root, list, row to root, list only the row is told.
  for (Ref<Element>& old : farewell.road) {
    if (std::ranges::count(hearing, old) > 0) old = {};
  }
  UpdateActive();
  SayFarewell(std::move(farewell));
}

Ref<Element> Pointers::Holder(int pointer) const {
  if (!IsPointer(pointer)) return {};
  const std::optional<Press>& press = pointers[pointer].press;
  return press && !press->vacancy ? press->road.back() : nullptr;
}

void Pointers::Capture(Element& element, int pointer) {
  if (!IsPointer(pointer) || !pointers[pointer].press || Holder(pointer).Get() == &element) return;
  Press& press = *pointers[pointer].press;
  // An element that captures a press later on, as a drag does, gets no click for the area around it.
  const bool insideArea = press.clickArea && press.clickArea->Contains(element);
  // The click survives if the area itself captures, or something inside it during the PointerDown.
  if (press.clickArea.Get() != &element && !(pointers[pointer].beginning && insideArea)) press.clickArea = {};
  Reroute(pointer, element);
}

void Pointers::Release(const Panel& panel, int pointer) {
  if (IsPointer(pointer) && pointers[pointer].press && pointers[pointer].press->panel.Get() == &panel) Cancel(pointer);
}

void Pointers::SetOver(int pointer, const Ref<Element>& hit) {
  Pointer& state = pointers[pointer];
  if (LeadsTo(state.over, hit)) return;
  // The new road is in place before PointerLeave is sent, so handlers that ask for an update
  // compare with the current state.
  Road left = std::exchange(state.over, RoadTo(hit));
  std::erase_if(left, [&](const Ref<Element>& old) { return !old || IsOn(state.over, old); });
  if (pointer == MousePointer) {
    for (const Ref<Element>& element : left) element->SetState(State::Hover, false);
    for (const Ref<Element>& element : state.over) element->SetState(State::Hover, true);
  }
  // From the innermost outwards. Each is checked again, since an earlier handler may have removed
  // it.
  for (auto element = left.rbegin(); element != left.rend(); ++element) {
    if (*element) Dispatch::ToElement(*element, EventOf<PointerLeave>(pointer, (*element)->GetPanel(), PrimaryButton));
  }
}

// Collects the new set before changing states: an element that stays active is not switched off in
// between, and one held by two fingers stays active until both have let go. Swapping the lists
// reuses their memory.
void Pointers::UpdateActive() {
  nextActive.clear();
  for (const Pointer& state : pointers) {
    if (!state.press || state.press->vacancy || state.press->button != PrimaryButton) continue;
    for (const Ref<Element>& element : std::span(state.press->road).first(state.press->hearers)) {
      if (IsInside(element, state.pixels) && element->IsEnabledInTree()) nextActive.push_back(element);
    }
  }
  for (const Ref<Element>& element : active) {
    if (element && !IsOn(nextActive, element)) element->SetState(State::Active, false);
  }
  for (const Ref<Element>& element : nextActive) element->SetState(State::Active, true);
  active.swap(nextActive);
}

void Pointers::Refresh() {
  const Pointer& mouse = pointers[MousePointer];
  // Before the first input the position is just zero, and would hover whatever lies there.
  if (mouse.known && !mouse.muted) SetOver(MousePointer, HitAt(mouse.pixels));
  UpdateActive();
}

// Has to run while the elements are still in the tree, because an identity includes the subjects
// of the parents. The click area may leave in a later call than the holder.
void Pointers::Leaving(const Element& top) {
  for (Pointer& state : pointers) {
    if (!state.press) continue;
    Press& press = *state.press;
    if (!press.vacancy && top.Contains(press.road.back())) press.vacancy = Vacancy{Identity(*press.road.back()), {}};
    if (press.vacancy && top.Contains(press.clickArea)) press.vacancy->clickArea = Identity(*press.clickArea);
  }
}

bool Pointers::IsWaiting() const {
  return std::ranges::any_of(pointers, [](const Pointer& state) { return state.press && state.press->vacancy; });
}

void Pointers::CancelUnfit(bool visibilityIsKnown) {
  for (int pointer = 0; pointer < PointerCount; ++pointer) {
    const Ref<Element> holder = Holder(pointer);
    if (!holder) continue;
    const Press& press = *pointers[pointer].press;
    // Fewer enabled elements than at the press means that one of them has been disabled since.
    const bool disabled = EnabledOn(press.road) < press.hearers;
    const bool hidden = visibilityIsKnown && (!holder->IsVisible() || holder->shown->visibility == Visibility::Hidden);
    if (disabled || hidden) Cancel(pointer);
  }
}

// Finds the rebuilt element that takes over a press. For a click the name of the click area decides, because the finger
// usually presses the caption or icon of a button.
bool Pointers::FindSuccessor(int pointer) {
  Press& press = *pointers[pointer].press;
  // A press on something disabled does not come to life with a rebuild.
  if (!press.panel || press.hearers < std::ssize(press.road)) return false;
  const NameIndex& names = *press.panel->names;
  const Ref<Element> area = press.vacancy->clickArea ? names.Successor(*press.vacancy->clickArea) : press.clickArea;
  Ref<Element> holder = names.Successor(press.vacancy->holder);
  // If a button is rebuilt with two equal captions, neither is a successor, and the button itself
  // becomes the holder.
  if (press.vacancy->clickArea && area && !area->Contains(holder)) holder = area;
  if (!holder) return false;

  press.clickArea = area && area->Contains(holder) ? area : nullptr;
  press.pressed = holder;
  // Also clears the vacancy, so nothing may read it afterwards.
  Reroute(pointer, *holder);
  return true;
}

void Pointers::HandOver(bool lastCall) {
  for (int pointer = 0; pointer < PointerCount; ++pointer) {
    std::optional<Press>& press = pointers[pointer].press;
    if (press && press->vacancy && !FindSuccessor(pointer) && lastCall) Cancel(pointer);
  }
}

void Element::CapturePointer(int pointer) {
  if (panel) panel->owner.pointers->Capture(*this, pointer);
}

bool Element::HasPointer(int pointer) const { return panel && panel->owner.pointers->Holder(pointer).Get() == this; }

}  // namespace engine::ui
