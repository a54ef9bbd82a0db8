#pragma once

#include "sandbox/world/world.h"

// What private stores and workshops have in common: somebody sits there under a sign.
namespace orvessa::sandbox {

constexpr double TradeReach = 250, CustomerSeconds = 8;

// A player of the sandbox's own in the row on the quay, or in one where somebody stands.
Actor Keeper(int number, std::string_view name, std::int32_t operation, const Actor* near = nullptr);
// Everybody reads the sign that his body has.
Bytes SignOf(const Actor& keeper);
void OpenStall(World& world, Actor& keeper, std::int32_t operation, std::string sign);
// He gets up a moment later, unless he does so himself.
void CloseStall(World& world, Actor& keeper);
// What stands in an open private store, and its price for one piece.
struct StallWare {
  const Actor* keeper;
  InventoryItem item;
  std::int64_t price;
};
std::vector<StallWare> StallWares(World& world);
// Somebody who might buy. Null when nobody is here.
const Actor* Customer(World& world, const Actor& keeper);

}  // namespace orvessa::sandbox
