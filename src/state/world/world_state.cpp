/*
 * Routes each actor packet to the part of the world that understands it and keeps the actor table,
 * vehicles, pet and lifecycle store in step. Apply tries the handlers in turn until one accepts
 * the packet. Handlers that may add an actor to a full table ask for room before they change
 * another store, so that a refusal does not leave the two in disagreement. Selected is a separate
 * entry point that binds the player and starts the game clock.
 */
#include "state/world/world_state.h"

#include <algorithm>

#include "runtime/numbers.h"
#include "state/packet_checks.h"
#include "state/pets/pet_opcodes.h"
#include "state/world/actor_events.h"
#include "state/world/char_info_packet.h"
#include "state/world/npc_packets.h"
#include "state/world/own_character_packets.h"
#include "state/world/status_update_packet.h"
#include "state/world/world_opcodes.h"

namespace orvessa {

namespace {

// Decides whether PickUp shows the gesture; the item disappears from the ground either way.
bool CanStoop(const WorldEntity& actor) {
  return !actor.isNpc && !actor.dead && !actor.sitting && !actor.Mounted() && !actor.passenger;
}

}  // namespace

bool WorldState::Apply(ByteSpan packet, double now) {
  // Reset for every packet, so an id found here afterwards belongs to the packet just applied.
  lastAppearanceObjectId = 0;
  // ApplyPet and ApplyLifecycle read packet[0] without a check of their own and rely on this one.
  Demand(!packet.empty(), "Empty actor packet");
  // The most frequent packets come first. A door's question shares its opcode with all other questions, so the doors
  // must stand before the lifecycle.
  return ApplyMovement(packet) || ApplyActorInfo(packet, now) || ApplyActorEvent(packet, actors, now) ||
         traffic.Apply(packet, actors, now) || ApplyDoorOrSign(packet, now) || ApplyPet(packet, now) ||
         ApplyLifecycle(packet, now);
}

bool WorldState::ApplyMovement(ByteSpan packet) {
  const auto movement = WorldMovement::TryRead(packet);
  if (!movement) return false;
  lastMovement = *movement;
  lastMovementPacket = packet;
  // The view alone is not enough, since its memory may later hold other data. The copy lets
  // TryLastMovement notice that; the buffer must hold the longest packet that TryRead accepts.
  std::copy(packet.begin(), packet.end(), lastMovementBytes.begin());
  // A movement of an unknown actor is recorded and counts as handled, but adds no actor.
  if (WorldEntity* actor = Find(movement->objectId)) movement->Apply(*actor);
  return true;
}

std::optional<WorldMovement> WorldState::TryLastMovement(ByteSpan packet) const {
  // Address and size are compared first, which does not touch the old memory; then the bytes are
  // compared with the copy. Only a full match saves decoding the packet again.
  const bool same = !packet.empty() && packet.data() == lastMovementPacket.data() &&
                    packet.size() == lastMovementPacket.size() &&
                    std::equal(packet.begin(), packet.end(), lastMovementBytes.begin());
  return same ? std::optional(lastMovement) : std::nullopt;
}

bool WorldState::ApplyActorInfo(ByteSpan packet, double now) {
  // The key covers one-byte and extended opcodes, so a single switch can serve both.
  const int key = PacketKey(packet);
  if (key == WirePacket::ServerExtended) return false;  // too short for a sub-opcode
  WireReader reader = BodyOf(packet);
  switch (key) {
    case WorldOpcode::StatusUpdate: ApplyStatus(reader); return true;
    case WorldOpcode::UserInfo: {
      const auto info = UserInfoPacket::Read(reader);
      WorldEntity& actor = Entity(info.ObjectId());
      info.Apply(actor);
      BindPlayer(actor.objectId);
      ObserveAppearance(actor);
      return true;
    }
    case WorldOpcode::CharInfo: {
      const auto info = CharInfoPacket::Read(reader);
      WorldEntity& actor = Entity(info.ObjectId());
      info.Apply(actor, now);
      ObserveAppearance(actor);
      return true;
    }
    case WorldOpcode::NpcInfo: ApplyNpcInfo(reader, actors); return true;
    case WorldOpcode::ServerObjectInfo: ApplyServerObjectInfo(reader, actors); return true;
    case WorldOpcode::SummonInfo:
    case WorldOpcode::OtherPetInfo: {
      const std::int32_t type = key == WorldOpcode::SummonInfo ? PetInfo::SummonKind : PetInfo::PetKind;
      ApplySummonInfo(reader, type, actors, playerId, OwnSummonId());
      return true;
    }
    default: return false;
  }
}

void WorldState::ApplyStatus(WireReader& reader) {
  const auto update = StatusUpdatePacket::Read(reader);
  // The pet's store and the table may both refuse the packet, so both are checked before anything changes.
  actors.RequireRoom(update.objectId);
  pet.ObserveStatus(update);
  // Entity adds the actor if it is new, which is why room was required above.
  update.Apply(Entity(update.objectId));
}

void WorldState::ObserveAppearance(WorldEntity& actor) {
  actors.ApplyPendingTitle(actor);
  lastAppearanceObjectId = actor.objectId;
}

// The pet store needs the owner as well, so both are always set together here.
void WorldState::BindPlayer(std::int32_t id) {
  playerId = id;
  pet.BindOwner(id);
}

void WorldState::Selected(WireReader& reader) {
  const auto selected = CharacterSelectedPacket::Read(reader);
  selected.Apply(Entity(selected.ObjectId()));
  BindPlayer(selected.ObjectId());
  selectedGameMinute = selected.GameMinute();
  // Taken together with the game minute: ExactMinute adds the time passed since this moment.
  selectedAt = clock->Now();
}

bool WorldState::ApplyDoorOrSign(ByteSpan packet, double now) {
  if (const auto door = DoorPacket::TryRead(packet)) {
    door->Apply(Entity(door->objectId), now);
  } else if (const auto question = DoorConfirmation::TryRead(packet)) {
    // A newer question replaces the one that is still open.
    doorConfirmation = question;
  } else if (auto sign = PrivateStoreMessage::TryRead(packet)) {
    actors.ObserveStoreTitle(std::move(*sign));
  } else {
    return false;
  }
  return true;
}

bool WorldState::ApplyPet(ByteSpan packet, double now) {
  const int opcode = packet[0];
  const bool full = opcode == PetOpcode::PetInfo;
  // Read before pet.Apply, which may change the summon id; afterwards the previous companion could
  // no longer be found.
  const std::int32_t previousId = OwnSummonId();
  const WorldEntity* previous = Find(previousId);
  const bool hadActor = previous && previous->IsSummon();
  // A new companion replaces the previous one; the first one needs room in the table.
  if (full && playerId > 0 && !hadActor) actors.RequireRoom(WirePacket::Int32At(packet, 2));

  if (!pet.Apply(packet, playerId)) return false;
  // Removal comes before the mirroring below, so the new companion can take the freed place even
  // in a full table.
  if (hadActor && previousId != OwnSummonId()) RemoveObject(previousId, now);
  // A status packet updates the companion too, but full tells the mirror that it is not the
  // complete information.
  if (pet.Active() && (full || opcode == PetOpcode::PetStatus)) MirrorOwnedSummon(*pet.Info(), full, actors, playerId);
  return true;
}

bool WorldState::ApplyLifecycle(ByteSpan packet, double now) {
  const int opcode = packet[0];
  if (opcode == WorldOpcode::Die || opcode == WorldOpcode::Revive || opcode == WorldOpcode::Teleport) {
    // The id directly follows the opcode. The check must precede lifecycle.Apply, or a full table
    // would leave a death recorded without its actor.
    actors.RequireRoom(WirePacket::Int32At(packet, 1));  // these packets add their actor
  }
  if (!lifecycle.Apply(packet)) return false;

  const std::int32_t id = lifecycle.LastObjectId();
  // The player's own death or teleport closes an open door question.
  if (id == playerId && (opcode == WorldOpcode::Die || opcode == WorldOpcode::Teleport)) doorConfirmation.reset();
  switch (opcode) {
    case WorldOpcode::Die:
    case WorldOpcode::Revive: {
      WorldEntity& actor = Entity(id);
      // Must come before BeginSpecialAction, because it would reset the Revive action to None.
      actor.ClearActorAction();
      actor.dead = opcode == WorldOpcode::Die;
      if (actor.dead) {
        actor.moving = false;
      } else {
        actor.BeginSpecialAction(ActorSpecialAction::Revive, now);
      }
      pet.ObserveDead(id, actor.dead);
      break;
    }
    case WorldOpcode::DeleteObject:
      RemoveObject(id, now);
      pet.ObserveDeleted(id);
      break;
    case WorldOpcode::PickUp:
      // A picker that is unknown, dead, sitting, mounted or aboard a vehicle gets no gesture.
      if (WorldEntity* picker = Find(lifecycle.LastPickerId()); picker && CanStoop(*picker)) {
        picker->BeginSpecialAction(ActorSpecialAction::PickUp, now);
      }
      break;
    case WorldOpcode::Teleport: ObserveTeleport(Entity(id)); break;
  }
  return true;
}

void WorldState::ObserveTeleport(WorldEntity& actor) {
  // Ends an open store and its title first. The owner still sits after that; ClearActorAction
  // below makes it stand up.
  if (!actor.isNpc) actor.ObserveStoreEnded();
  actor.passenger.reset();
  actor.ClearActorAction();
  // This also clears moving and the old destination, so the actor does not walk on from its new
  // place.
  actor.StopAt(lifecycle.TeleportPosition());
  actor.SetHeading(lifecycle.TeleportHeading());
  if (actor.objectId == playerId) pet.InvalidateActions();
}

void WorldState::RemoveObject(std::int32_t id, double now) {
  // The vehicle is taken out of traffic while the table still holds its actor.
  traffic.RemoveVehicle(id, actors, now);
  actors.Remove(id);
}

std::optional<std::string> WorldState::TryNpcName(std::int32_t templateId) const {
  const auto found = actors.NpcNames().find(templateId);
  return found == actors.NpcNames().end() ? std::nullopt : std::optional(found->second);
}

double WorldState::ExactMinute() const {
  // Until a character has given a valid minute, both public functions return -1.
  if (selectedGameMinute < 0) return -1;
  // The remainder wraps the clock at midnight: minute 1430 plus 20 elapsed game minutes gives 10
  // in a day of 1440.
  return std::fmod((clock->Now() - selectedAt) / RealSecondsPerGameMinute + selectedGameMinute, MinutesPerDay);
}

// Drops the fraction, so 10.9 is still minute 10.
int WorldState::GameMinuteOfDay() const { return TruncateTo<int>(ExactMinute()); }

float WorldState::GameMinuteOfDayExact() const { return static_cast<float>(ExactMinute()); }

}  // namespace orvessa
