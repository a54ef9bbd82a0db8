#pragma once

#include <string_view>

#include "engine/render/draw_list.h"
#include "settings/base.h"
#include "ui/icons/icon_key.h"

// The pictures that come with the program. What is missing gives an empty sprite. Main thread.
namespace orvessa {

// Single pictures that stand in for delivered icons of the same reference.
struct BundledItemIcons {
  static Sprite Find(std::string_view reference);
};

// The icons of items and skills while no catalog is bound.
struct BuiltInIcons {
  // Its number in "Mobile/Icons/index"; -1 for none.
  static int Resolve(const IconKey& key);
  static Sprite Find(const IconKey& key);
};

// Of a built-in picture that must have this size. `pixels` counts from its top left corner.
Sprite SpriteOfResource(std::string_view path, int width, int height, const Rect& pixels);

}  // namespace orvessa
