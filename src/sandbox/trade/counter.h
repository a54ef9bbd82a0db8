#pragma once

#include "sandbox/inventory/bag.h"

// What all who trade have in common.
namespace orvessa::sandbox {

constexpr int BagPlaces = 120, WarehousePlaces = 100;

namespace refusal {
constexpr int BagFull = 129, NotEnoughMoney = 279;
}

// What he could part with.
std::vector<InventoryItem> LooseThings(const Actor& player);

}  // namespace orvessa::sandbox
