#pragma once

#include "engine/ui/events.h"

namespace engine::ui {

// Sent for Escape, which is also the Back button of a phone, wherever the focus is. It follows a KeyDown that no
// handler stopped. The elements that handle Back get it one after the other, from the topmost displayed one down, until
// one stops it.
struct Back : ElementEvent {};

}  // namespace engine::ui
