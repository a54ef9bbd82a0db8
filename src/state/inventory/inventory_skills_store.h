#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "state/inventory/inventory_item.h"
#include "state/inventory/inventory_records.h"
#include "state/inventory/macro_list.h"
#include "state/inventory/shortcut_bar.h"

namespace orvessa {

// The player's items, skills, shortcuts and macros. No snapshot is ever null, and a published one never changes. Main
// thread only.
class InventorySkillsStore {
 public:
  static constexpr int MaximumItems = MaximumInventoryItems, MaximumSkills = 3640, MaximumCooldowns = 4095;
  static constexpr int MaximumShortcuts = KnownShortcut::CellCount;
  static constexpr int EquipmentSlots = 60, EquipmentRecordSize = 26;
  static constexpr std::int32_t LastShotGroup = 3;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  // Forgets everything about the session except the slot limits.
  void Reset();
  // Empties a cell without waiting for the server.
  void ForgetShortcut(std::int32_t index) { shortcuts.Forget(index); }

  static InventoryItem ReadItem(WireReader& reader, bool product) { return InventoryItem::Read(reader, product); }
  static bool IsQuestItem(const InventoryItem& item) { return item.IsQuestItem(); }

  const Snapshot<ItemMap>& Items() const { return items; }
  const InventoryItem* FindItem(std::int32_t objectId) const;
  // True while an item list has been announced but has not arrived.
  bool SnapshotPending() const { return snapshotPending; }
  const Snapshot<EquipmentMap>& Equipment() const { return equipment; }
  std::int32_t EquipmentOwner() const { return equipmentOwner; }
  std::int64_t Ostra() const { return ostra; }
  int OccupiedSlots() const { return occupiedSlots; }
  int InventoryLimit() const { return inventoryLimit; }
  int WarehouseLimit() const { return warehouseLimit; }
  int DwarvenRecipeLimit() const { return dwarvenRecipeLimit; }
  int CommonRecipeLimit() const { return commonRecipeLimit; }
  bool IsShotAutomatic(std::int32_t itemId) const;
  std::vector<std::int32_t> AutomaticShotIds() const;

  const Snapshot<SkillMap>& Skills() const { return skills; }
  const KnownSkill* FindSkill(std::int32_t id) const { return skills->Find(id); }
  std::int32_t LastLearnedSkillId() const { return lastLearnedSkillId; }
  const Snapshot<std::vector<SkillCooldown>>& Cooldowns() const { return cooldowns; }
  const std::optional<ItemCooldown>& LastItemCooldown() const { return lastItemCooldown; }
  const Snapshot<std::vector<std::int32_t>>& BasicActions() const { return basicActions; }
  bool HasBasicActionList() const { return hasBasicActionList; }
  bool IsBasicActionAvailable(std::int32_t id) const;

  const Snapshot<ShortcutMap>& Shortcuts() const { return shortcuts.Cells(); }
  const KnownShortcut* FindShortcut(std::int32_t index) const { return Shortcuts()->Find(index); }
  // Returns the cell's current content if that is still the same skill, item, action or macro, else null.
  const KnownShortcut* FindStill(const KnownShortcut& shortcut) const;

  const Snapshot<MacroMap>& Macros() const { return macros.Macros(); }
  bool MacroSnapshotPending() const { return macros.SnapshotPending(); }
  std::int64_t MacroEpoch() const { return macros.Epoch(); }  // a macro that began in an older epoch stops
  std::int32_t LastMacroModifiedId() const { return macros.LastModifiedId(); }
  std::uint8_t LastMacroUpdateType() const { return macros.LastUpdateType(); }

  std::int64_t Revision() const { return ownRevision + shortcuts.Revision() + macros.Revision(); }
  std::int64_t ContentRevision() const { return Revision() - cooldownRevision; }  // everything but cooldowns
  std::int64_t ItemSetRevision() const { return itemSetRevision; }                // items may have come or gone
  std::int64_t SkillsRevision() const { return skillsRevision; }
  std::int64_t ShortcutsRevision() const { return shortcuts.Revision(); }
  std::int64_t MacroRevision() const { return macros.Revision(); }
  std::int64_t CooldownRevision() const { return cooldownRevision; }
  std::int64_t ItemCooldownRevision() const { return itemCooldownRevision; }  // since the last reset

  bool operator==(const InventorySkillsStore&) const = default;

 private:
  struct AutomaticShot {
    std::int32_t itemId, group;
    bool operator==(const AutomaticShot&) const = default;
  };

  void ItemList(WireReader& reader);
  void InventoryUpdate(WireReader& reader);
  void QuestItemList(WireReader& reader);
  void PublishItems(ItemMap next, bool countAsNewSet);
  void EquipmentList(WireReader& reader);
  void Currency(WireReader& reader);
  void Limits(WireReader& reader);
  void AutoShot(WireReader& reader);
  void SkillList(WireReader& reader);
  void SkillCoolTime(WireReader& reader);
  void ItemReuse(WireReader& reader);
  void BasicActionList(WireReader& reader);

  template <class T>
  static Snapshot<T> Fresh(T value = {}) {
    return std::make_shared<const T>(std::move(value));
  }

  Snapshot<ItemMap> items = Fresh<ItemMap>();
  bool snapshotPending = false;
  Snapshot<EquipmentMap> equipment = Fresh<EquipmentMap>();
  std::int32_t equipmentOwner = 0;
  std::int64_t ostra = 0;
  int occupiedSlots = 0, inventoryLimit = 0, warehouseLimit = 0, dwarvenRecipeLimit = 0, commonRecipeLimit = 0;
  std::vector<AutomaticShot> automaticShots;

  Snapshot<SkillMap> skills = Fresh<SkillMap>();
  std::int32_t lastLearnedSkillId = 0;
  Snapshot<std::vector<SkillCooldown>> cooldowns = Fresh<std::vector<SkillCooldown>>();
  std::optional<ItemCooldown> lastItemCooldown;
  Snapshot<std::vector<std::int32_t>> basicActions = Fresh<std::vector<std::int32_t>>();
  std::vector<std::int32_t> sortedBasicActions;
  bool hasBasicActionList = false;

  ShortcutBar shortcuts;
  MacroList macros;

  std::int64_t ownRevision = 0;  // without the shortcuts and the macros, which count their own
  std::int64_t itemSetRevision = 0, skillsRevision = 0, cooldownRevision = 0, itemCooldownRevision = 0;
};

}  // namespace orvessa
