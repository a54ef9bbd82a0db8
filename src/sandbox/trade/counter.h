#pragma once

#include "sandbox/inventory/bag.h"

// Shared by all features that trade.
namespace orvessa::sandbox {

constexpr int BagPlaces = 120, WarehousePlaces = 100;

// Returns the player's items that can be sold, stored or given away.
std::vector<InventoryItem> LooseThings(const Actor& player);

}  // namespace orvessa::sandbox
