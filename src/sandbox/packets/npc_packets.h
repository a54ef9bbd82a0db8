#pragma once

#include "state/world/world_entity.h"

// The packets that describe all actors that are no players. A WorldEntity is their record.
namespace orvessa::packets {

// An empty name or title is left out.
Bytes NpcInfo(const WorldEntity& npc);
// Somebody's summon, or pet when the record's summonType says so.
Bytes SummonInfo(const WorldEntity& summon);
Bytes ServerObjectInfo(const WorldEntity& object);

// All of a door or static object, only its state, and only its permanent id.
Bytes StaticObject(const MainDoorPacket& door);
Bytes DoorStatus(const MainDoorPacket& door);
Bytes DoorBinding(std::int32_t objectId, std::int32_t permanentId);

}  // namespace orvessa::packets
