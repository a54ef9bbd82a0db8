#pragma once

#include "modelling/shape.h"
#include "sample_game/items.h"

namespace modelling {

/// The things that have no model in the world, or none that would tell in a cell, turned as their icons show them:
/// towards -z. Empty for a form that has no carving here.
Shape CarveItem(const orvessa::sample::ItemLook& look);

}  // namespace modelling
