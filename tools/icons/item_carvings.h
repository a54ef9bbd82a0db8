#pragma once

#include "modelling/shape.h"
#include "sample_game/items.h"

namespace modelling {

/// Models for icons of items that have no model in the world, or none that is recognisable in a cell, turned as their
/// icons show them: towards -z. Empty for a form without such a model.
Shape CarveItem(const orvessa::sample::ItemLook& look);

}  // namespace modelling
