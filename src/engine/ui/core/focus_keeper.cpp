/*
 * Moves the one focus between elements and routes keys, text and Back to their receivers. Each
 * change passes through Take, which swaps the element and its Focus state silently; the callers
 * then send FocusOut and FocusIn. When a subtree that holds the focus is removed, Leaving parks it
 * in `waiting`, and HandOver later passes it to a successor or drops it. `focused` and `waiting`
 * are never both set. Handlers may move the focus themselves, so code that goes on after an event
 * reads `focused` again.
 */
#include "engine/ui/core/focus_keeper.h"

#include <algorithm>
#include <ranges>

#include "engine/device/device.h"
#include "engine/device/soft_keyboard.h"
#include "engine/engine.h"
#include "engine/ui/back.h"
#include "engine/ui/core/dispatch.h"

namespace engine::ui {

bool FocusKeeper::LeavesKeys(const Element& element) {
  return element.leavesKeys || (element.parent && LeavesKeys(*element.parent));
}

// An element that handles TextInput can take the focus even where keys are left alone.
// CollectStops cuts off such places, so Tab does not reach it there, but Focus does.
bool FocusKeeper::CanTake(const Element& element) {
  return element.panel && element.focusable && element.IsEnabledInTree() &&
         (element.Handles(TypeOfEvent<TextInput>) || !LeavesKeys(element));
}

// Moves the focus without sending events. Returns the element that had it.
Ref<Element> FocusKeeper::Take(const Ref<Element>& next) {
  const Ref<Element> before = waiting ? waiting->element : focused;
  waiting.reset();
  if (focused) focused->SetState(State::Focus, false);
  focused = next;
  if (focused) focused->SetState(State::Focus, true);
  return before;
}

void FocusKeeper::MoveTo(const Ref<Element>& next) {
  if (next == focused && !waiting) return;
  composing = false;
  const Ref<Element> before = Take(next);
  // If a waiting focus returns to its own element, no event is due, because that element was not
  // sent FocusOut when it left.
  if (before == next) return;
  Dispatch::ToElement<FocusOut>(before);
  if (focused == next) Dispatch::ToElement<FocusIn>(next);
}

void FocusKeeper::MoveToPressed(Ref<Element> pressed) {
  while (pressed && !CanTake(*pressed)) pressed = pressed->Parent();
  MoveTo(pressed);
}

void FocusKeeper::HandleKey(const InputEvent& input) {
  const Ref<Element> receiver = focused;
  const Ref<Element> root = (receiver ? receiver->GetPanel() : panels.open.back())->Root();
  KeyDown event;
  event.key = input.key;
  event.shift = input.shift;
  event.control = input.control;
  event.alt = input.alt;
  event.repeat = input.repeat;
  Dispatch::Along(RoadTo(receiver ? receiver : root), event);
  if (event.IsStopped()) return;

  if (input.key == Key::Tab && root) MoveByTab(*root, input.shift);
  if (input.key == Key::Escape && !input.repeat) GoBack();
  const bool confirms = (input.key == Key::Enter || input.key == Key::KeypadEnter) && !input.repeat;
  if (confirms && receiver && receiver == focused) receiver->Send<Submit>();
}

void FocusKeeper::GoBack() {
  // While the soft keyboard is open, this key closes it.
  const auto& keyboard = panels.engine.device.keyboard;
  if (keyboard && keyboard->State() == KeyboardState::Open) return;

  // The hearers are gathered before the first event, because a handler may change the tree. If
  // children A and B and their parent handle Back, the order is B, A, parent.
  std::vector<Ref<Element>> hearers;
  for (const Ref<Panel>& panel : panels.open | std::views::reverse) CollectBackHearers(*panel->Root(), hearers);
  Back event;
  for (const Ref<Element>& hearer : hearers) {
    if (hearer) Dispatch::Along({hearer}, event);
    if (event.IsStopped()) return;
  }
}

// Collects the elements that handle Back, starting with the last child, which lies on top.
void FocusKeeper::CollectBackHearers(Element& element, std::vector<Ref<Element>>& hearers) {
  if (!element.IsDisplayed()) return;
  for (Element* child : element.children | std::views::reverse) CollectBackHearers(*child, hearers);
  if (element.Handles(TypeOfEvent<Back>)) hearers.emplace_back(&element);
}

void FocusKeeper::HandleText(const InputEvent& input) {
  const bool composes = input.kind == InputEvent::Kind::Composing;
  composing = focused && composes && !input.text.empty();
  if (composes) {
    Dispatch::ToElement(focused, Composition{{}, input.text});
  } else {
    Dispatch::ToElement(focused, TextInput{{}, input.text});
  }
}

void FocusKeeper::CollectStops(Element& element, const Element* also, std::vector<Element*>& stops) {
  // These conditions cut off the whole subtree, while an element that is merely invisible is left
  // out alone and its children are still visited. `also` brings in the focused element even if it
  // is no tab stop, so that Tab continues from its place.
  if (!element.IsDisplayed() || !element.enabled || element.leavesKeys) return;
  const bool isStop = element.tabStop && element.shown->visibility == Visibility::Visible;
  if (isStop || &element == also) stops.push_back(&element);
  for (Element* child : element.children) CollectStops(*child, also, stops);
}

void FocusKeeper::MoveByTab(Element& root, bool backwards) {
  std::vector<Element*> stops;
  CollectStops(root, focused.Get(), stops);
  if (stops.empty()) return;
  if (backwards) std::ranges::reverse(stops);
  const auto at = std::ranges::find(stops, focused.Get());
  // With stops A, B, C, Tab goes from C to A. Backwards the list is C, B, A, so it goes from A to
  // C. Without a focus it starts at the front.
  MoveTo(at == stops.end() || at + 1 == stops.end() ? stops.front() : at[1]);
}

void FocusKeeper::Leaving(const Element& top) {
  if (!top.Contains(focused)) return;
  // This is filled in while the element still has its panel, and before Take, which empties both
  // `focused` and `waiting`.
  Waiting left{focused, focused->panel, Identity(*focused), {}};
  focused->Guard([&] { left.state = focused->SaveFocusState(); });
  Take({});
  waiting = std::move(left);
}

void FocusKeeper::DropIfUnfit(bool visibilityIsKnown) {
  if (focused && (!CanTake(*focused) || (visibilityIsKnown && !focused->IsVisible()))) MoveTo({});
}

void FocusKeeper::HandOver(bool lastCall) {
  if (!waiting) return;
  const Ref<Element> successor = waiting->panel ? waiting->panel->names->Successor(waiting->identity) : nullptr;
  if (!successor || !successor->focusable) {
    if (lastCall) MoveTo({});
    return;
  }
  const std::any state = std::move(waiting->state);
  const Ref<Element> before = Take(successor);
  if (before != successor) Dispatch::ToElement<FocusOut>(before);
  if (focused != successor) return;
  // The state is back before FocusIn is sent. If the same element has returned to the tree, it
  // gets its state but neither event.
  successor->Guard([&] { successor->RestoreFocusState(state); });
  if (before != successor && focused == successor) Dispatch::ToElement<FocusIn>(successor);
}

void Element::Focus() {
  if (FocusKeeper::CanTake(*this)) panel->owner.focus->MoveTo(this);
}

void Element::Blur() {
  if (HasFocus()) panel->owner.focus->MoveTo({});
}

bool Element::HasFocus() const { return states & State::Focus; }

}  // namespace engine::ui
