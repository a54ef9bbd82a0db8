/*
 * Decodes a list of attribute changes for one actor and writes them into its entity. Read takes
 * the whole list off the wire before anything is applied. Apply then checks that the actor is the
 * right one, writes the entries in their order, so that a later one wins over an earlier one of
 * the same type, and calls Changed once after the last.
 */
#include "state/world/status_update_packet.h"

#include "state/packet_checks.h"
#include "state/world/world_entity.h"

namespace orvessa {

namespace {

// One byte of type and four of value; a wide entry takes nine.
constexpr int SmallestEntrySize = 5;

// A type without a case changes nothing here. Read has still consumed its value, which keeps the
// entries after it aligned.
void ApplyEntry(const StatusEntry& entry, WorldEntity& actor) {
  using enum StatusAttribute;
  CharacterStatsState& stats = actor.characterStats;
  // Only Hp and MaxHp can hold more than 32 bits, and their cases use the full value instead.
  const auto narrow = static_cast<std::int32_t>(entry.value);
  const auto setPoints = [&](double& points, bool& known) {
    points = static_cast<double>(entry.value);
    known = true;
  };
  // clang-format off
  switch (entry.type) {
    case Level: actor.level = narrow; break;
    // The entry brings no fraction, and one kept from before would not belong to the new total.
    case Experience: stats.experience = entry.value; stats.experienceFraction.reset(); break;
    case Strength: stats.strength = narrow; break;
    case Dexterity: stats.dexterity = narrow; break;
    case Constitution: stats.constitution = narrow; break;
    case Intelligence: stats.intelligence = narrow; break;
    case Wit: stats.wit = narrow; break;
    case Mentality: stats.mentality = narrow; break;
    case Hp: setPoints(actor.hp, stats.currentHpKnown); break;
    case MaxHp: setPoints(actor.maxHp, stats.maximumHpKnown); break;
    case Mp: setPoints(actor.mp, stats.currentMpKnown); break;
    case MaxMp: setPoints(actor.maxMp, stats.maximumMpKnown); break;
    case Cp: setPoints(actor.cp, stats.currentCpKnown); break;
    case MaxCp: setPoints(actor.maxCp, stats.maximumCpKnown); break;
    case CurrentLoad: stats.currentLoad = narrow; break;
    case MaximumLoad: stats.maximumLoad = narrow; break;
    case PhysicalAttack: stats.physicalAttack = entry.value; break;
    case PhysicalAttackSpeed: stats.physicalAttackSpeed = actor.physicalAttackSpeed = narrow; break;
    case PhysicalDefense: stats.physicalDefense = narrow; break;
    case Evasion: stats.evasion = narrow; break;
    case Accuracy: stats.accuracy = narrow; break;
    case PhysicalCritical: stats.physicalCritical = narrow; break;
    case MagicAttack: stats.magicAttack = entry.value; break;
    case MagicAttackSpeed: stats.magicAttackSpeed = actor.magicAttackSpeed = narrow; break;
    case MagicDefense: stats.magicDefense = narrow; break;
    case PvpFlag: stats.pvpFlag = narrow; break;
    case Reputation: stats.reputation = narrow; break;
  }
  // clang-format on
}

}  // namespace

StatusUpdatePacket StatusUpdatePacket::Read(WireReader& reader) {
  StatusUpdatePacket packet;
  packet.objectId = reader.D();
  reader.Skip(4);
  const int flag = reader.C(), count = reader.C();
  // Bounds the count by the bytes left before the resize: 23 bytes allow at most 4 entries. Wide
  // entries need more, so passing this does not prove that the list is complete.
  Demand(packet.objectId >= 1 && flag <= 1 && count <= reader.Remaining() / SmallestEntrySize,
         "Invalid StatusUpdate header");
  packet.entries.resize(count);
  for (StatusEntry& entry : packet.entries) {
    entry.type = static_cast<StatusAttribute>(reader.C());
    entry.value = entry.IsWide() ? reader.Q() : reader.D();
  }
  reader.End();
  return packet;
}

void StatusUpdatePacket::Apply(WorldEntity& actor) const {
  actor.RequireIdentity(objectId, "StatusUpdate actor identity");
  for (const StatusEntry& entry : entries) ApplyEntry(entry, actor);
  actor.characterStats.Changed();
}

}  // namespace orvessa
