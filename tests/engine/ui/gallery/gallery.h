#pragma once

#include "engine/ui/controls.h"

namespace engine::ui {

// Every control in its states, text in all its forms, vector drawing, a long list and a form, on the base sheet.
// It is one page that scrolls, and wraps on narrow screens.
Ref<ScrollView> BuildGallery(Element& root);

}  // namespace engine::ui
