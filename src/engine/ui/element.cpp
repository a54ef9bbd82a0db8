/*
 * Links elements into and out of a tree, and keeps each child's parent, index and panel in step
 * with its parent's list. A child enters through CheckAdoption and LinkChild and leaves through
 * Unlink. Handlers of Attached and Detached are collected on the way and run only once the links
 * are complete, because they may change the tree again. Content changes do no work themselves:
 * Mark and MarkPaint record it as dirt bits for later passes over the panel.
 */
#include "engine/ui/element.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/ui/core/dispatch.h"
#include "engine/ui/core/element_extras.h"
#include "engine/ui/core/focus_keeper.h"
#include "engine/ui/core/pointers.h"
#include "engine/ui/core/styler.h"
#include "engine/ui/core/timer_queue.h"
#include "engine/ui/panel.h"
#include "runtime/log.h"
#include "runtime/text_numbers.h"

// This file holds the tree, the events and the content of an element. Its styles and geometry are in element_style.cpp.
namespace engine::ui {

// `shown` is never null, so geometry and flow tests work before the first styling.
Element::Element() : shown(&InitialStyle()) {}

Element::~Element() {
  DestroyChildren();  // there are some only if the constructor of a subclass threw
  if (!extras) return;
  // Frees the callbacks, because one may hold the handle of its own timer.
  for (const auto& timer : extras->timers) timer->callback = nullptr;
}

void Element::Dispose() {
  // Noted before Unlink clears `panel`: an element that has a panel but no parent is its root, and
  // the panel goes with it.
  const Ref<Panel> rooted = parent ? nullptr : panel;
  Unlink();
  // Sends Detached unless the loop in Unlink has done so; then `announced` agrees already and
  // nothing happens.
  Announce();
  DestroyChildren();
  Destroy(rooted);
}

// Runs after Unlink has cleared `panel` in the whole subtree; otherwise a child, now without a
// parent, would pass for a root in Dispose. Each child is cut off first, so that its own Unlink
// does not touch this list.
void Element::DestroyChildren() {
  while (!children.empty()) {
    Element* child = children.back();
    children.pop_back();
    child->parent = nullptr;
    child->index = -1;
    Destroy(child);
  }
}

ElementExtras& Element::Extras() {
  if (!extras) extras = std::make_unique<ElementExtras>();
  return *extras;
}

Ref<Element> Element::Content() { return this; }

Ref<Panel> Element::GetPanel() const { return panel; }

int Element::Count() const { return static_cast<int>(const_cast<Element*>(this)->Content()->children.size()); }

Ref<Element> Element::Child(int at) const {
  const std::vector<Element*>& list = const_cast<Element*>(this)->Content()->children;
  return at >= 0 && at < std::ssize(list) ? list[at] : nullptr;
}

bool Element::Contains(const Ref<Element>& other) const {
  const Element* element = other.Get();
  while (element && element != this) element = element->parent;
  return element != nullptr;
}

std::string Element::Path() const {
  std::string step(TypeName());
  if (!name.empty()) {
    step = Concat("#", name);
  } else if (!classes.empty()) {
    step = Concat(".", classes.substr(0, classes.find(' ')));
  }
  // The root is left out of the paths below it: a "#shell" directly under the root gives "#shell",
  // and a window in it "#shell/.window". Off a panel the topmost element is included.
  const bool belowRoot = parent && !(panel && !parent->parent);
  return belowRoot ? Concat(parent->Path(), "/", step) : step;
}

// Adopt calls this before it releases the child, so that the child still has an owner if this
// throws. The last test prevents a cycle, also for an element inserted into itself.
void Element::CheckAdoption(const Element* child) const {
  if (!child) throw ArgumentError("There is no element to insert");
  if (child->IsDying()) throw ArgumentError("The element is being destroyed");
  if (child->parent || child->panel) throw ArgumentError("The element is in a tree already");
  if (child->Contains(const_cast<Element*>(this))) throw ArgumentError("An element cannot be inserted below itself");
}

void Element::Renumber(int from) {
  for (int i = from; i < std::ssize(children); ++i) children[i]->index = i;
}

void Element::LinkChild(int at, Element& child) {
  // AtEnd becomes the current count: with 3 children, INT32_MAX gives 3 and -5 gives 0.
  at = std::clamp(at, 0, static_cast<int>(children.size()));
  children.insert(children.begin() + at, &child);
  child.parent = this;
  Renumber(at);
  child.SpreadDisabled();
  if (!panel) return;

  std::vector<Ref<Element>> listeners;
  child.EnterPanel(*panel, listeners);
  // EnterPanel has set these bits within the subtree; the calls matter for the path from here up
  // to the root, which passes follow to find it.
  child.Mark(NeedsMatch, StylesBelow);
  child.Remeasure();
  child.Mark(NeedsReach, NeedsReach);
  Remeasure();
  for (const Ref<Element>& listener : listeners) {
    if (listener) listener->Announce();
  }
}

void Element::Unlink() {
  std::vector<Ref<Element>> listeners;
  if (panel) {
    // Both are told while the links to the parent and the panel still stand.
    panel->owner.focus->Leaving(*this);
    panel->owner.pointers->Leaving(*this);
    LeavePanel(listeners);
  }
  if (Element* former = std::exchange(parent, nullptr)) {
    // Relies on `index` being the position in the list. Removing 2 of 0 to 4 renumbers the last
    // two to 2 and 3.
    former->children.erase(former->children.begin() + index);
    former->Renumber(std::exchange(index, -1));
    former->Remeasure();
    former->Mark(NeedsReach, NeedsReach);
    // Needs the cleared parent: an element that was disabled only through its ancestors becomes
    // enabled here.
    SpreadDisabled();
  }
  for (const Ref<Element>& listener : listeners) {
    if (listener) listener->Announce();
  }
}

// Sends Attached and Detached alternately, even if a handler moves or destroys an element that has yet to get one of
// them.
void Element::Announce() {
  // `announced` changes before the handlers run, so one that moves the element again finds the new
  // state. An element that entered and left before its turn gets neither event.
  if (std::exchange(announced, panel != nullptr) == (panel != nullptr)) return;
  announced ? Dispatch::ToElement<Attached>(this) : Dispatch::ToElement<Detached>(this);
}

void Element::EnterPanel(Panel& entered, std::vector<Ref<Element>>& listeners) {
  panel = &entered;
  // Marks made off a panel did not reach the ancestors, so all of this work is requested anew.
  dirt |= Unstyled | StyleDirt | MeasureDirt | NeedsReach;
  reach = ownReach = {NAN, NAN, NAN, NAN};
  entered.names->Add(*this);
  if (extras) {
    for (const auto& sheet : extras->sheets) entered.styler->Learn(sheet);
    for (const auto& timer : extras->timers) TimerQueue::Start(timer);
  }
  if (Handles(TypeOfEvent<Attached>)) {
    listeners.emplace_back(this);
  } else {
    // Without a handler there is nothing to send, but the flag must be right for a Detached
    // handler that is added later.
    announced = true;
  }
  for (Element* child : children) child->EnterPanel(entered, listeners);
}

void Element::LeavePanel(std::vector<Ref<Element>>& listeners) {
  panel->names->Remove(*this);
  if (extras) {
    for (const auto& timer : extras->timers) TimerQueue::Hold(*timer);
  }
  panel = nullptr;
  if (Handles(TypeOfEvent<Detached>)) {
    listeners.emplace_back(this);
  } else {
    announced = false;
  }
  for (Element* child : children) child->LeavePanel(listeners);
}

Owned<Element> Element::Remove() {
  if (!parent) return {};
  // Takes ownership before Unlink, so that the element has an owner while handlers of Detached
  // run.
  Owned<Element> removed(this);
  Unlink();
  return removed;
}

void Element::Clear() {
  // The loop below runs over a copy, because each child takes itself out of this list as it is
  // destroyed.
  const std::vector<Element*>& list = Content()->children;
  // Starts with the last child, so that no others have to move up.
  for (const Ref<Element>& child : std::vector<Ref<Element>>(list.rbegin(), list.rend())) Destroy(child);
}

void Element::MoveTo(int at) {
  if (!parent) return;
  std::vector<Element*>& siblings = parent->children;
  // `at` is the final position, counted without the element itself: moving a to 2 in a b c d gives
  // b c a d. `index` keeps its old value until Renumber.
  at = std::clamp(at, 0, static_cast<int>(siblings.size()) - 1);
  if (at == index) return;
  siblings.erase(siblings.begin() + index);
  siblings.insert(siblings.begin() + at, this);
  parent->Renumber(std::min(at, index));
  parent->Remeasure();
}

void Element::SetPickable(bool on) { pickable = on; }

void Element::SetFocusable(bool on, bool isTabStop) {
  focusable = on;
  tabStop = on && isTabStop;
}

void Element::SetBusy(bool busy) {
  std::vector<Ref<Element>>& list = Engine::Current().panels.busy;
  // Erasing first prevents duplicates and also drops entries whose element is gone.
  std::erase_if(list, [this](const Ref<Element>& element) { return !element || element.Get() == this; });
  if (busy) list.emplace_back(this);
}

std::any Element::SaveFocusState() const { return {}; }

void Element::RestoreFocusState(const std::any&) {}

float Element::PanelScale() const { return panel ? panel->scale : 1; }

void Element::SetPainter(std::function<void(Painter&)> paint) {
  Extras().painter = paint ? std::make_shared<decltype(paint)>(std::move(paint)) : nullptr;
  Repaint();
}

void Element::Repaint() { MarkPaint(NeedsContentPaint); }

void Element::PaintContent(PaintContext&) {}

void Element::SetMeasure(std::function<Vec2(Vec2)> measure) {
  // An empty function is stored as null, so that MeasureContent has only the pointer to test.
  Extras().measure = measure ? std::make_shared<decltype(measure)>(std::move(measure)) : nullptr;
  Remeasure();
}

void Element::Remeasure() { Mark(NeedsMeasure, MeasureBelow); }

Vec2 Element::MeasureContent(Vec2 available) {
  // Holds a share, so that the function survives if it calls SetMeasure while it runs.
  const auto measure = extras ? extras->measure : nullptr;
  return measure ? (*measure)(available) : Vec2(0, 0);
}

bool Element::HasChildInFlow() const { return std::ranges::any_of(children, &Element::IsInFlow); }

// Prefetches the next children while one is being processed, because a pass over a long list mostly waits for memory.
// The nearer a child is, the further its pointers are followed, since these have arrived by then.
void Element::PrefetchBeyond(std::size_t child) const {
  constexpr std::size_t Ahead = 5;
  if (children.size() <= FewChildren || child + Ahead >= children.size()) return;
  // For child 10 of 40, child 15 gets 0 hops, 14 gets 1, and so on to child 11 with 4. Each child
  // is thus visited five times, one hop further each time.
  for (std::size_t hops = 0; hops < Ahead; ++hops) children[child + Ahead - hops]->Prefetch(hops);
}

// One hop leads from an element to its list of children, the next from that to the children.
void Element::Prefetch(std::size_t hops) const {
  // One line more than an Element, for the first fields of a subclass.
  constexpr std::size_t CacheLine = 64, WithSubclass = sizeof(Element) + CacheLine;
  if (hops == 0) {
    for (std::size_t at = 0; at < WithSubclass; at += CacheLine)
      __builtin_prefetch(reinterpret_cast<const char*>(this) + at);
  } else if (hops == 1) {
    __builtin_prefetch(children.data());
  } else if (children.size() <= FewChildren) {
    // Two hops are used up to reach a child, so 4 hops lead to the grandchildren.
    for (const Element* child : children) child->Prefetch(hops - 2);
  }
}

void Element::Mark(Dirt ownDirt, Dirt above) {
  dirt |= ownDirt;
  if (!panel) return;
  ++panel->changes;
  // Stops at the first ancestor that has the flag, because whoever set it went on to the root. A
  // pass must therefore not clear a flag above an element that keeps it, or later marks would stop
  // too early and their work would not be found.
  for (Element* element = parent; element && !(element->dirt & above); element = element->parent)
    element->dirt |= above;
}

void Element::MarkPaint(Dirt which) {
  dirt |= which;
  if (panel) panel->needsComposing = true;
}

// For a change of place only: `ownReach` still holds, so the reach is derived at once. No paint
// bit is set, but the panel has to compose again, and the parent's reach includes this one.
void Element::MarkMoved() {
  reach = ReachInParent();
  MarkPaint(Dirt{});
  if (parent) parent->Mark(NeedsReach, NeedsReach);
}

std::shared_ptr<Handler> Element::AddHandler(EventType type, Phase phase, HandlerFunction function) {
  hearsStyles |= type == TypeOfEvent<StylesResolved>;
  hearsGeometry |= type == TypeOfEvent<GeometryChanged>;
  return handlers.emplace_back(std::make_shared<Handler>(Handler{type, phase, std::move(function)}));
}

Subscription Element::SubscriptionOf(const std::shared_ptr<Handler>& handler) {
  // Holds the handler weakly and the element by reference, so that ending the subscription after
  // either is gone does no harm.
  return Subscription([element = Ref<Element>(this), watched = std::weak_ptr(handler)] {
    const auto ended = watched.lock();
    if (!ended) return;
    // Set besides the erasure, because whoever holds another share of the handler cannot see that
    // it left the list.
    ended->removed = true;
    if (element) std::erase(element->handlers, ended);
  });
}

bool Element::Handles(EventType type) const {
  return std::ranges::any_of(handlers, [type](const auto& handler) { return handler->type == type; });
}

void Element::SendAlongRoad(EventType type, ElementEvent& event) { Dispatch::Along(RoadTo(this), type, event, {}); }

// Must be called from within a catch block, as Guard does: the bare `throw` below raises the
// current exception again to learn its type, and without one it would end the program.
void Element::ReportFailure() const {
  ++Engine::Current().panels.failures;
  const std::string context = Concat("[UI] A callback of ", Path(), " failed");
  try {
    throw;
  } catch (const std::exception& error) {
    LogException(context, error);
  } catch (...) {
    LogError(context);
  }
}

}  // namespace engine::ui
