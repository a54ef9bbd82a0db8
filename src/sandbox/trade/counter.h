#pragma once

#include "sandbox/inventory/bag.h"

// What all who trade have in common.
namespace orvessa::sandbox {

constexpr int BagPlaces = 120, WarehousePlaces = 100;

// What ends a client's wait for a deal. A mere refusal could be about anything.
namespace refusal {
constexpr int NoRoom = 129, NotEnoughMoney = 279, NotAllowed = 794;
}

// What he could part with.
std::vector<InventoryItem> LooseThings(const Actor& player);

}  // namespace orvessa::sandbox
