#pragma once

#include <functional>

#include "engine/ui/element.h"
#include "ui/base.h"

namespace orvessa {

// For a press that rests on the element so long. A finger that moves only scrolls.
void ListenForHold(const Ref<Element>& element, double seconds, std::function<void()> held);
// For a press that has done its work by being held: its release clicks neither the element nor what is rebuilt there.
void EndPresses(const Ref<Element>& element);

}  // namespace orvessa
