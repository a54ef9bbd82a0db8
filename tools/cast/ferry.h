// The ferry, in the game's own metres, with the deck at 0 and the bow towards -z.
#pragma once

#include "modelling/shape.h"

namespace modelling::cast {

Shape FerryHull();
Shape FerryMast();

}  // namespace modelling::cast
