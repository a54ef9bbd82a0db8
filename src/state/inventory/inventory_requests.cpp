/*
 * Checks arguments and writes the client's requests about items, skills, shortcuts and supplies,
 * returning the bytes for the caller to send. Shortcuts for the player's cells, the hunt page and
 * the HP potion all meet in ShortcutRequests, which checks the id but leaves the cell to its
 * callers. Dropping, destroying and crystallizing share ItemRequest, which validates the item and
 * the count before it writes anything.
 */
#include "state/inventory/inventory_requests.h"

#include "runtime/text.h"
#include "state/inventory/inventory_opcodes.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/messages/message_opcodes.h"
#include "state/requests.h"
#include "state/world/world_requests.h"

namespace orvessa {

namespace {

constexpr std::int32_t OwnedByCharacter = 1;
constexpr std::int32_t CpPotion = 5591, GreaterCpPotion = 5592, MpPotion = 728;

// Hands the value back so that the check can stand inside a chain of writes.
std::int32_t Positive(std::int32_t value) {
  RequireArgument(value >= 1, "value");
  return value;
}

// Accepts cells 0 to 119, which keeps the player's requests away from the hunt page at 264 and the
// HP potion at 277.
bool IsArranged(std::int32_t index) { return Between(index, 0, KnownShortcut::ArrangedCells - 1); }

WireWriter ItemRequest(int opcode, const InventoryItem& item, std::int64_t count) {
  InventoryItemActions::Validate(item, count);
  // The writer is returned unfinished because Drop still has to append the position.
  return BeginRequest(opcode).D(item.objectId).Q(count);
}

}  // namespace

Bytes InventorySkillRequests::Inventory() { return {InventoryRequestOpcode::Inventory}; }

Bytes InventorySkillRequests::Skills() { return {InventoryRequestOpcode::Skills}; }

Bytes InventorySkillRequests::UseItem(std::int32_t objectId, bool control) {
  return BeginRequest(InventoryRequestOpcode::UseItem).D(Positive(objectId)).D(control).Bytes();
}

Bytes InventorySkillRequests::Unequip(std::int32_t slot) {
  return BeginRequest(InventoryRequestOpcode::Unequip).D(Positive(slot)).Bytes();
}

Bytes InventorySkillRequests::Cast(std::int32_t skillId, bool control, bool shift) {
  // The two flags differ in width: `control` is written with D and `shift` with C, as in
  // GroundSkill.
  return BeginRequest(InventoryRequestOpcode::Cast).D(Positive(skillId)).D(control).C(shift).Bytes();
}

Bytes InventorySkillRequests::GroundSkill(WorldPosition point, std::int32_t skillId, bool control, bool shift) {
  WireWriter writer = BeginRequest(InventoryRequestOpcode::CastAtGround);
  return point.Write(writer).D(Positive(skillId)).D(control).C(shift).Bytes();
}

Bytes InventorySkillRequests::RegisterShortcut(ShortcutKind kind, std::int32_t index, std::int32_t id,
                                               std::uint16_t level, std::uint16_t sublevel) {
  using enum ShortcutKind;
  // The comparison relies on the order of the enum: Item to Macro pass, while None, Recipe and
  // Bookmark do not. Only a skill needs a level.
  RequireArgument(kind >= Item && kind <= Macro && IsArranged(index) && (kind != Skill || level >= 1), "index");
  return ShortcutRequests::Register({.kind = kind, .index = index, .id = id, .level = level, .subLevel = sublevel});
}

Bytes InventorySkillRequests::DeleteShortcut(std::int32_t index) {
  RequireArgument(IsArranged(index), "index");
  return ShortcutRequests::Delete(index);
}

Bytes ShortcutRequests::Register(const KnownShortcut& shortcut) {
  const bool action = shortcut.kind == ShortcutKind::Action;
  // Action ids start at 0, the ids of all other kinds at 1.
  RequireArgument(action ? Between(shortcut.id, 0, ActionRequests::LastActionId) : shortcut.id >= 1, "id");
  WireWriter writer = BeginRequest(InventoryRequestOpcode::RegisterShortcut);
  writer.D(static_cast<std::int32_t>(shortcut.kind)).D(shortcut.index).C(shortcut.autoUse).D(shortcut.id);
  return writer.H(shortcut.level).H(shortcut.subLevel).D(OwnedByCharacter).Bytes();
}

Bytes ShortcutRequests::Delete(std::int32_t index) {
  return BeginRequest(InventoryRequestOpcode::DeleteShortcut).D(index).Bytes();
}

void InventoryItemActions::Validate(const InventoryItem& item, std::int64_t count) {
  // A stack of 0 can occur in an inventory record, but nothing can be taken from it. With 5 in the
  // stack, counts 1 to 5 pass the next check.
  if (item.objectId < 1 || item.itemId < 1 || item.count < 1)
    throw ArgumentError("Known inventory item required", "item");
  RequireArgument(Between(count, 1, item.count), "count");
}

Bytes InventoryItemActions::Drop(const InventoryItem& item, std::int64_t count, WorldPosition playerPosition) {
  WireWriter writer = ItemRequest(InventoryRequestOpcode::DropItem, item, count);
  return playerPosition.Write(writer).Bytes();
}

Bytes InventoryItemActions::Destroy(const InventoryItem& item, std::int64_t count) {
  return ItemRequest(InventoryRequestOpcode::DestroyItem, item, count).Bytes();
}

Bytes InventoryItemActions::Crystallize(const InventoryItem& item, std::int64_t count) {
  return ItemRequest(InventoryRequestOpcode::CrystallizeItem, item, count).Bytes();
}

Bytes SupplyRequests::Shot(std::int32_t itemId, std::int32_t group, bool enabled) {
  RequireArgument(itemId >= 1 && Between(group, 0, InventorySkillsStore::LastShotGroup), "itemId");
  return BeginRequest(InventoryRequestOpcode::AutoShot).D(itemId).D(enabled).D(group).Bytes();
}

Bytes SupplyRequests::HpPotion(std::int32_t objectId) {
  RequireArgument(objectId >= 1, "objectId");
  // Goes to ShortcutRequests directly, since cell 277 lies outside the arranged cells and
  // InventorySkillRequests::RegisterShortcut would refuse it.
  return ShortcutRequests::Register({.kind = ShortcutKind::Item, .index = HpSlot, .id = objectId});
}

Bytes SupplyRequests::ResourceSettings(std::int32_t cpId, std::int32_t cpPercent, bool cpOn, std::int32_t mpId,
                                       std::int32_t mpPercent, bool mpOn) {
  // An id of 0 means that no potion is chosen, which is accepted only while the switch is off.
  const bool cp = cpId == CpPotion || cpId == GreaterCpPotion || (cpId == 0 && !cpOn);
  const bool mp = mpId == MpPotion || (mpId == 0 && !mpOn);
  RequireArgument(cp && mp && Between(cpPercent, 1, 100) && Between(mpPercent, 1, 100), "cpId");
  // MP comes before CP here, unlike in the parameters. MP potion 728 on at 30 percent, with no CP
  // potion and 50 percent, gives "resource_potions 1 728 30 1 0 50 0".
  const std::string command =
      Concat("resource_potions 1 ", mpId, " ", mpPercent, " ", int{mpOn}, " ", cpId, " ", cpPercent, " ", int{cpOn});
  return BeginRequest(MessageRequestOpcode::Bypass).S(command).Bytes();
}

// The limit itself counts: 35 of 50 at 70 percent compares 3500 with 3500 and is true, while 36 of
// 50 gives 3600 and is false.
bool SupplyRequests::NeedsPotion(double current, double maximum, std::int32_t percent) {
  // Multiplied out, because 7 / 100 * 100 is a little more than 7.
  return IsMagnitude(current) && IsMagnitude(maximum) && Between(percent, 1, 100) && current < maximum &&
         current * 100 <= maximum * percent;
}

}  // namespace orvessa
