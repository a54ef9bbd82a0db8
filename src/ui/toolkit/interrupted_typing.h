#pragma once

#include "ui/base.h"

namespace orvessa {

// Call once, before the first text field has the focus.
void WatchTyping();
// Call for the window of a question that opens by itself and so takes the focus. After the question has closed, the
// player goes on typing where he was, if that text field is in sight.
void InterruptTyping(const Ref<Element>& question);
// Whether the player types, or will go on typing after a question.
bool IsTyping();

}  // namespace orvessa
