#pragma once

#include <span>
#include <vector>

#include "state/lobby/character_slot.h"
#include "state/world/own_character_packets.h"

// The packets that describe players. They are built from a WorldEntity; an unknown stat is sent as 0.
namespace orvessa::packets {

Bytes CharacterList(std::span<const CharacterSlot> slots, int maximumSlots = 7, bool creationLocked = false);
Bytes CharacterSelected(const WorldEntity& player, std::int32_t gameMinute);

// The own character: everything, or only these UserInfoPacket::Component values.
Bytes UserInfo(const WorldEntity& player);
Bytes UserInfo(const WorldEntity& player, std::vector<int> components);

// Another player.
Bytes CharInfo(const WorldEntity& player);

}  // namespace orvessa::packets
