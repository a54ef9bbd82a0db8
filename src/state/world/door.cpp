/*
 * Reads the three door packets into one common form and applies them to an actor, and also reads
 * and answers the question about a gate. The snapshot and the status carry the door's state, while
 * the binding only pairs an object id with a permanent id. The form starts with defaults, so a
 * single check and a single Apply serve all three.
 */
#include "state/world/door.h"

#include "state/messages/message_ids.h"
#include "state/requests.h"
#include "state/world/world_entity.h"
#include "state/world/world_opcodes.h"

namespace orvessa {

namespace {

constexpr int MaximumDamageGrade = 6;

bool ReadFlag(WireReader& reader) { return CheckedFlag(reader.D(), "Door flag"); }

DoorPacket ReadSnapshot(WireReader& reader) {
  DoorPacket door{.snapshot = true, .hasState = true};
  door.permanentId = reader.D();
  door.objectId = reader.D();
  door.type = reader.D();
  door.targetable = ReadFlag(reader);
  door.meshIndex = reader.D();
  door.closed = ReadFlag(reader);
  door.enemy = ReadFlag(reader);
  door.hp = reader.D();
  door.maxHp = reader.D();
  door.showHp = ReadFlag(reader);
  door.damageGrade = reader.D();
  return door;
}

// Braced initializers run from left to right, so the object id is read first. The snapshot sends
// these two ids the other way round.
DoorPacket ReadBinding(WireReader& reader) { return {.objectId = reader.D(), .permanentId = reader.D()}; }

DoorPacket ReadStatus(WireReader& reader) {
  DoorPacket door{.objectId = reader.D(), .hasState = true};
  door.closed = ReadFlag(reader);
  door.damageGrade = reader.D();
  Demand(reader.D() == 0, "Door status reserved field");
  door.permanentId = reader.D();
  door.hp = reader.D();
  door.maxHp = reader.D();
  return door;
}

}  // namespace

std::optional<DoorPacket> DoorPacket::TryRead(ByteSpan packet) {
  const int key = PacketKey(packet);
  const auto read = key == WorldOpcode::StaticObject  ? ReadSnapshot
                    : key == WorldOpcode::DoorBinding ? ReadBinding
                    : key == WorldOpcode::DoorStatus  ? ReadStatus
                                                      : nullptr;
  if (!read) return std::nullopt;
  WireReader reader = BodyOf(packet);
  const DoorPacket door = read(reader);
  reader.End();
  // Fields that a packet lacks hold their defaults, such as type 1 and mesh index 1, and these
  // pass the check.
  Demand(door.objectId >= 1 && door.permanentId >= 1 && Between(door.type, 0, 1) && door.meshIndex >= 1 &&
             door.hp >= 0 && door.maxHp >= 0 && Between(door.damageGrade, 0, MaximumDamageGrade),
         "Door fields");
  return door;
}

void DoorPacket::Apply(WorldEntity& entity, double now) const {
  // Another permanent id means another door behind the same actor, so the old state and its
  // revision are dropped.
  if (!entity.door || entity.door->permanentId != permanentId) entity.door = DoorState{.permanentId = permanentId};
  DoorState& door = *entity.door;
  entity.moving = false;
  entity.isNpc = true;
  if (snapshot) {
    door.type = type;
    door.targetable = targetable;
    door.enemy = entity.attackable = enemy;
    door.showHp = showHp;
    door.meshIndex = meshIndex;
  }
  // A binding ends here and leaves the points and the open or closed state untouched.
  if (!hasState) return;
  // The first known state counts as a change too. A repeated one updates only points and damage,
  // so stateChangedAt keeps the time of the real change.
  if (!door.hasState || door.closed != closed) {
    door.stateChangedAt = now;
    ++door.stateRevision;
  }
  door.hasState = true;
  door.closed = closed;
  door.damageGrade = damageGrade;
  entity.hp = hp;
  entity.maxHp = maxHp;
  // A door with 0 of 500 points is dead, but one with 0 of 0 is not, because it has no points to
  // lose.
  entity.dead = maxHp > 0 && hp == 0;
}

std::optional<DoorConfirmation> DoorConfirmation::TryRead(ByteSpan packet) {
  // The message id is looked at before the body is read, so that other questions can be declined
  // without an error.
  const std::int32_t message = WirePacket::Int32At(packet, 1);
  if (PacketKey(packet) != WorldOpcode::Confirmation ||
      (message != MessageId::OpenDoorQuestion && message != MessageId::CloseDoorQuestion)) {
    return std::nullopt;
  }
  WireReader reader = BodyOf(packet);
  DoorConfirmation question{.messageId = reader.D()};
  Demand(reader.D() == 0, "Door confirmation parameters");
  question.timeMilliseconds = reader.D();
  question.requesterId = reader.D();
  reader.End();
  Demand(question.timeMilliseconds >= 0, "Door confirmation time");
  return question;
}

Bytes DoorConfirmation::Answer(bool accept) const {
  // The answer repeats the message and requester ids of the question, with accept sent as 1 or 0
  // between them.
  return BeginRequest(WorldRequestOpcode::AnswerConfirmation).D(messageId).D(accept).D(requesterId).Bytes();
}

}  // namespace orvessa
