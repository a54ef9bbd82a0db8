#pragma once

#include <string_view>

#include "engine/ui/panel.h"
#include "support/engine/pictures.h"

namespace engine::ui {

// Runs a frame in which no time passes, and returns a picture of this panel alone, on black. The picture is also saved
// under `name`, which says what it shows.
Bitmap PictureOf(const Ref<Panel>& panel, std::string_view name);

}  // namespace engine::ui
