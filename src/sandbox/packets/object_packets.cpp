/*
 * Builds the packets for line drawings and for the stages of fishing: the water check, the cast,
 * the bite, the fight and its end.
 */
#include "sandbox/packets/object_packets.h"

#include "sandbox/packets/packet_fields.h"
#include "state/world/world_opcodes.h"

namespace orvessa::packets {

Bytes Primitive(const PrimitiveShape& shape) {
  constexpr int LineType = 2;
  WireWriter w = Begin(WorldOpcode::Primitive);
  w.S(shape.name).Zeros(5 * 4).D(int(shape.lines.size()));
  // Each record holds both ends of its line; a shape without lines ends with the count of 0.
  for (const PrimitiveShape::Line& line : shape.lines) w.C(LineType).S("").Zeros(4 * 4).B(At(line.from)).B(At(line.to));
  return w.Bytes();
}

Bytes FishingWater(bool eligible) { return Begin(FishingOpcode::WaterCheck).C(eligible).Bytes(); }

Bytes LineCast(std::int32_t id, WorldPosition bait) {
  return Begin(FishingOpcode::LineCast).D(id).C(0).B(At(bait)).C(0).Bytes();
}

Bytes FishBites(std::int32_t id, std::int32_t seconds, std::int32_t fishHp) {
  return Begin(FishingOpcode::FightBegins).D(id).D(seconds).D(fishHp).Zeros(3).Bytes();
}

Bytes FishFight(std::int32_t id, std::int32_t seconds, std::int32_t fishHp, FishingMotion motion) {
  // Any motion other than Pump or Reel, such as Wait, is sent as 0.
  const int action = motion == FishingMotion::Pump ? 1 : motion == FishingMotion::Reel ? 2 : 0;
  return Begin(FishingOpcode::FightUpdate).D(id).D(seconds).D(fishHp).Zeros(2).C(action).D(0).C(0).Bytes();
}

Bytes FishingEnd(std::int32_t id, FishingOutcome outcome) {
  // The result is sent as its distance from Lost: Lost itself gives 0, the value one above it 1.
  return Begin(FishingOpcode::Ended).D(id).C(int(outcome) - int(FishingOutcome::Lost)).Bytes();
}

}  // namespace orvessa::packets
