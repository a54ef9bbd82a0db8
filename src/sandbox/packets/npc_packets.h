#pragma once

#include "state/world/world_entity.h"

// The packets that describe all actors other than players. They are built from a WorldEntity.
namespace orvessa::packets {

// An empty name or title is left out.
Bytes NpcInfo(const WorldEntity& npc);
// The summon of a player or, if the record's summonType says so, his pet.
Bytes SummonInfo(const WorldEntity& summon);
Bytes ServerObjectInfo(const WorldEntity& object);

// A door or static object: everything, only its state, and only its permanent id.
Bytes StaticObject(const DoorPacket& door);
Bytes DoorStatus(const DoorPacket& door);
Bytes DoorBinding(std::int32_t objectId, std::int32_t permanentId);

}  // namespace orvessa::packets
