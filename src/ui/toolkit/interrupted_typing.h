#pragma once

#include "ui/base.h"

namespace orvessa {

// Call once, before the first text field has the focus.
void WatchTyping();
// Call for the window of a question that opens by itself. What the player types meanwhile appears afterwards in the
// text field where he was, and he goes on typing there, if that field is in sight. A soft keyboard closes for the
// question, and opens again only if the player has answered.
void InterruptTyping(const Ref<Element>& question);
// Call for an answer after which the player needs the keys for something else.
void StopTyping();
// Call for a control beside a text field. The caret stays in the field when the control is pressed, unless a soft
// keyboard is put away.
void TypeOnAfterPress(const Ref<Element>& control);
// Whether the player types, or will go on typing after a question.
bool IsTyping();

}  // namespace orvessa
