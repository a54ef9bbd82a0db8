/*
 * Decodes the packets about deaths, ground items, teleports and server questions into one store.
 * Apply picks a handler by opcode; the handler reads and checks the whole packet before it changes
 * a map or field, and the store's revision rises only once the handler has returned. Each handler
 * except Ask also records its subject in lastObjectId, which the caller reads right after Apply to
 * update the actor concerned.
 */
#include "state/world/world_lifecycle.h"

#include <array>

#include "state/packet_checks.h"
#include "state/world/world_opcodes.h"

namespace orvessa {

namespace {

std::int32_t Id(WireReader& reader) { return ReadId(reader, "Invalid world object"); }
bool Flag(WireReader& reader) { return CheckedFlag(reader.C(), "Invalid world flag"); }

// Reads an item on the ground. There are two variants: an item that lies there, and one that was just dropped.
GroundItem ReadGroundItem(WireReader& reader, bool dropped) {
  GroundItem item;
  // The dropped variant starts with the id of the actor. Reads follow the wire order, so they must
  // not be rearranged.
  if (dropped) item.sourceId = Id(reader);
  item.objectId = Id(reader);
  item.itemId = Id(reader);
  item.position = WorldPosition::Read(reader);
  // The stack flag takes one byte in a drop but four bytes for an item that already lies there.
  item.stackable = dropped ? Flag(reader) : CheckedFlag(reader.D(), "Invalid stack flag");
  item.count = reader.Q();
  reader.Skip(4);
  if (dropped) {
    // Checked as a flag, but its value is not kept.
    Flag(reader);
    reader.Skip(4);
  }
  item.enchant = reader.C();
  item.augmented = Flag(reader);
  DemandSupported(reader.C() == 0, "Unsupported ground special abilities");
  reader.Skip(1);
  reader.End();
  Demand(item.count >= 1, "Invalid ground quantity");
  return item;
}

}  // namespace

bool DeathOptions::Allows(std::int32_t restartType) const {
  static constexpr std::array Bits{0, 1, 2, 4, 5};
  // The range check comes first because it guards the array index. Restart types are not bit
  // numbers: type 3 tests bit 4, so flags of 0x10 allow type 3 and not type 4, which needs bit 5.
  return Between(restartType, 0, Bits.size() - 1) && (flags >> Bits[restartType] & 1);
}

bool WorldLifecycle::Apply(ByteSpan packet) {
  if (packet.empty()) return false;
  WireReader reader(packet);
  // clang-format off
  switch (reader.C()) {
    case WorldOpcode::Die: Die(reader); break;
    case WorldOpcode::Revive: Revive(reader); break;
    case WorldOpcode::DeleteObject: Delete(reader); break;
    case WorldOpcode::GroundItem: Drop(ReadGroundItem(reader, false)); break;
    case WorldOpcode::DropItem: Drop(ReadGroundItem(reader, true)); break;
    case WorldOpcode::PickUp: PickUp(reader); break;
    case WorldOpcode::Teleport: Teleport(reader); break;
    case WorldOpcode::Confirmation: Ask(reader); break;
    // An unknown opcode changes nothing, not even the revision, so the caller can treat the packet
    // as unhandled.
    default: return false;
  }
  // clang-format on
  ++revision;
  return true;
}

void WorldLifecycle::DismissConfirmation(const Snapshot<ServerConfirmation>& value) {
  // This compares pointers, not contents, so dismissing one question cannot close a later one with
  // the same text.
  if (value == confirmation) confirmation = nullptr;
}

void WorldLifecycle::Die(WireReader& reader) {
  // Elements in braces are evaluated from left to right, which keeps these reads in wire order.
  DeathOptions death{Id(reader), reader.Q(), CheckedFlag(reader.D(), "Invalid sweep flag")};
  reader.Skip(4);
  death.hideAnimation = Flag(reader);
  reader.Skip(7 * 4);
  reader.End();
  // At the limit an actor already in the map can still be updated; only a new one is refused.
  Demand(deaths.size() < MaximumDeaths || deaths.Contains(death.objectId), "Death state limit");
  deaths.Set(death.objectId, death);
  lastObjectId = death.objectId;
}

void WorldLifecycle::Revive(WireReader& reader) {
  const std::int32_t id = Id(reader);
  reader.End();
  deaths.Remove(id);
  lastObjectId = id;
}

void WorldLifecycle::Delete(WireReader& reader) {
  const std::int32_t id = Id(reader);
  Demand(reader.C() == 0, "DeleteObject reserved field");
  reader.End();
  // The id may belong to an item or to an actor, so both maps are cleared of it.
  drops.Remove(id);
  deaths.Remove(id);
  lastObjectId = id;
}

void WorldLifecycle::Drop(const GroundItem& item) {
  Demand(drops.size() < MaximumDrops || drops.Contains(item.objectId), "Ground item limit");
  drops.Set(item.objectId, item);
  lastObjectId = item.objectId;
}

void WorldLifecycle::PickUp(WireReader& reader) {
  const std::int32_t picker = Id(reader), item = Id(reader);
  reader.Skip(WorldPosition::WireSize);
  reader.End();
  drops.Remove(item);
  lastPickerId = picker;
  // The subject is the item; the actor who took it is found through lastPickerId.
  lastObjectId = item;
}

void WorldLifecycle::Teleport(WireReader& reader) {
  const std::int32_t id = Id(reader);
  const WorldPosition position = WorldPosition::Read(reader);
  const std::int32_t mode = reader.D(), heading = reader.D(), reserved = reader.D();
  Demand(Between(mode, 0, 1) && reserved == 0, "Invalid teleport mode/reserved field");
  reader.End();
  // Only the latest teleport is kept, so its position and heading must be read before the next one
  // arrives.
  lastObjectId = id;
  teleportPosition = position;
  teleportHeading = heading;
}

void WorldLifecycle::Ask(WireReader& reader) {
  using Argument = SystemMessageArgument;
  // Apply raises the revision after this handler, so adding 1 here gives the question the same
  // number as the store will have.
  ServerConfirmation question{.message = {reader.D()}, .revision = revision + 1};
  const int count = reader.Count(SystemMessage::MaximumArguments);
  Demand(question.message.id >= 1, "Invalid confirmation message");
  for (int i = 0; i < count; ++i) {
    const std::int32_t type = reader.D();
    // The type is checked before ReadArgument, since it decides how the following bytes are read.
    DemandSupported(Between(type, Argument::Text, Argument::Skill) || type == Argument::Position,
                    "Unsupported confirmation argument");
    question.message.arguments.push_back(SystemMessage::ReadArgument(reader, type));
  }
  question.milliseconds = reader.D();
  Demand(question.milliseconds >= 0, "Invalid confirmation time");
  question.requesterId = reader.D();
  reader.End();
  // A new question replaces an open one. Holders of the old snapshot keep it unchanged.
  confirmation = std::make_shared<const ServerConfirmation>(std::move(question));
}

}  // namespace orvessa
