#pragma once

#include "ui/base.h"

namespace orvessa {

// Call once, before the first text field has the focus.
void WatchTyping();
// Call for the window of a question that opens by itself and so takes the focus. After the player has answered, he goes
// on typing where he was, if that text field is in sight. After a question that has lapsed he does not: he may be using
// the keys to walk.
void InterruptTyping(const Ref<Element>& question);
// Call for an answer after which the player needs the keys for something else.
void StopTyping();
// Whether the player types, or will go on typing after a question.
bool IsTyping();

}  // namespace orvessa
