/*
 * Builds the bytes of packets about actors, items on the ground, signs and weather. Each function
 * starts a packet with its opcode, appends the fields in a fixed order and returns the result,
 * keeping no state and sending nothing itself. Callers hand the bytes to one player or to all. The
 * order and width of the fields are the contract with the client, so the constant zeros have to
 * stay in place too.
 */
#include "sandbox/packets/actor_packets.h"

#include "sandbox/packets/packet_fields.h"
#include "state/inventory/inventory_opcodes.h"
#include "state/world/world_opcodes.h"

namespace orvessa::packets {

Bytes StatusUpdate(std::int32_t id, const std::vector<StatusEntry>& entries) {
  WireWriter w = Begin(WorldOpcode::StatusUpdate);
  w.D(id).D(0).C(0).C(entries.size());
  // The count written above must match these entries. Each value is written wide or narrow as its
  // entry says, and the packet has no separate field for the width.
  for (const StatusEntry& entry : entries) {
    w.C(static_cast<int>(entry.type));
    entry.IsWide() ? w.Q(entry.value) : w.D(entry.value);
  }
  return w.Bytes();
}

Bytes Die(const DeathOptions& death) {
  WireWriter w = Begin(WorldOpcode::Die);
  return w.D(death.objectId).Q(death.flags).D(death.sweepable).D(0).C(death.hideAnimation).Zeros(7 * 4).Bytes();
}

Bytes Revive(std::int32_t id) { return Words(WorldOpcode::Revive, {id}); }

Bytes DeleteObject(std::int32_t id) { return Begin(WorldOpcode::DeleteObject).D(id).C(0).Bytes(); }

Bytes ItemOnGround(const GroundItem& item) {
  // A source id of 0 means that nobody dropped the item, which selects the other opcode and leaves
  // the source out.
  const bool dropped = item.sourceId != 0;
  WireWriter w = dropped ? Begin(WorldOpcode::DropItem).D(item.sourceId) : Begin(WorldOpcode::GroundItem);
  w.D(item.objectId).D(item.itemId).B(At(item.position));
  // The two layouts differ here: a drop writes `stackable` with C and not D, and has two more zero
  // fields after the count. The fields before and after this line are the same in both.
  dropped ? w.C(item.stackable).Q(item.count).D(0).C(0).D(0) : w.D(item.stackable).Q(item.count).D(0);
  return w.C(item.enchant).C(item.augmented).C(0).C(0).Bytes();
}

Bytes PickUp(std::int32_t pickerId, std::int32_t itemObjectId, WorldPosition position) {
  return Begin(WorldOpcode::PickUp).D(pickerId).D(itemObjectId).B(At(position)).Bytes();
}

Bytes SocialAction(std::int32_t id, std::int32_t action) { return Words(WorldOpcode::SocialAction, {id, action, 0}); }

Bytes MoveType(std::int32_t id, bool running) { return Words(WorldOpcode::MoveType, {id, running, 0}); }

Bytes WaitType(std::int32_t id, std::int32_t posture, WorldPosition position) {
  return Begin(WorldOpcode::WaitType).D(id).D(posture).B(At(position)).Bytes();
}

Bytes ChairSit(std::int32_t id, std::int32_t chairId) { return Words(WorldOpcode::ChairSit, {id, chairId}); }

Bytes Title(std::int32_t id, std::string_view title) { return Begin(WorldOpcode::Title).D(id).S(title).Bytes(); }

// Copies the values as they are now, so a later change of the actor needs a new packet.
Bytes Relation(const WorldEntity& a) {
  return Begin(WorldOpcode::Relation)
      .C(2)
      .D(a.objectId)
      .Q(a.relation)
      .C(a.attackable)
      .D(a.reputation)
      .C(a.pvpFlag)
      .Bytes();
}

// When dismounting, the second field is 0, but the mount type and the bare NpcIdOffset are still
// written.
Bytes Ride(std::int32_t id, std::int32_t mountType, std::int32_t templateId, WorldPosition position) {
  return Begin(WorldOpcode::Ride)
      .D(id)
      .D(templateId != 0)
      .D(mountType)
      .D(NpcIdOffset + templateId)
      .B(At(position))
      .Bytes();
}

Bytes Dice(std::int32_t id, std::int32_t itemId, std::int32_t number, WorldPosition position) {
  return Begin(WorldOpcode::Dice).D(id).D(itemId).D(number).B(At(position)).Bytes();
}

Bytes Cubics(std::int32_t id, const IdList& cubics, std::int32_t agathionId) {
  // The number of ids comes before the ids, and the agathion follows even when the list is empty.
  return Begin(WorldOpcode::Cubics).D(id).H(cubics.size()).B(Ids(cubics)).D(agathionId).Bytes();
}

Bytes InventoryWeight(std::int32_t id, std::int32_t load, std::int32_t maximum) {
  return Words(InventoryOpcode::InventoryWeight, {id, load, maximum});
}

Bytes StoreSign(const PrivateStoreMessage& sign) {
  // The opcode alone tells the kind of store. `manufacture` wins if `buy` is set too, and with
  // neither it is a shop that sells.
  const int opcode = sign.manufacture ? WorldOpcode::ManufactureSign
                     : sign.buy       ? WorldOpcode::BuySign
                                      : WorldOpcode::SellSign;
  return Begin(opcode).D(sign.ownerId).S(sign.title).Bytes();
}

Bytes CompassZone(std::int32_t code) { return Words(WorldOpcode::CompassZone, {code}); }

Bytes Weather(const WeatherTimeline& t) {
  WireWriter w = Begin(WorldOpcode::WeatherTimeline);
  w.C(WeatherProtocol::Version).D(t.areaId).D(t.revision).Q(t.serverUtcMillis);
  w.F32(t.winter).F32(t.snowCover).F32(t.snowfall).C(t.count);
  // Only the first `count` segments are in use, and the same number was written above. It must not
  // exceed the size of `segments`, or the span would reach past the end.
  for (const WeatherSegment& s : std::span(t.segments).first(t.count)) {
    w.D(s.startMinute).H(s.minutes).C(int(s.kind)).C(s.flags).F32(s.intensity).H(s.phase).H(s.transitionSeconds);
  }
  return w.Bytes();
}

}  // namespace orvessa::packets
