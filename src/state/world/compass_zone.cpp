/*
 * Keeps the zone code from the compass packet and raises the revision only when the code changes;
 * a body of another length changes nothing but still counts as handled.
 */
#include "state/world/compass_zone.h"

#include "state/packet_checks.h"
#include "state/world/world_opcodes.h"

namespace orvessa {

bool CompassZoneStore::Apply(ByteSpan packet) {
  if (PacketKey(packet) != WorldOpcode::CompassZone) return false;
  WireReader reader = BodyOf(packet);
  if (reader.Remaining() == sizeof code) Set(reader.D());
  return true;
}

void CompassZoneStore::Set(std::int32_t value) {
  if (value == code) return;
  code = value;
  ++revision;
}

}  // namespace orvessa
