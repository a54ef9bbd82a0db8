#pragma once

#include "runtime/event.h"
#include "ui/base.h"

namespace orvessa {

// Raised when a control is pressed. Whoever owns the sounds of the interface listens.
inline Event<>& ClickSound() {
  static auto& event = *new Event<>;
  return event;
}

}  // namespace orvessa
