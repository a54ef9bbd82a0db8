#pragma once

#include "engine/ui/controls/image.h"
#include "ui/base.h"

namespace orvessa {

// Pictures of the basic actions of MobileActionCatalog. They are part of the program, so they are always available.
struct ActionIcons {
  // Loads the pages in advance, so that the first use does not wait for them.
  static void Preload();
  // Returns an empty sprite for an action without a picture.
  static Sprite Find(int actionId);
  // Both return whether the action has a picture. Draw is for the immediate-mode pass.
  static bool Configure(const Ref<ui::Image>& image, int actionId);
  static bool Draw(const Rect& rect, int actionId);
};

}  // namespace orvessa
