#pragma once

#include "sandbox/inventory/bag.h"

// What all who trade have in common. They refuse with a message, which ends the client's wait for a deal: a mere
// rejection could be about anything.
namespace orvessa::sandbox {

constexpr int BagPlaces = 120, WarehousePlaces = 100;

// What he could part with.
std::vector<InventoryItem> LooseThings(const Actor& player);

}  // namespace orvessa::sandbox
