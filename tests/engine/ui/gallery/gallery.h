#pragma once

#include "engine/ui/controls.h"

namespace engine::ui {

// Builds a page with every control in its states, text in all its forms, vector drawing, a long list and a form, on the
// base sheet. The page scrolls, and wraps on narrow screens.
Ref<ScrollView> BuildGallery(Element& root);

}  // namespace engine::ui
