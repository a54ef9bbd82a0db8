/*
 * Thins out world packets before they are queued. ReduceWorldPacket finds the opcode and the
 * actor, cuts links to queued packets that must no longer be merged or replaced, and then applies
 * the rules of the foreground or the background. Those rules remove an outdated packet from the
 * list at once and return the key under which the caller is to append the new one. The background
 * path also keeps the character status current.
 */
#include "session/queue/event_reduction.h"

#include "session/queue/status_merge.h"
#include "state/combat/combat_opcodes.h"
#include "state/messages/message_opcodes.h"
#include "state/pets/pet_opcodes.h"
#include "state/world/world_opcodes.h"

namespace orvessa {
namespace {

// Foreground and background have separate kinds, so a movement queued in one mode is not replaced
// by one that arrives in the other.
enum StateKind {
  MovementState = 1,
  RotationState,
  MoveTypeState,
  StatusState,
  ForegroundMoveState,
  ForegroundValidateState,
  ValidateState,  // a position check does not tell where the actor goes, so it never replaces a movement
};

constexpr std::size_t MoveToSize = 29;
constexpr std::size_t ValidatePositionSize = 22;

// The kind fills the upper 32 bits: MovementState of actor 7 gives (1 << 32) + 7 = 4294967303. An
// actor of 0 or less gives 0, which is not stored in the list, so lookups with it find nothing.
StateKey KeyOf(StateKind kind, int actor) {
  return actor > 0 ? StateKey{kind} << 32 | static_cast<StateKey>(actor) : 0;
}

int ActorOffset(int opcode) {
  switch (opcode) {
    case PetOpcode::PetInfo: return 2;
    case WorldOpcode::OtherPetInfo: return 3;
    case PetOpcode::PetStatus:
    case WorldOpcode::CharInfo:
    case CombatOpcode::SkillUse:
    case CombatOpcode::SkillLaunch: return 5;
    default: return 1;
  }
}

// These packets bring health of their own, so a status queued before them must not be merged into
// one queued after them.
bool CarriesHealth(int opcode) {
  switch (opcode) {
    case WorldOpcode::UserInfo:
    case WorldOpcode::CharInfo:
    case WorldOpcode::NpcInfo:
    case WorldOpcode::SummonInfo:
    case WorldOpcode::OtherPetInfo:
    case WorldOpcode::ServerObjectInfo:
    case PetOpcode::PetInfo:
    case PetOpcode::PetStatus: return true;
    default: return false;
  }
}

}  // namespace

std::optional<StateKey> EventReduction::ReduceWorldPacket(Bytes& packet, bool background) {
  const int opcode = PacketKey(packet);
  const int actor = WirePacket::Int32At(packet, ActorOffset(opcode));
  if (opcode == WorldOpcode::UserInfo && actor > 0) ownObjectId = actor;
  // Merging moves the older status to the end of the queue. Forget it here, so that it cannot overwrite newer values.
  if (CarriesHealth(opcode) || (opcode == WorldOpcode::StatusUpdate && !background))
    events.Forget(KeyOf(StatusState, actor));
  // Done in both modes, since foreground movements may still be waiting when the background
  // begins. They stay queued, but a later movement under the same id no longer replaces them.
  if (opcode == WorldOpcode::DeleteObject) {
    for (const StateKind kind : {ForegroundMoveState, ForegroundValidateState}) events.Forget(KeyOf(kind, actor));
  }
  if (!background) return ReduceInForeground(packet, opcode, actor);
  // The status must see the packet first, because the reduction may drop it or overwrite it with a
  // merged one.
  status.Observe(packet, ownObjectId);
  return ReduceInBackground(packet, opcode, actor);
}

StateKey EventReduction::ReduceInForeground(ByteSpan packet, int opcode, int actor) {
  if (opcode == WorldOpcode::MoveToLocation && packet.size() == MoveToSize)
    return Coalesce(KeyOf(ForegroundMoveState, actor));
  // The size is tested first, as back() needs a packet that is not empty.
  if (opcode == WorldOpcode::ValidateLocation && packet.size() == ValidatePositionSize && packet.back() == 1) {
    return Coalesce(KeyOf(ForegroundValidateState, actor));
  }
  return 0;
}

std::optional<StateKey> EventReduction::ReduceInBackground(Bytes& packet, int opcode, int actor) {
  switch (opcode) {
    // The actor's waiting states are pointless once it disappears. The deletion itself is queued
    // without a key.
    case WorldOpcode::DeleteObject:
      for (const StateKind kind : {MovementState, RotationState, MoveTypeState, StatusState, ValidateState}) {
        Supersede(KeyOf(kind, actor));
      }
      return 0;
    case WorldOpcode::StatusUpdate: return MergeStatus(packet, KeyOf(StatusState, actor));
    case WorldOpcode::MoveType: return Supersede(KeyOf(MoveTypeState, actor));
    // These three share one key, so a stop replaces a queued movement and the reverse.
    case WorldOpcode::MoveToLocation:
    case WorldOpcode::MoveToTarget:
    case WorldOpcode::StopMove: return Supersede(KeyOf(MovementState, actor));
    case WorldOpcode::ValidateLocation: return Supersede(KeyOf(ValidateState, actor));
    case WorldOpcode::StartRotation:
    case WorldOpcode::StopRotation: return Supersede(KeyOf(RotationState, actor));
    // Actions of other actors are dropped. Those of the own character are kept, and so are those
    // without a valid actor id.
    case WorldOpcode::SocialAction:
    case CombatOpcode::Attack:
    case CombatOpcode::SkillUse:
    case CombatOpcode::SkillCancel:
    case CombatOpcode::SkillLaunch: return actor > 0 && actor != ownObjectId ? Drop() : 0;
    case MessageOpcode::PlaySound: return Drop();
    default: return 0;
  }
}

// Up to 128 queued events nothing is removed, but the key still passes to the newest packet. From
// 129 on, only that newest one is discarded; earlier ones with the same key stay.
StateKey EventReduction::Coalesce(StateKey key) {
  if (events.Count() > ForegroundCoalesceDepth && events.Discard(key)) ++counts.foregroundSuperseded;
  return key;
}

StateKey EventReduction::Supersede(StateKey key) {
  if (events.Discard(key)) ++counts.backgroundMerged;
  return key;
}

// Merging has to finish before Supersede, which recycles the entry that `older` points into.
StateKey EventReduction::MergeStatus(Bytes& packet, StateKey key) {
  if (const Bytes* older = events.PacketOf(key)) {
    std::optional<Bytes> merged = MergeStatusPackets(*older, packet);
    if (!merged) return 0;
    packet = std::move(*merged);
  }
  return Supersede(key);
}

// An empty result means the packet is not queued, unlike 0, which queues it without a key.
std::optional<StateKey> EventReduction::Drop() {
  ++counts.backgroundDropped;
  return {};
}

// The revision given in `seeded` is ignored. If the current one is 7 it becomes 8, so readers
// notice the change. An invalid id leaves the known one in place.
void EventReduction::Seed(int objectId, BackgroundCharacterStatus seeded) {
  if (objectId > 0) ownObjectId = objectId;
  seeded.revision = status.revision + 1;
  status = std::move(seeded);
}

}  // namespace orvessa
