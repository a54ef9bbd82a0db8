#pragma once

#include "engine/ui/element.h"
#include "ui/base.h"

namespace orvessa {

// As long as it takes to read what a button does.
constexpr double ReadingSeconds = 0.4;
// For so long a press at the same place may repeat the last one.
constexpr double RepeatSeconds = 0.8;

// The button ignores a press that began before it could be read: a finger that was on its way to what stood there
// before it came or moved there, and the second half of a double tap on what lay above. It does not look pressed then.
// Each that it ignores begins the wait anew, so a series of taps has to end first. One that is built anew, with the
// same name and subject, has been in sight as long as the one before. A key counts at once: it presses what has the
// focus.
void MakeWeighty(const Ref<Element>& button);
// The same for what reads its presses itself: it asks for each whether it may take it. Called again, it has to be read
// anew.
void WatchPresses(const Ref<Element>& element);
bool TakesPress(const Ref<Element>& element);
// For what puts a thing in and takes it out again, or makes room for the next thing: the second half of a double tap
// does nothing. `other` lies in it and does something else.
void IgnoreDoubleTaps(const Ref<Element>& button, const Ref<Element>& other = {});
// A press that repeats the last one at once, at the same place, is still meant for what was pressed there. Where
// something else lies there by now, it reaches nothing, neither that nor the world behind it; a list can still be
// dragged. Whoever goes on for longer than that means it, but for weighty buttons.
void IgnoreStalePresses(const Ref<Panel>& panel);
// Whether one that begins now, at this place of the panel, is such a press.
bool IsStalePress(const Ref<Panel>& panel, Vec2 place);
// False for what may ignore a press which begins now, as a weighty button does, and for what lies in it.
bool CountsPresses(const Ref<Element>& element);

}  // namespace orvessa
