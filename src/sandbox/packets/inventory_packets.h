#pragma once

#include <vector>

#include "state/inventory/automation.h"
#include "state/inventory/inventory_item.h"
#include "state/inventory/macro_list.h"

namespace orvessa::packets {

struct ChangedItem {
  int kind = ItemChange::Modified;
  InventoryItem item;
};

// The records of every list of items, and the body of every inventory update, for WireWriter::B.
Bytes ItemRecords(const std::vector<InventoryItem>& items);
Bytes ItemChanges(const std::vector<ChangedItem>& changes);

// An item list is sent after its announcement.
Bytes ItemListStart(int total);
Bytes ItemList(const std::vector<InventoryItem>& items);
Bytes QuestItemList(const std::vector<InventoryItem>& items);
Bytes InventoryUpdate(const std::vector<ChangedItem>& changes);
// Slots that are not named are empty.
Bytes Equipment(std::int32_t ownerId, const std::vector<EquippedSlot>& worn);
Bytes Currency(std::int64_t amount, int occupiedSlots);
Bytes InventoryLimits(std::int32_t inventory, std::int32_t warehouse, std::int32_t dwarvenRecipes,
                      std::int32_t commonRecipes, std::int32_t sellStore = 0, std::int32_t buyStore = 0);
Bytes AutoShot(std::int32_t itemId, bool enabled, std::int32_t group);
Bytes ItemReuse(const ItemCooldown& cooldown);

Bytes SkillList(const std::vector<KnownSkill>& skills, std::int32_t lastLearnedId = 0);
Bytes SkillCooldowns(const std::vector<SkillCooldown>& cooldowns);
Bytes BasicActions(const std::vector<std::int32_t>& ids);

Bytes ShortcutList(const std::vector<KnownShortcut>& shortcuts);
Bytes ShortcutRegistered(const KnownShortcut& shortcut);
Bytes ShortcutDeleted(std::int32_t index);
Bytes ShortcutAutoUse(std::int32_t index, bool active);
Bytes AutoPlaySettings(const orvessa::AutoPlaySettings& settings);
// Returns the page, always in three packets.
std::vector<Bytes> BoardPage(std::string_view html);

// Returns one packet for each macro, or a single one when there are none.
std::vector<Bytes> MacroSnapshot(const std::vector<GameMacro>& macros);
Bytes MacroSaved(const GameMacro& macro, MacroList::UpdateType type = MacroList::Added);
Bytes MacroDeleted(std::int32_t id);

}  // namespace orvessa::packets
