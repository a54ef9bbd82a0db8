// Which carving shows which item of the sample game.
#pragma once

#include <string>
#include <vector>

#include "modelling/shape.h"

namespace modelling::cast {

/// One model of a piece of armor, on the plain figure.
struct Garment {
  std::string letter;  // the part of the body that it takes
  std::string mesh;    // a name that ends in _m001 hides the hair that a hood covers
  Shape shape;
};

/// Item 0 stands for the trousers of somebody who wears none. Empty for what is not seen on a body.
std::vector<Garment> ArmorOf(int itemId);
/// For one hand; empty for what is not held.
Shape WeaponOf(int itemId);
/// Either of them, whole.
Shape WornShape(int itemId);

}  // namespace modelling::cast
