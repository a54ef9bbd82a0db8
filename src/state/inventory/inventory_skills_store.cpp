/*
 * Applies server packets about items, equipment, skills and related player data to an in-memory
 * store of immutable snapshots. Apply picks a handler by opcode; the handler does the steps that
 * can throw first, then swaps in its result and raises the revision counters. Keep that order when
 * adding fields, since it is what stops a malformed packet from leaving half an update behind.
 * Item lists and changes go through PublishItems, while shortcuts and macros are handed to objects
 * that count their own revisions.
 */
#include "state/inventory/inventory_skills_store.h"

#include <algorithm>

#include "state/inventory/inventory_fields.h"
#include "state/inventory/inventory_opcodes.h"
#include "state/world/world_requests.h"

namespace orvessa {

namespace {

constexpr int AnnouncementPhase = 1, ItemsPhase = 2;
// A skill record is D, H, H, D, D, C, C: 4 + 2 + 2 + 4 + 4 + 1 + 1 = 18 bytes. A cooldown record
// is four D fields, 16 bytes. Both must change together with the code that reads the records.
constexpr int SkillRecordSize = 18, CooldownRecordSize = 16;
constexpr int MaximumBasicActions = 16381, MaximumSlotLimit = 0xFFFF, MaximumRecipeLimit = 8190;
// Seven full bytes and the upper half of the eighth give 7 * 8 + 4 = 60 set bits, one for each of
// the EquipmentSlots.
constexpr Byte AllEquipmentSlots[] = {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xF0};

// Item records vary in length, so this is only a lower bound; the 2 bytes are the H field that
// ReadItemsToEnd expects after the last record.
bool HoldsItems(const WireReader& reader, int count) {
  return reader.Remaining() >= count * InventoryItem::SmallestRecord + 2;
}

ItemMap ReadItemsToEnd(WireReader& reader, int count) {
  ItemMap items = ReadItemMap(reader, count, DuplicateRecordRule);
  RequireZeroComponent(reader.H());
  reader.End();
  return items;
}

// The loop alone would accept a subset: {1, 2} against {1, 2, 3} passes it and is told apart only
// by the sizes.
bool SameIds(const ItemMap& a, const ItemMap& b) {
  for (const auto& entry : a) {
    if (!b.Contains(entry.first)) return false;
  }
  return a.size() == b.size();
}

KnownSkill ReadSkill(WireReader& reader) {
  KnownSkill skill;
  skill.passive = CheckedBoolean(reader.D());
  skill.level = reader.H();
  skill.subLevel = reader.H();
  skill.id = reader.D();
  skill.reuseGroup = reader.D();
  skill.disabled = CheckedBoolean(reader.C());
  skill.enchantable = CheckedBoolean(reader.C());
  Demand(skill.id >= 1 && skill.level > 0, "Invalid skill");
  return skill;
}

}  // namespace

// An opcode without a case returns false and changes nothing. True means that the handler ran to
// its end without throwing.
bool InventorySkillsStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid OV packet size");
  const int key = PacketKey(packet);
  if (key == WirePacket::ServerExtended) return false;  // too short for a sub-opcode
  WireReader reader = BodyOf(packet);
  // clang-format off
  switch (key) {
    case InventoryOpcode::ItemList: ItemList(reader); break;
    case InventoryOpcode::InventoryUpdate: InventoryUpdate(reader); break;
    case InventoryOpcode::QuestItemList: QuestItemList(reader); break;
    case InventoryOpcode::Equipment: EquipmentList(reader); break;
    case InventoryOpcode::Currency: Currency(reader); break;
    case InventoryOpcode::InventoryLimits: Limits(reader); break;
    case InventoryOpcode::AutoShot: AutoShot(reader); break;
    case InventoryOpcode::SkillList: SkillList(reader); break;
    case InventoryOpcode::SkillCooldowns: SkillCoolTime(reader); break;
    case InventoryOpcode::ItemReuse: ItemReuse(reader); break;
    case InventoryOpcode::BasicActions: BasicActionList(reader); break;
    case InventoryOpcode::ShortcutList: shortcuts.ApplyList(reader); break;
    case InventoryOpcode::ShortcutRegistered: shortcuts.ApplyRegistration(reader); break;
    case InventoryOpcode::ShortcutDeleted: shortcuts.ApplyDeletion(reader); break;
    case InventoryOpcode::ShortcutAutoUse: shortcuts.ApplyAutoUse(reader); break;
    case InventoryOpcode::MacroList: macros.Apply(reader); break;
    default: return false;
  }
  // clang-format on
  return true;
}

// A snapshot comes in two steps: an announcement without items, then the list itself. The items
// held so far stay published in between.
void InventorySkillsStore::ItemList(WireReader& reader) {
  const int phase = reader.C(), count = reader.Count(MaximumItems), total = reader.Count(MaximumItems);
  if (phase == AnnouncementPhase) {
    Demand(count == 0, "Invalid inventory start");
    ReadItemsToEnd(reader, 0);
    snapshotPending = true;
    return;
  }
  // The whole list has to fit in one packet; a part of it, with count below total, is refused
  // rather than merged.
  DemandSupported(phase == ItemsPhase && count == total, "Unsupported inventory snapshot");
  Demand(HoldsItems(reader, count), "Unsupported inventory snapshot");
  ItemMap next = ReadItemsToEnd(reader, count);
  // Quest items have a list of their own.
  for (const auto& [id, item] : *items) {
    // Held quest items would otherwise vanish with each full list. If the list does name the same
    // id, the listed record wins.
    if (item->IsQuestItem() && !next.Contains(id)) next.Set(id, item);
  }
  // A full list counts as a new item set even when its ids equal the old ones. The pending flag
  // falls only after publication, so a list that fails leaves it raised.
  PublishItems(std::move(next), true);
  snapshotPending = false;
}

void InventorySkillsStore::InventoryUpdate(WireReader& reader) {
  RequireZeroComponent(reader.C());
  RequireZeroComponent(reader.D());
  const int count = reader.Count(MaximumItems);
  Demand(reader.Remaining() >= count * ItemChange::SmallestRecord, "Invalid inventory update length");
  // The changes are worked out on a separate map that starts from the current items, so holders of
  // the published snapshot don't see them.
  ItemMap next = ReadChangedItems(reader, count, *items, "Invalid inventory change");
  reader.End();
  PublishItems(std::move(next), false);
}

// Unlike in ItemList, both phases may carry items here, and each replaces the held quest items.
// The phases differ in the field before the count: zero in the first, the total in the second.
void InventorySkillsStore::QuestItemList(WireReader& reader) {
  const int phase = reader.C();
  DemandSupported(phase == AnnouncementPhase || phase == ItemsPhase, "Unsupported quest inventory");
  if (phase == AnnouncementPhase) {
    RequireZeroComponent(reader.H());
  } else {
    reader.Count(MaximumItems);  // the total
  }
  const int count = reader.Count(MaximumItems);
  Demand(HoldsItems(reader, count), "Invalid quest inventory length");
  const ItemMap listed = ReadItemsToEnd(reader, count);
  ItemMap next;
  for (const auto& [id, item] : *items) {
    // Held quest items are not copied, so one that the list omits is gone afterwards. A held
    // ordinary item whose id is listed gives way to the listed record.
    if (!item->IsQuestItem() && !listed.Contains(id)) next.Set(id, item);
  }
  for (const auto& [id, item] : listed) next.Set(id, item);
  PublishItems(std::move(next), false);
}

void InventorySkillsStore::PublishItems(ItemMap next, bool countAsNewSet) {
  // Needed although each packet's count is limited: a full list plus the quest items carried over
  // can exceed the maximum.
  Demand(next.size() <= MaximumItems, "Inventory exceeds limit");
  // This has to come before items is replaced, because it compares with the old ids. A change of
  // amounts alone raises only ownRevision.
  if (countAsNewSet || !SameIds(next, *items)) ++itemSetRevision;
  items = Fresh(std::move(next));
  ++ownRevision;
}

void InventorySkillsStore::EquipmentList(WireReader& reader) {
  const std::int32_t owner = reader.D(), count = reader.H();
  DemandSupported(owner >= 1 && count == EquipmentSlots, "Unsupported equipment snapshot");
  const ByteSpan mask = reader.View(sizeof AllEquipmentSlots);
  DemandSupported(std::equal(mask.begin(), mask.end(), AllEquipmentSlots), "Unsupported equipment mask");
  EquipmentMap next;
  for (int index = 0; index < EquipmentSlots; ++index) {
    // The length includes its own two bytes: 2 + 6 * 4 = 26.
    Demand(reader.H() == EquipmentRecordSize, "Invalid equipment record length");
    // Braces evaluate the reads from left to right, which keeps them in wire order; arguments in
    // parentheses would have no such guarantee. The slot number is the record's position.
    const EquippedSlot slot{index, reader.D(), reader.D(), reader.D(), reader.D(), reader.D(), reader.D()};
    Demand(slot.objectId >= 0 && slot.displayItemId >= 0 && slot.visualItemId >= 0, "Negative equipment identity");
    next.Set(index, slot);
  }
  reader.End();
  equipment = Fresh(std::move(next));
  equipmentOwner = owner;
  ++ownRevision;
}

void InventorySkillsStore::Currency(WireReader& reader) {
  const std::int64_t amount = reader.Q();
  const int slots = reader.H();
  reader.End();
  Demand(amount >= 0, "Invalid currency");
  ostra = amount;
  occupiedSlots = slots;
  ++ownRevision;
}

// Servers send this packet in several lengths.
void InventorySkillsStore::Limits(WireReader& reader) {
  // A body of 4 bytes holds only the inventory limit, and the warehouse limit then becomes 0. The
  // recipe limits need 4 + 4 + 12 + 8 = 28 bytes. What follows is ignored, so there is no call of
  // End here.
  const std::int32_t inventory = reader.D(), warehouse = reader.Remaining() >= 4 ? reader.D() : 0;
  Demand(Between(inventory, 0, MaximumSlotLimit) && Between(warehouse, 0, MaximumSlotLimit), "Invalid inventory limit");
  inventoryLimit = inventory;
  warehouseLimit = warehouse;
  // Cleared first, so that a short packet does not leave the recipe limits of an earlier, longer
  // one. Unlike the slot limits, recipe limits out of range are clamped, not refused.
  dwarvenRecipeLimit = commonRecipeLimit = 0;
  if (reader.Remaining() >= 5 * 4) {
    reader.Skip(3 * 4);
    dwarvenRecipeLimit = std::clamp(reader.D(), 0, MaximumRecipeLimit);
    commonRecipeLimit = std::clamp(reader.D(), 0, MaximumRecipeLimit);
  }
  ++ownRevision;
}

void InventorySkillsStore::AutoShot(WireReader& reader) {
  const std::int32_t itemId = reader.D();
  const bool enabled = CheckedBoolean(reader.D());
  const std::int32_t group = reader.D();
  reader.End();
  Demand(itemId >= 0 && Between(group, 0, LastShotGroup), "Invalid automatic shot");
  // Item 0 stands for the whole group.
  std::erase_if(automaticShots,
                [&](const AutomaticShot& shot) { return itemId == 0 ? shot.group == group : shot.itemId == itemId; });
  // Any older entry for the item has just been erased, so an item is listed once and takes the
  // newest group. Item 0 only clears its group and is never stored.
  if (enabled && itemId != 0) automaticShots.push_back({itemId, group});
  ++ownRevision;
}

void InventorySkillsStore::SkillList(WireReader& reader) {
  const int count = reader.Count(MaximumSkills);
  // The 4 extra bytes are the last learned skill's id. Two skills need exactly 2 * 18 + 4 = 40
  // bytes, which makes a call of End unnecessary.
  Demand(reader.Remaining() == count * SkillRecordSize + 4, "Invalid skill list length");
  SkillMap next;
  for (int i = 0; i < count; ++i) {
    const KnownSkill skill = ReadSkill(reader);
    Demand(!next.Contains(skill.id), DuplicateRecordRule);
    next.Set(skill.id, skill);
  }
  const std::int32_t lastLearned = reader.D();
  if (lastLearned != lastLearnedSkillId) ++ownRevision;
  lastLearnedSkillId = lastLearned;
  // A repeated list keeps the old snapshot and skillsRevision, so observers of the skills see no
  // change. A new lastLearnedSkillId has already been counted in ownRevision.
  if (SameRecords(next, *skills)) return;
  skills = Fresh(std::move(next));
  ++skillsRevision;
  ++ownRevision;
}

void InventorySkillsStore::SkillCoolTime(WireReader& reader) {
  const int count = reader.Count(MaximumCooldowns);
  Demand(reader.Remaining() == count * CooldownRecordSize, "Invalid skill cooldown length");
  std::vector<SkillCooldown> next(count);
  for (SkillCooldown& cooldown : next) {
    cooldown = {reader.D(), reader.D(), reader.D(), reader.D()};
    Demand(cooldown.level >= 1 && cooldown.reuseSeconds >= 0 && cooldown.remainingSeconds >= 1,
           "Invalid skill cooldown");
  }
  cooldowns = Fresh(std::move(next));
  // Both counters must rise together, because ContentRevision() subtracts this one: 10 - 4 and 11
  // - 5 both give 6, so a cooldown does not look like a change of content.
  ++cooldownRevision;
  ++ownRevision;
}

// Only the latest notice is kept, and itemCooldownRevision lets a reader notice one that repeats
// the same values. A remaining time of 0 is accepted here, unlike in SkillCoolTime.
void InventorySkillsStore::ItemReuse(WireReader& reader) {
  const ItemCooldown cooldown{reader.D(), reader.D(), reader.D(), reader.D()};
  reader.End();
  Demand(cooldown.itemId >= 1 && cooldown.remainingSeconds >= 0 && cooldown.totalSeconds >= 0, "Invalid item cooldown");
  lastItemCooldown = cooldown;
  ++itemCooldownRevision;
  ++cooldownRevision;
  ++ownRevision;
}

void InventorySkillsStore::BasicActionList(WireReader& reader) {
  constexpr const char* Rule = "Invalid basic action identity";
  std::vector<std::int32_t> ids;
  for (int left = reader.Count(MaximumBasicActions); left > 0; --left) {
    ids.push_back(reader.D());
    Demand(Between(ids.back(), 0, ActionRequests::LastActionId), Rule);
  }
  // The published list keeps the server's order; the sorted copy serves the search in
  // IsBasicActionAvailable and brings duplicates together: 7, 3, 7 becomes 3, 7, 7.
  std::vector<std::int32_t> sorted = ids;
  std::sort(sorted.begin(), sorted.end());
  Demand(std::adjacent_find(sorted.begin(), sorted.end()) == sorted.end(), Rule);
  reader.End();
  basicActions = Fresh(std::move(ids));
  sortedBasicActions = std::move(sorted);
  hasBasicActionList = true;
  ++ownRevision;
}

// cooldownRevision is deliberately not zeroed with itemCooldownRevision: it is part of
// ContentRevision(), which would otherwise jump by its old value.
void InventorySkillsStore::Reset() {
  items = Fresh<ItemMap>();
  equipment = Fresh<EquipmentMap>();
  skills = Fresh<SkillMap>();
  cooldowns = Fresh<std::vector<SkillCooldown>>();
  basicActions = Fresh<std::vector<std::int32_t>>();
  sortedBasicActions.clear();
  automaticShots.clear();
  lastItemCooldown.reset();
  snapshotPending = hasBasicActionList = false;
  equipmentOwner = lastLearnedSkillId = occupiedSlots = 0;
  ostra = itemCooldownRevision = 0;
  shortcuts.Reset();
  macros.Reset();
  ++itemSetRevision;
  ++skillsRevision;
  // On a new store ownRevision becomes -1 while Revision() goes from 0 to 1, so ownRevision means
  // little by itself.
  --ownRevision;  // the two resets above have counted this one change twice
}

// The pointer does not own the item. A caller that needs it beyond the next packet must hold the
// Items() snapshot.
const InventoryItem* InventorySkillsStore::FindItem(std::int32_t objectId) const {
  const auto* item = items->Find(objectId);
  return item ? item->get() : nullptr;
}

const KnownShortcut* InventorySkillsStore::FindStill(const KnownShortcut& shortcut) const {
  const KnownShortcut* now = FindShortcut(shortcut.index);
  return now && now->kind == shortcut.kind && now->id == shortcut.id ? now : nullptr;
}

// False for every id until a list has arrived; HasBasicActionList() tells that case from an action
// that is not offered.
bool InventorySkillsStore::IsBasicActionAvailable(std::int32_t id) const {
  return std::binary_search(sortedBasicActions.begin(), sortedBasicActions.end(), id);
}

bool InventorySkillsStore::IsShotAutomatic(std::int32_t itemId) const {
  return std::any_of(automaticShots.begin(), automaticShots.end(),
                     [&](const AutomaticShot& shot) { return shot.itemId == itemId; });
}

std::vector<std::int32_t> InventorySkillsStore::AutomaticShotIds() const {
  std::vector<std::int32_t> ids;
  for (const AutomaticShot& shot : automaticShots) ids.push_back(shot.itemId);
  return ids;
}

}  // namespace orvessa
