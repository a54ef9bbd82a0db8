#pragma once

#include "engine/ui/controls/image.h"
#include "ui/base.h"

namespace orvessa {

// The grey icon of an item, for a supply slot that is empty. It waits until `source` shows the icon in colour.
// Each item has one grey picture, which lives as long as the engine.
class ToolkitSupplyPlaceholder : public ui::Image {
 public:
  ToolkitSupplyPlaceholder(Ref<ui::Image> source, int itemId);

  // So that the driver is ready when the first one is made.
  static void Preload();
  // A small grey copy. Needs graphics.
  static Owned<Texture> Monochrome(const Sprite& sprite);

 private:
  Timer refresh;
};

}  // namespace orvessa
