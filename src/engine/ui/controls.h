#pragma once

// Every control, for those who build whole windows.
#include "engine/ui/controls/button.h"
#include "engine/ui/controls/drop_down.h"
#include "engine/ui/controls/image.h"
#include "engine/ui/controls/label.h"
#include "engine/ui/controls/list_view.h"
#include "engine/ui/controls/scroll_view.h"
#include "engine/ui/controls/shade.h"
#include "engine/ui/controls/slider.h"
#include "engine/ui/controls/tab_bar.h"
#include "engine/ui/controls/text_field.h"
#include "engine/ui/controls/toggle.h"
