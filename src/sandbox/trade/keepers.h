#pragma once

#include "sandbox/world/world.h"

// Functions shared by private stores and workshops, whose keepers sit under a sign.
namespace orvessa::sandbox {

constexpr double TradeReach = 250, CustomerSeconds = 8;

// Creates one of the sandbox's own keepers, in the row on the quay or in one near an actor.
Actor Keeper(int number, std::string_view name, std::int32_t operation, const Actor* near = nullptr);
// Returns the packet with the keeper's sign, whose text is in his body.
Bytes SignOf(const Actor& keeper);
// False for a player who is dead, fights, rides or swims, or has a store already. Tells the living why.
bool MaySetUpStall(const Actor& player);
void OpenStall(World& world, Actor& keeper, std::int32_t operation, std::string sign);
// Closes the store. The keeper gets up a moment later, unless he has done so himself.
void CloseStall(World& world, Actor& keeper);
// An item in an open private store, and its price for one piece.
struct StallWare {
  const Actor* keeper;
  InventoryItem item;
  std::int64_t price;
};
std::vector<StallWare> StallWares(World& world);
// Returns an actor who might buy, or null when there is none.
const Actor* Customer(World& world, const Actor& keeper);

}  // namespace orvessa::sandbox
