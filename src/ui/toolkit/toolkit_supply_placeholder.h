#pragma once

#include "engine/ui/controls/image.h"
#include "ui/base.h"

namespace orvessa {

// The grey icon of an item, for a supply slot that is empty. It waits until `source` shows the icon in colour.
// Each item has one grey picture, which lives as long as the engine.
class ToolkitSupplyPlaceholder : public ui::Image {
 public:
  ToolkitSupplyPlaceholder(Ref<ui::Image> source, int itemId);

  // Prepares the driver, so that the first placeholder does not have to wait for it.
  static void Preload();
  // Returns a small grey copy. Needs graphics.
  static Owned<Texture> Monochrome(const Sprite& sprite);

 private:
  Timer refresh;
};

}  // namespace orvessa
