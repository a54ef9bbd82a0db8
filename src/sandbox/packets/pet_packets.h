/*
 * Declares the builders for packets about a pet's state, items and time.
 */
#pragma once

#include "sandbox/packets/inventory_packets.h"
#include "state/pets/pet_info.h"

// Packets about the player's own pet or servitor.
namespace orvessa::packets {

// The parameter type is qualified because this function hides the struct of the same name.
Bytes PetInfo(const orvessa::PetInfo& pet);
Bytes PetStatus(const orvessa::PetInfo& pet);
Bytes PetShow(const orvessa::PetInfo& pet);
Bytes PetRemoved(const orvessa::PetInfo& pet);
Bytes PetItemList(const std::vector<InventoryItem>& items);
Bytes PetInventoryUpdate(const std::vector<ChangedItem>& changes);
Bytes SummonTime(std::int32_t maximum, std::int32_t remaining);

}  // namespace orvessa::packets
