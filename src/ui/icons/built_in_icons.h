#pragma once

#include <string_view>

#include "engine/render/draw_list.h"
#include "settings/base.h"
#include "ui/icons/icon_key.h"

// Pictures that are part of the program. A missing one results in an empty sprite. Main thread.
namespace orvessa {

// Single pictures that replace delivered icons of the same reference.
struct BundledItemIcons {
  static Sprite Find(std::string_view reference);
};

// The icons of items and skills while no catalog is bound.
struct BuiltInIcons {
  // Returns the number of the icon in "Mobile/Icons/index"; -1 if there is none.
  static int Resolve(const IconKey& key);
  static Sprite Find(const IconKey& key);
};

// Returns a part of a built-in picture, which must have this size. `pixels` counts from its top left corner.
Sprite SpriteOfResource(std::string_view path, int width, int height, const Rect& pixels);

}  // namespace orvessa
