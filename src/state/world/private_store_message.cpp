/*
 * Takes the text of a store sign from any of four packets and puts it in the matching title of the
 * owner's entity. A package sign sets neither flag, so it shares the sell title.
 */
#include "state/world/private_store_message.h"

#include "state/packet_checks.h"
#include "state/world/world_entity.h"
#include "state/world/world_opcodes.h"

namespace orvessa {

std::optional<PrivateStoreMessage> PrivateStoreMessage::TryRead(ByteSpan packet) {
  const int key = PacketKey(packet);
  const bool buy = key == WorldOpcode::BuySign, manufacture = key == WorldOpcode::ManufactureSign;
  if (!buy && !manufacture && key != WorldOpcode::SellSign && key != WorldOpcode::PackageSign) return std::nullopt;
  WireReader reader = BodyOf(packet);
  // Braces evaluate from left to right, so the owner is read before the title, as the packet has
  // them.
  PrivateStoreMessage message{reader.D(), buy, manufacture, reader.S(1024)};
  reader.End();
  Demand(message.ownerId >= 1, "Invalid private store owner");
  return message;
}

void PrivateStoreMessage::Apply(WorldEntity& actor) const {
  actor.RequireIdentity(ownerId, "Private store actor identity");
  (manufacture ? actor.privateStoreManufactureTitle
   : buy       ? actor.privateStoreBuyTitle
               : actor.privateStoreSellTitle) = title;
}

}  // namespace orvessa
