#pragma once

#include "engine/ui/controls/image.h"
#include "ui/base.h"

namespace orvessa {

// The pictures of the basic actions of MobileActionCatalog. They come with the program, so nothing waits.
struct ActionIcons {
  // So that the first look at them does not wait for their pages.
  static void Preload();
  // Empty for an action without one.
  static Sprite Find(int actionId);
  // Both say whether there is one. Draw is for the immediate-mode pass.
  static bool Configure(const Ref<ui::Image>& image, int actionId);
  static bool Draw(const Rect& rect, int actionId);
};

}  // namespace orvessa
