/*
 * Splits the item table into five lists by kind of goods, and names colours in the 0xRRGGBB form
 * that ItemLook takes.
 */
#pragma once

#include "sample_game/items.h"

// The lists of items that Items() joins.
namespace orvessa::sample {

namespace tint {
inline constexpr std::uint32_t Gold = 0xe6b455, Steel = 0xc5cfd6, Wood = 0xa06c40, Leather = 0x5b4030, Paper = 0xecdfc0,
                               Glass = 0xa9c2c6, Clay = 0xb9835a;
}

// An id must occur only once over all five lists, because FindItem() returns a single row for it.
std::span<const Item> SupplyList();
std::span<const Item> GoodsList();
std::span<const Item> WeaponList();
std::span<const Item> ClothesList();
std::span<const Item> JewelleryList();

}  // namespace orvessa::sample
