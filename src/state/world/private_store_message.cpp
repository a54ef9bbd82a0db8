#include "state/world/private_store_message.h"

#include "state/opcodes.h"
#include "state/packet_checks.h"
#include "state/world/world_entity.h"

namespace orvessa {

std::optional<MainPrivateStoreMessage> MainPrivateStoreMessage::TryRead(ByteSpan packet) {
  const int key = PacketKey(packet);
  const bool buy = key == ServerOpcode::BuySign, manufacture = key == ServerOpcode::ManufactureSign;
  if (!buy && !manufacture && key != ServerOpcode::SellSign && key != ServerOpcode::PackageSign) return std::nullopt;
  WireReader reader = BodyOf(packet);
  MainPrivateStoreMessage message{reader.D(), buy, manufacture, reader.S(1024)};
  reader.End();
  Require(message.ownerId >= 1, "Invalid private store owner");
  return message;
}

void MainPrivateStoreMessage::Apply(WorldEntity& actor) const {
  actor.RequireIdentity(ownerId, "Private store actor identity");
  (manufacture ? actor.privateStoreManufactureTitle
   : buy       ? actor.privateStoreBuyTitle
               : actor.privateStoreSellTitle) = title;
}

}  // namespace orvessa
