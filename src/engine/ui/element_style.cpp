/*
 * Stores changes of names, classes, states and inline styles at once, and marks the element so
 * that a later pass restyles it. Names, classes and states cause a new match only if the panel's
 * styler says that rules depend on them; sheets and pretended states always do. The geometry reads
 * the rectangle of the last layout and the shown style, builds a transform from them and chains it
 * up to the root. NaN stands for a rectangle that is not known yet.
 */
#include <algorithm>

#include "engine/ui/core/element_extras.h"
#include "engine/ui/core/flex.h"
#include "engine/ui/core/name_index.h"
#include "engine/ui/core/styler.h"
#include "engine/ui/element.h"
#include "engine/ui/panel.h"
#include "runtime/text_numbers.h"

// This file holds the names, states, styles and geometry of an element.
namespace engine::ui {
namespace {

// Finds whole words only: "button" in "buttons button" is rejected at 0, where an "s" follows, and
// found at 8. An empty word is not found.
std::size_t FindWord(std::string_view list, std::string_view word) {
  for (std::size_t at = list.find(word); at < list.size(); at = list.find(word, at + 1)) {
    const std::size_t end = at + word.size();
    if ((at == 0 || list[at - 1] == ' ') && (end == list.size() || list[end] == ' ')) return at;
  }
  return std::string_view::npos;
}

// Empty before the first styling, for an unknown name, and for a value of another type, such as a
// number asked for as a color.
template <class T>
std::optional<T> CustomOf(const SharedStyle* shared, std::string_view name) {
  if (!shared) return std::nullopt;
  const auto found = std::ranges::find(shared->customs, WordOf(name), &CustomProperty::name);
  const T* value = found == shared->customs.end() ? nullptr : std::get_if<T>(&found->value);
  return value ? std::optional<T>(*value) : std::nullopt;
}

Vec2 InUnits(const Offset& offset, Vec2 size) {
  return {Or(Resolve(offset.x, size.x), 0), Or(Resolve(offset.y, size.y), 0)};
}

// Compares exactly, because this only selects a shortcut: a scale close to 1 takes the general
// path.
bool OnlyMoves(const Style& style) { return style.rotate == 0 && style.scale == Vec2(1, 1); }

}  // namespace

// Off a panel nothing is marked, since EnterPanel requests matching anyway.
void Element::MarkIfMentioned(std::string_view word) {
  if (panel && !(dirt & NeedsMatch) && panel->styler->IsMentioned(WordOf(word))) Mark(NeedsMatch, StylesBelow);
}

void Element::SetName(std::string_view newName) {
  if (name == newName) return;
  // The old name counts too, because rules for it stop applying.
  MarkIfMentioned(name);
  MarkIfMentioned(newName);
  if (panel) panel->names->Remove(*this);
  name = newName;
  if (panel) panel->names->Add(*this);
}

bool Element::HasClass(std::string_view wanted) const { return FindWord(classes, wanted) != std::string_view::npos; }

void Element::AddClass(std::string_view names) {
  ForEachWord(names, [this](std::string_view word) {
    if (HasClass(word)) return;
    // Keeps exactly one blank between classes and none at the ends, which RemoveClass relies on.
    if (!classes.empty()) classes += ' ';
    classes += word;
    MarkIfMentioned(word);
  });
}

void Element::RemoveClass(std::string_view names) {
  ForEachWord(names, [this](std::string_view word) {
    const std::size_t at = FindWord(classes, word);
    if (at == std::string_view::npos) return;
    MarkIfMentioned(word);
    // Takes one blank along: "a big red" without "big" loses 4 characters from 1 on and becomes "a
    // red". The first word takes the blank after it; for a sole word, erase stops at the end.
    classes.erase(at == 0 ? 0 : at - 1, word.size() + 1);
  });
}

void Element::ToggleClass(std::string_view names, bool on) { on ? AddClass(names) : RemoveClass(names); }

void Element::SetState(std::uint8_t which, bool on) {
  if (static_cast<bool>(states & which) == on) return;
  // A flip is enough because the bit is known to differ. `which` must be a single bit; of several,
  // some could flip the wrong way.
  states ^= which;
  if (panel && !(dirt & NeedsMatch) && panel->styler->StatesAskedOf(*this) & which) Mark(NeedsMatch, StylesBelow);
}

void Element::SetChecked(bool on) { SetState(State::Checked, on); }

void Element::PretendStates(std::uint8_t bits) {
  if (std::exchange(pretended, bits) != bits) Mark(NeedsMatch, StylesBelow);
}

void Element::SetEnabled(bool on) {
  enabled = on;
  SpreadDisabled();
}

void Element::SpreadDisabled() {
  const bool inTree = enabled && (!parent || parent->IsEnabledInTree());
  // An unchanged state ends the descent, since the children agree with it already. Enabling an
  // element below a disabled parent thus stops here.
  if (inTree == IsEnabledInTree()) return;
  // Must precede the loop, because the children read this state from their parent.
  SetState(State::Disabled, !inTree);
  for (Element* child : children) child->SpreadDisabled();
}

void Element::Show(bool show) { Set(style::Display, show ? Display::Flex : Display::None); }

// Unlike the resolved style, this follows Show at once.
bool Element::IsDisplayed() const {
  // An inline value wins over the shared style; an element that has neither counts as displayed.
  return Inline(style::Display).value_or(shared ? shared->values.display : Display::Flex) != Display::None;
}

bool Element::IsVisible() const { return panel && IsDisplayed() && (!parent || parent->IsVisible()); }

const StyleValue* Element::FindInline(std::uint8_t property) const {
  const auto found = std::ranges::find(inlineStyles, property, &Declaration::property);
  return found == inlineStyles.end() ? nullptr : &found->value;
}

void Element::SetInline(std::uint8_t property, StyleValue value) {
  const auto found = std::ranges::find(inlineStyles, property, &Declaration::property);
  // Stored values are finite, so an equal one needs no check. NaN equals nothing and gets to the
  // check, which throws before anything is changed.
  if (found != inlineStyles.end() && found->value == value) return;
  if (!IsFinite(value)) throw ArgumentError(Concat("The value of '", Properties[property].name, "' must be finite"));
  if (found == inlineStyles.end()) {
    inlineStyles.push_back({property, std::move(value)});
  } else {
    found->value = std::move(value);
  }
  Mark(NeedsValues, StylesBelow);
}

void Element::UnsetInline(std::uint8_t property) {
  if (std::erase_if(inlineStyles, [property](const Declaration& set) { return set.property == property; }) > 0) {
    Mark(NeedsValues, StylesBelow);
  }
}

StyleValue Element::ResolvedValue(std::uint8_t property) const { return ValueIn(*shown, property); }

std::optional<Color> Element::CustomColor(std::string_view property) const {
  return CustomOf<Color>(shared.get(), property);
}

std::optional<float> Element::CustomNumber(std::string_view property) const {
  return CustomOf<float>(shared.get(), property);
}

void Element::AddSheet(std::shared_ptr<const StyleSheet> sheet) {
  // Extras() creates the extras here, so `extras` can be used directly below.
  if (!sheet || std::ranges::count(Extras().sheets, sheet) > 0) return;
  // Off a panel, EnterPanel does this for all sheets of the element.
  if (panel) panel->styler->Learn(sheet);
  extras->sheets.push_back(std::move(sheet));
  Mark(NeedsMatch, StylesBelow);
}

void Element::RemoveSheet(const std::shared_ptr<const StyleSheet>& sheet) {
  if (extras && std::erase(extras->sheets, sheet) > 0) Mark(NeedsMatch, StylesBelow);
}

Edges Element::Border() const { return layout.collapsed ? Edges{} : BorderOf(*shown); }

Rect Element::ContentRect() const {
  if (std::isnan(layout.rect.x)) return layout.rect;
  const Edges border = Border();
  const Vec2 start(border.left + layout.padding.left, border.top + layout.padding.top);
  const Vec2 end =
      layout.rect.Size() - Vec2(border.right + layout.padding.right, border.bottom + layout.padding.bottom);
  // A box 100 wide with border 1 and padding 8 on both sides gives x 9 and width 82. At 10 wide
  // the end, 1, lies before the start, and the width becomes 0 instead of negative.
  return {start.x, start.y, std::max(0.0f, end.x - start.x), std::max(0.0f, end.y - start.y)};
}

// Scales, then turns, then moves.
Affine Element::Transform(Vec2 size) const {
  Affine transform;
  if (!OnlyMoves(*shown)) {
    transform = Affine::Rotation(shown->rotate);
    // Scaling the axes of the rotation has the effect of scaling first and turning afterwards.
    transform.x *= shown->scale.x;
    transform.y *= shown->scale.y;
    const Vec2 pivot = InUnits(shown->transformOrigin, size);
    // Keeps the pivot in place: with scale 2 and pivot (50, 20) the origin is (-50, -20), so the
    // pivot goes to (100, 40) and back to (50, 20).
    transform.origin = pivot - transform.Apply(pivot);
  }
  transform.origin += InUnits(shown->translate, size);
  return transform;
}

Affine Element::InParent() const {
  Affine place = Transform(layout.rect.Size());
  place.origin += layout.rect.Position();
  return place;
}

// The right factor applies first: own units to the parent's, then on up to the root. Nothing is
// cached, so each call costs a walk through all ancestors.
Affine Element::InPanel() const { return parent ? parent->InPanel() * InParent() : InParent(); }

Rect Element::ReachInParent() const {
  if (std::isnan(ownReach.x)) return ownReach;
  const Affine place = InParent();
  if (!OnlyMoves(*shown)) return place.Apply(ownReach);
  // Without a turn or a scale the size stays the same, and a shift replaces the general transform.
  return {ownReach.x + place.origin.x, ownReach.y + place.origin.y, ownReach.width, ownReach.height};
}

Vec2 Element::ToPanel(Vec2 ownPoint) const { return InPanel().Apply(ownPoint); }

Rect Element::ToPanel(Rect ownRect) const { return InPanel().Apply(ownRect); }

Vec2 Element::FromPanel(Vec2 point) const {
  const Vec2 found = InPanel().Inverse().Apply(point);
  // The sum is finite only if both numbers are, so one test covers them.
  return std::isfinite(found.x + found.y) ? found : Vec2(NAN, NAN);
}

Rect Element::FromPanel(Rect area) const {
  const Rect found = InPanel().Inverse().Apply(area);
  // MaxX and MaxY include position and size, so this covers all four numbers.
  return std::isfinite(found.MaxX() + found.MaxY()) ? found : Rect{NAN, NAN, NAN, NAN};
}

// Starts at 0, 0 because InParent adds the position of the layout rectangle.
Rect Element::PanelRect() const { return ToPanel(Rect{0, 0, layout.rect.width, layout.rect.height}); }

}  // namespace engine::ui
