#pragma once

#include <functional>

#include "engine/ui/element.h"
#include "ui/base.h"

namespace orvessa {

// For a press that rests on the element so long. A finger that moves only scrolls.
void ListenForHold(const Ref<Element>& element, double seconds, std::function<void()> held);

}  // namespace orvessa
