#pragma once

#include "state/fishing/fishing_store.h"
#include "state/world/primitive_shape.h"

// Zones and fishing.
namespace orvessa::packets {

Bytes Primitive(const PrimitiveShape& shape);

Bytes FishingWater(bool eligible);
Bytes LineCast(std::int32_t id, WorldPosition bait);
Bytes FishBites(std::int32_t id, std::int32_t seconds, std::int32_t fishHp);
// `motion` is Wait, Pump or Reel.
Bytes FishFight(std::int32_t id, std::int32_t seconds, std::int32_t fishHp, FishingMotion motion);
Bytes FishingEnd(std::int32_t id, FishingOutcome outcome);

}  // namespace orvessa::packets
