#pragma once

#include <string_view>
#include <vector>

#include "state/world/private_store_message.h"
#include "state/world/status_update_packet.h"
#include "state/world/weather.h"
#include "state/world/world_entity.h"
#include "state/world/world_lifecycle.h"

// Packets about events of actors and around them.
namespace orvessa::packets {

Bytes StatusUpdate(std::int32_t id, const std::vector<StatusEntry>& entries);
Bytes Die(const DeathOptions& death);
Bytes Revive(std::int32_t id);
Bytes DeleteObject(std::int32_t id);
// With a source the item is dropped in view of the player; without one it already lies there.
Bytes ItemOnGround(const GroundItem& item);
Bytes PickUp(std::int32_t pickerId, std::int32_t itemObjectId, WorldPosition position);

Bytes SocialAction(std::int32_t id, std::int32_t action);
Bytes MoveType(std::int32_t id, bool running);
Bytes WaitType(std::int32_t id, std::int32_t posture, WorldPosition position);
Bytes ChairSit(std::int32_t id, std::int32_t chairId);
Bytes Title(std::int32_t id, std::string_view title);
// Sends relation, reputation, PvP flag and whether the actor can be attacked.
Bytes Relation(const WorldEntity& actor);
// A `templateId` of 0 dismounts.
Bytes Ride(std::int32_t id, std::int32_t mountType, std::int32_t templateId, WorldPosition position);
Bytes Dice(std::int32_t id, std::int32_t itemId, std::int32_t number, WorldPosition position);
Bytes Cubics(std::int32_t id, const IdList& cubics, std::int32_t agathionId);
Bytes InventoryWeight(std::int32_t id, std::int32_t load, std::int32_t maximum);
Bytes StoreSign(const PrivateStoreMessage& sign);

Bytes CompassZone(std::int32_t code);
Bytes Weather(const WeatherTimeline& timeline);

}  // namespace orvessa::packets
