#pragma once

#include <functional>

#include "engine/ui/element.h"
#include "ui/base.h"

namespace orvessa {

// Calls `held` when a press has rested on the element for `seconds`. A finger that moves only scrolls.
void ListenForHold(const Ref<Element>& element, double seconds, std::function<void()> held);
// Call after a hold has taken effect: the release then clicks neither the element nor what is rebuilt in its place.
void EndPresses(const Ref<Element>& element);

}  // namespace orvessa
