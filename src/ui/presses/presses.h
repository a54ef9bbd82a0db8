#pragma once

#include "engine/ui/element.h"
#include "ui/base.h"

namespace orvessa {

// Keeps a press from hitting something that came up under the finger. Three rules hold on a guarded panel:
//
// 1. Repeated presses. A press within RepeatSeconds after another one at the same place is meant for the same element.
//    If something else lies there by now, the press is ignored. An ignored press does not prolong this time. After a
//    press of a cross, a pause of a third of a second ends it: the player knows what lies below. Another cross there
//    still waits for the whole time.
//    Example: three quick taps on a window's cross close the window. None of them reaches what lay behind it.
// 2. Reading. An element with a weight ignores a press that began before the element had been in sight, at its place,
//    for ReadingSeconds. Each ignored press restarts this time.
//    Example: an invitation opens while the player taps a monster. It stays unanswered until he pauses.
// 3. Reaction. After an element with a weight has gone without a press, a press at its place is ignored for
//    ReactionSeconds: it was meant for the element.
//    Example: an invitation lapses while the finger is on its way to a button. The character does not walk to what lay
//    behind it.
//
// An ignored press sets no focus and presses no button, but can still scroll a list. Keys always count. Two elements
// are the same if their names and subjects are (engine/ui/subject.h), so both rules also work while a window is
// rebuilt.
constexpr double RepeatSeconds = 0.7, ReadingSeconds = 0.4, ReactionSeconds = 0.25;

// What a press of an element can cause.
enum class Weight {
  None,     // nothing that matters
  Checked,  // the element receives all presses, and must check PressIsIgnored itself: a map can always be moved
  Weighty,  // spends, decides or destroys something
  Final,    // cannot be undone; must never appear where another button was pressed (tests/app/scenes/README.md)
};

void GuardPresses(const Ref<Panel>& panel);
// Weight::None has no effect. An element keeps the first other weight that it was given.
void SetWeight(const Ref<Element>& element, Weight weight);
Weight WeightOf(const Element& element);
// Call when an element has changed what it shows. Its time for reading starts again, and a quick repetition of the last
// press is ignored by rule 1 as if another element lay there.
void RestartReading(const Ref<Element>& element);
// Ignores the second half of a double tap on an element whose second tap would undo the first, or take the next thing.
// Does not apply to `other`, a part of the element with its own action.
void IgnoreDoubleTaps(const Ref<Element>& element, const Ref<Element>& other = {});
// Call when the server's answer to a press appears. For the next ReadingSeconds, a press at the place of the last one
// counts as its repetition: whoever waits for a slow server may press again.
void ExpectRepetition();

// These refer to the newest press.
bool PressIsIgnored();
// Returns how many seconds ago the press that causes the current click may have begun. At a low frame rate, this is
// more than the time since it was reported.
double GreatestPressAge();
// Returns for how long no finger had been at the place of the press that causes the current click.
double PauseBeforePress();

// Returns whether the element and everything around it has been in sight long enough for a press that begins now.
bool CountsPresses(const Ref<Element>& element);
// Returns whether a press that begins now at this place of the panel would be ignored by rule 1 or 3.
bool IsStalePress(const Ref<Panel>& panel, Vec2 place);

}  // namespace orvessa
