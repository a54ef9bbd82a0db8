/*
 * Brings the styles shown by the elements below one root up to date. Update walks the tree where
 * marks ask for it: Restyle finds the shared style of an element, Resolve lays inherited values,
 * inline styles and transitions over it, and the changed properties decide what is measured or
 * painted again. Parents come before children, because a child is looked up below its parent's
 * shared style and inherits from what its parent shows. SetFont, Learn and StepTransitions restyle
 * nothing themselves; they leave marks for the next Update.
 */
#include "engine/ui/core/styler.h"

#include <algorithm>

#include "engine/ui/core/element_extras.h"

namespace engine::ui {
namespace {

// Beyond this many shared styles most belong to elements that are long gone.
constexpr int MaxSharedStyles = 16'384;

// The last matching rule wins: with 1 s for a property and then 2 s for all, the result is 2.
// Without a match it is 0, which StartTransitions takes as no transition.
float SecondsOf(std::span<const TransitionRule> rules, std::uint8_t property) {
  float seconds = 0;
  for (const TransitionRule& rule : rules) {
    if (rule.property == property || rule.property == TransitionRule::All) seconds = rule.seconds;
  }
  return seconds;
}

// Slow at both ends: 0, 0.25, 0.5 and 1 give 0, 0.15625, 0.5 and 1.
float Ease(float t) { return t * t * (3 - 2 * t); }

}  // namespace

Styler::Styler(Element& root, FrameCounts& counts, SharedFont font) : root(root), counts(counts) {
  SetFont(std::move(font));
}

void Styler::SetFont(SharedFont newFont) {
  // The constructor comes here without a base, and must get past this even if its font equals the
  // initial member.
  if (base && newFont == font) return;
  font = std::move(newFont);
  StartAnew();
}

// Replaces the tree of shared styles with an empty base. Elements hold on to their old shared
// style until Restyle exchanges it, so there is still something to compare with. The root then
// finds a new style, which sends its children to match, and so on down the tree.
void Styler::StartAnew() {
  base = std::make_shared<SharedStyle>();
  base->values.font = font;
  styleCount = 0;
  startedAnew = true;
  root.Mark(Element::NeedsMatch, Element::StylesBelow);
}

// Registers the words of a new sheet. A sheet is remembered as long as it exists, so a window that brings the same one
// again causes only its own elements to be restyled.
void Styler::Learn(const std::shared_ptr<const StyleSheet>& sheet) {
  // An entry whose sheet is gone locks to null, which equals no living sheet.
  if (std::ranges::any_of(known, [&](const auto& other) { return other.lock() == sheet; })) return;
  known.push_back(sheet);
  // Shared styles made so far tell elements apart only by the words known until now, so they
  // cannot be kept once a sheet may bring new ones.
  StartAnew();
  std::erase_if(known, [](const auto& other) { return other.expired(); });
  // Built again from all living sheets, which also drops the words of those that are gone.
  mentioned.clear();
  stepsWithStates.clear();
  for (const auto& watched : known) {
    const auto current = watched.lock();
    if (!current) continue;
    for (const StyleSheet::Rule& rule : current->Rules()) {
      for (const Selector& selector : rule.selectors) {
        for (const Selector::Step& step : selector.steps) {
          mentioned.insert(step.wanted.classes.begin(), step.wanted.classes.end());
          if (step.wanted.name) mentioned.insert(step.wanted.name);
          if (step.wanted.states) stepsWithStates.push_back(step.wanted);
        }
      }
    }
  }
}

// Reads the element's type, and the name and classes that occur in some rule: elements that differ in nothing else
// share their style.
void Styler::ReadTraits(const Element& element) {
  traits.type = WordOf(element.TypeName());
  const Word name = WordOf(element.name);
  // 0 stands both for no name and for a name that no rule mentions.
  traits.name = name && IsMentioned(name) ? name : 0;
  traits.classes.clear();
  ForEachWord(element.classes, [this](std::string_view text) {
    if (const Word word = WordOf(text); IsMentioned(word)) traits.classes.push_back(word);
  });
  // Makes "b a" and "a b" give the same list.
  std::ranges::sort(traits.classes);
}

// Works on the traits that ReadTraits has just filled in. If two steps fit them apart from states,
// and ask for the states 1 and 4, the result is 5.
std::uint8_t Styler::StatesAskedOfTraits() const {
  std::uint8_t states = 0;
  for (const Traits& step : stepsWithStates) states |= traits.HasAllButStatesOf(step) ? step.states : 0;
  return states;
}

std::uint8_t Styler::StatesAskedOf(const Element& element) {
  ReadTraits(element);
  return StatesAskedOfTraits();
}

// Needs the parent's new shared style in place. SequelOf keeps the address of the returned
// pointer, not a copy of it.
const std::shared_ptr<SharedStyle>& Styler::LookUp(const Element& element) {
  static const SheetList noSheets;
  ++counts.restyled;
  ReadTraits(element);
  traits.states = element.states | element.pretended;
  // A state that no fitting step asks for would only split off another style with equal values.
  // States 3 with 2 asked for leave 2.
  if (traits.states) traits.states &= StatesAskedOfTraits();

  SharedStyle& above = element.parent ? *element.parent->shared : *base;
  const SheetList& sheets = element.extras ? element.extras->sheets : noSheets;
  if (const auto* found = above.FindBelow(traits, sheets)) return *found;
  ++counts.stylesMade;
  ++styleCount;
  return above.MakeBelow(traits, sheets);
}

// Returns the new style of an element that has not itself changed, and so is still like all others of its style.
const SharedStyle::Sequel& Styler::SequelOf(const Element& element) {
  SharedStyle::Sequel& sequel = element.shared->sequel;
  const SharedStyle* above = element.parent->shared.get();
  // Elements of one old style can have parents whose new styles differ, if one of the parents was
  // itself changed. So the parent's style must agree as well as the pass.
  if (sequel.pass == pass && sequel.above == above) {
    ++counts.restyled;
  } else {
    const std::shared_ptr<SharedStyle>& found = LookUp(element);
    // The element must still have its old shared style here, since the differences are taken
    // between that and the new one.
    sequel = {pass, above, &found, Differences(element.shared->values, found->values)};
  }
  return sequel;
}

// Marks the elements with running transitions, so that the next Update moves them on to its time.
// Their extras exist, because StartTransitions has put a transition there.
void Styler::StepTransitions() {
  std::erase_if(animated, [](const Ref<Element>& element) {
    return !element || !element->panel || element->extras->transitions.empty();
  });
  for (const Ref<Element>& element : animated) element->Mark(Element::NeedsValues, Element::StylesBelow);
  counts.transitions += static_cast<int>(animated.size());
}

bool Styler::HasWork() const { return root.dirt & Element::StyleDirt; }

void Styler::Update(double time, std::vector<Ref<Element>>& listeners) {
  if (!HasWork()) return;
  // Must happen before the walk, which looks up each child below the style its parent has just
  // been given.
  if (styleCount > MaxSharedStyles) StartAnew();
  now = time;
  // Counted passes begin at 1, so 0 is free to tell Restyle to look up every element without
  // sequels.
  pass = std::exchange(startedAnew, false) ? 0 : ++passes;
  resolved = &listeners;
  Visit(root, 0, false);
}

// `forced` is the work handed down by the parent, and `hidden` tells whether an ancestor is not
// displayed.
void Styler::Visit(Element& element, std::uint16_t forced, bool hidden) {
  const std::uint16_t own = element.dirt, dirt = own | forced;
  // The marks are cleared first; Restyle reads Unstyled from the copy in `own`.
  element.dirt &= ~(Element::StyleDirt | Element::Unstyled);
  const std::uint16_t down =
      dirt & (Element::NeedsMatch | Element::NeedsValues) ? Restyle(element, own, forced, hidden) : 0;
  // With nothing to hand down, the walk goes on only towards children that are marked themselves.
  if (!down && !(dirt & Element::StylesBelow)) return;
  hidden |= element.shown->display == Display::None;
  for (std::size_t i = 0; i < element.children.size(); ++i) {
    if (!down && !(element.children[i]->dirt & Element::StyleDirt)) continue;
    element.PrefetchBeyond(i);
    Visit(*element.children[i], down, hidden);
  }
}

// Updates the style of an element. Returns the work that this causes for its children.
std::uint16_t Styler::Restyle(Element& element, std::uint16_t own, std::uint16_t forced, bool hidden) {
  const bool first = own & Element::Unstyled;
  if (first) element.firstSettle = settle;

  std::uint16_t down = 0;
  std::shared_ptr<SharedStyle> before;  // holds what is shown until it has been compared
  std::optional<PropertySet> foreseen;
  if ((own | forced) & Element::NeedsMatch) {
    const SharedStyle::Sequel* sequel = pass != 0 && !(own & Element::NeedsMatch) ? &SequelOf(element) : nullptr;
    // The remembered differences are between shared values, so they fit only an element that shows
    // no style of its own.
    if (sequel && !element.own) foreseen = sequel->differences;
    if (const auto& found = sequel ? *sequel->style : LookUp(element); found != element.shared) {
      before = std::exchange(element.shared, found);
      // Children are looked up below this style, so another one makes them match again. If it is
      // the same, they keep theirs.
      down |= Element::NeedsMatch;
    }
  }

  PropertySet stepped = 0;
  // An element first styled in the current settle takes its values at once; it can run transitions
  // only after EndSettle.
  const bool mayRun = !hidden && element.firstSettle != settle && element.IsDisplayed();
  const PropertySet changed = Resolve(element, mayRun, foreseen, stepped);
  if (changed & InheritedProperties) down |= Element::NeedsValues;
  Invalidate(element, changed);

  // Mere steps of a transition are not news, but a property that changed outside of one is, and so
  // are other custom properties.
  const bool isNews = first || (changed & ~stepped) || (before && before->customs != element.shared->customs);
  if (isNews && element.hearsStyles) resolved->emplace_back(element);
  return down;
}

// Applies inherited values, inline styles and transitions on top of the shared style. Returns the properties whose
// shown value has changed. `foreseen` is the result if nothing is applied on top.
PropertySet Styler::Resolve(Element& element, bool mayRun, std::optional<PropertySet> foreseen, PropertySet& stepped) {
  const SharedStyle& shared = *element.shared;
  // Dropping the running transitions lets the element jump to its final values.
  if (!mayRun && element.extras) element.extras->transitions.clear();
  const auto isRunning = [&] { return element.extras && !element.extras->transitions.empty(); };
  // The parent hands on more only where its shown inherited values differ from those of its shared
  // style.
  const bool inheritsMore = element.parent && element.parent->changesInherited;
  const bool hasOwnValues = inheritsMore || !element.inlineStyles.empty();
  const bool transits = mayRun && (isRunning() || !shared.transitions.empty());

  PropertySet changed = 0;
  if (hasOwnValues || transits) {
    Style wanted = shared.values;
    if (inheritsMore) Inherit(wanted, *element.parent->shown, shared.declared);
    // Put after the inherited values, so that inline ones win.
    for (const Declaration& declaration : element.inlineStyles) Put(wanted, declaration.property, declaration.value);
    if (transits) {
      StartTransitions(element, wanted);
      stepped = ShowTransitions(element, wanted);
    }
    // Asked again, because the two calls above may have started transitions or ended the last one.
    // With none left and no values of its own, the element goes back to the shared style.
    if (hasOwnValues || isRunning()) {
      // `shown` may point to `own`, so the comparison must come before `own` is overwritten.
      changed = Differences(*element.shown, wanted);
      element.changesInherited = Differences(shared.values, wanted) & InheritedProperties;
      if (!element.own) element.own = std::make_unique<Style>();
      *element.own = std::move(wanted);
      element.shown = element.own.get();
      return changed;
    }
  }
  // Here, too, `shown` may point to `own`: compare, redirect, and only then release it.
  changed = foreseen ? *foreseen : Differences(*element.shown, shared.values);
  element.shown = &shared.values;
  element.own.reset();
  element.changesInherited = false;
  return changed;
}

// Starts from what is shown. If a value on its way from 0 to 100 gets the goal 20 while it is at
// 40, a new transition runs from 40 to 20 with the full time. One that already heads for the
// wanted value keeps its start.
void Styler::StartTransitions(Element& element, const Style& wanted) {
  PropertySet due = Differences(*element.shown, wanted);
  if (element.extras) {
    std::erase_if(element.extras->transitions, [&](const RunningTransition& running) {
      const bool onItsWay = running.to == ValueIn(wanted, running.property);
      if (onItsWay) due &= ~Only(running.property);
      return !onItsWay;
    });
  }
  ForEachProperty(due, [&](std::uint8_t property) {
    const float seconds = SecondsOf(element.shared->transitions, property);
    if (seconds <= 0) return;
    RunningTransition running{property, ValueIn(*element.shown, property), ValueIn(wanted, property), now, seconds};
    // Values with nothing between them change at once. ShowTransitions relies on this when it
    // reads the result without a check.
    if (!Between(running.from, running.to, 0)) return;
    element.Extras().transitions.push_back(std::move(running));
    // Listed once, however many of its properties are moving.
    if (std::ranges::count(animated, Ref<Element>(element)) == 0) animated.emplace_back(element);
  });
}

// Writes the current values of running transitions into `wanted`, and returns their properties.
PropertySet Styler::ShowTransitions(Element& element, Style& wanted) const {
  PropertySet stepped = 0;
  if (!element.extras) return stepped;
  std::erase_if(element.extras->transitions, [&](const RunningTransition& running) {
    const auto share = static_cast<float>((now - running.start) / running.seconds);
    // The final value is already in `wanted`. Leaving the property out of `stepped` makes the
    // arrival news for listeners.
    if (share >= 1) return true;
    Put(wanted, running.property, share > 0 ? *Between(running.from, running.to, Ease(share)) : running.from);
    stepped |= Only(running.property);
    return false;
  });
  return stepped;
}

// The tests do not exclude each other: a change that costs Frame measures the parent and the
// element, and paints both box and content.
void Styler::Invalidate(Element& element, PropertySet changed) {
  using enum Cost;
  if (!changed) return;
  // The root has no parent to place it, so it is measured itself.
  if (changed & Costing<Place, Frame>) (element.parent ? *element.parent : element).Remeasure();
  if (changed & Costing<Arrange, Frame> || (changed & Costing<Text> && !element.HasChildInFlow())) element.Remeasure();
  if (changed & Costing<Frame, Box, Shape>) element.MarkPaint(Element::NeedsBoxPaint);
  if (changed & Costing<Frame, Content, Shape, Text>) element.MarkPaint(Element::NeedsContentPaint);
  if (changed & Only(style::Overflow.id)) element.Mark(Element::NeedsReach, Element::NeedsReach);
  if (changed & Costing<Move>) element.MarkMoved();
  if (changed & Costing<Compose>) element.MarkPaint(Element::Dirt{});
}

}  // namespace engine::ui
