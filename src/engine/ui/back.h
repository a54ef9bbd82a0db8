#pragma once

#include "engine/ui/events.h"

namespace engine::ui {

// Escape, which is also a phone's Back, wherever the focus is. It follows a KeyDown that nobody stopped, and goes to
// one element after the other, from the topmost that is displayed down, until one stops it.
struct Back : ElementEvent {};

}  // namespace engine::ui
