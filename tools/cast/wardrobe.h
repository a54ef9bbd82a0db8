// Assigns models to the items of the sample game.
#pragma once

#include <string>
#include <vector>

#include "modelling/shape.h"

namespace modelling::cast {

/// One model of a piece of armor, on the plain figure.
struct Garment {
  std::string letter;  // letter of the body part that it covers
  std::string mesh;    // a name that ends in _m001 hides the hair that a hood covers
  Shape shape;
};

/// The models of an item. Item 0 means the trousers of a body without any. Empty for items that are not visible on a
/// body.
std::vector<Garment> ArmorOf(int itemId);
/// The model of a weapon, for one hand; empty for items that are not held.
Shape WeaponOf(int itemId);
/// The whole model of an armor piece or a weapon.
Shape WornShape(int itemId);

}  // namespace modelling::cast
