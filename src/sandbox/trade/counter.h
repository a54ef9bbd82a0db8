#pragma once

#include "sandbox/inventory/bag.h"

// Shared by all features that trade. They refuse a deal with one of the server's messages, because only that ends the
// client's wait: a plain rejection may concern any other action.
namespace orvessa::sandbox {

constexpr int BagPlaces = 120, WarehousePlaces = 100;

// Returns the player's items that can be sold, stored or given away.
std::vector<InventoryItem> LooseThings(const Actor& player);

}  // namespace orvessa::sandbox
