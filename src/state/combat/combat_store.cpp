/*
 * Keeps the last attack, the last skill events and the player's target as the server reported
 * them. CombatStore::Apply takes attacks itself and offers other packets to SkillEvents and then
 * to ConfirmedTarget; false means that none of them knew the opcode. Revisions rise with accepted
 * events, so a reader can tell a new event from an equal one it has already seen.
 */
#include "state/combat/combat_store.h"

#include "state/combat/combat_opcodes.h"
#include "state/packet_checks.h"
#include "state/world/world_state.h"

namespace orvessa {

namespace {

void ReadReserved(WireReader& reader) { DemandSupported(reader.D() == 0, "Unsupported target component"); }

void ReadPositionToEnd(WireReader& reader) {
  reader.Skip(WorldPosition::WireSize);
  ReadReserved(reader);
  reader.End();
}

}  // namespace

bool SkillEvents::Apply(ByteSpan packet) {
  Demand(!packet.empty(), "Empty skill event");
  WireReader reader(packet);
  switch (reader.C()) {
    case CombatOpcode::SkillUse:
      // Read throws before the assignment if the packet is bad, so the last good use and its
      // revision stay as they were. The other events keep the same order.
      lastUse = ServerSkillUse::Read(reader);
      ++useRevision;
      return true;
    case CombatOpcode::SkillLaunch:
      lastLaunch = ServerSkillLaunch::Read(reader);
      ++launchRevision;
      return true;
    case CombatOpcode::SkillCancel: {
      const std::int32_t caster = ReadId(reader, "Invalid cancelled skill caster");
      reader.End();
      lastCancelledCaster = caster;
      ++cancelRevision;
      return true;
    }
    default: return false;
  }
}

ConfirmedTarget::ConfirmedTarget(std::int32_t localPlayerId) : localPlayerId(localPlayerId) {
  RequireArgument(localPlayerId >= 1, "localPlayerId");
}

bool ConfirmedTarget::Apply(ByteSpan packet) {
  if (packet.empty()) return false;
  WireReader reader(packet);
  // clang-format off
  switch (reader.C()) {
    case CombatOpcode::ActionFailed: ApplyFailure(reader); return true;
    case CombatOpcode::TargetSelected: ApplySelection(reader); return true;
    case CombatOpcode::TargetRemoved: ApplyRemoval(reader); return true;
    case CombatOpcode::OwnTarget: ApplyConfirmation(reader); return true;
    default: return false;
  }
  // clang-format on
}

void ConfirmedTarget::ApplyFailure(WireReader& reader) {
  const std::int32_t castingBar = reader.D();
  reader.End();
  lastFailureCastingBar = castingBar;
  ++failureRevision;
}

void ConfirmedTarget::ApplySelection(WireReader& reader) {
  const std::int32_t selector = reader.D(), id = reader.D();
  ReadPositionToEnd(reader);
  Demand(selector >= 1 && id >= 1, "Invalid target selection");
  // Selections by others are checked but not stored. Selecting the current target again is
  // ignored, because Set would wipe the color and the dead flag that a confirmation has brought.
  if (selector == localPlayerId && id != objectId) Set(id, 0, false);
}

void ConfirmedTarget::ApplyRemoval(WireReader& reader) {
  const std::int32_t owner = reader.D();
  ReadPositionToEnd(reader);
  Demand(owner >= 1, "Invalid target owner");
  if (owner == localPlayerId) Clear();
}

void ConfirmedTarget::ApplyConfirmation(WireReader& reader) {
  DemandSupported(reader.D() == 1, "Unsupported target marker");
  const std::int32_t id = reader.D(), newColor = reader.H();
  ReadReserved(reader);
  const int deadFlag = reader.C();
  reader.End();
  Demand(id >= 1 && deadFlag <= 1, "Invalid target");
  // Unlike a selection, a confirmation is stored even for the same target, since its color or dead
  // flag may have changed.
  Set(id, newColor, deadFlag == 1);
}

void ConfirmedTarget::Set(std::int32_t id, std::uint16_t newColor, bool isDead) {
  objectId = id;
  color = newColor;
  dead = isDead;
  ++revision;
}

void ConfirmedTarget::Removed(std::int32_t id) {
  if (id == objectId) Clear();
}

bool ConfirmedTarget::CanAttack(const WorldState& world) const {
  const auto lives = [](const WorldEntity* actor) { return actor && !actor->dead; };
  // The target must be alive by both sources: the flag from the confirmation and the entity in the
  // world.
  return world.PlayerId() == localPlayerId && lives(world.Player()) && !dead && lives(world.Find(objectId));
}

bool CombatStore::Apply(ByteSpan packet) {
  Demand(!packet.empty(), "Empty combat packet");
  if (packet[0] != CombatOpcode::Attack) return skills.Apply(packet) || target.Apply(packet);
  WireReader reader = BodyOf(packet);
  lastAttack = ServerAttack::Read(reader);
  ++attackRevision;
  return true;
}

void CombatStore::Observe(const WorldState& world) {
  // A target that has left the world is dropped. An id of 0 means no target and needs no lookup.
  if (target.ObjectId() != 0 && !world.Find(target.ObjectId())) target.Clear();
}

}  // namespace orvessa
