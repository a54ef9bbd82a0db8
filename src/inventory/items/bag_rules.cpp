/*
 * Decides which tab an item belongs to, what may be done with it, how its count is shortened and
 * which item fills a place on the paper doll. The item rules combine the item's own fields with
 * the static catalogs. A position index is turned into its description by At, and Equipped then
 * looks for the worn item, first by the slots the server sent and then by body part. Shown builds
 * on both to hide places that nothing has opened yet.
 */
#include "inventory/items/bag_rules.h"

#include <algorithm>

#include "data/tables/augment_catalog.h"
#include "data/tables/item_tables.h"
#include "protocol/localization.h"
#include "runtime/culture.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

constexpr int BraceletRight = 15, BraceletLeft = 16, Brooch = 18;
constexpr int FirstAgathion = 20, FirstTalisman = 25, FirstStone = 31;
constexpr std::string_view Jewel = "equip-jewel";

// The index is the position used by Page and At. A mask may hold several bits, and one common bit
// is enough for a match: an item with 0x8000 fits both the body (0x8400) and the legs (0x8800).
// Earrings and rings have mask 0, so they can be found only through the server's slots.
constexpr EquipmentPosition Positions[FirstAgathion] = {
    {L::N("Голова"), 0, 6, 0x40, "equip-head"},
    {L::N("Оружие"), 0, 7, 0x4080, "equip-weapon"},
    {L::N("Доспех"), 0, 10, 0x8400, "equip-body"},
    {L::N("Левая рука"), 0, 8, 0x100, "equip-shield"},
    {L::N("Перчатки"), 0, 9, 0x200, "equip-gloves"},
    {L::N("Ноги"), 0, 11, 0x8800, "equip-legs"},
    {L::N("Обувь"), 0, 12, 0x1000, "equip-boots"},
    {L::N("Плащ"), 0, 13, 0x2000, "equip-cape"},
    {L::N("Волосы"), 0, 15, 0x840000, "equip-face"},
    {L::N("Лицо"), 0, 16, 0x10000, "equip-face"},
    {L::N("Ожерелье"), 0, 3, 0x8, Jewel},
    {L::N("Серьга П"), 0, 1, 0, Jewel},
    {L::N("Серьга Л"), 0, 2, 0, Jewel},
    {L::N("Кольцо П"), 0, 4, 0, Jewel},
    {L::N("Кольцо Л"), 0, 5, 0, Jewel},
    {L::N("Браслет П"), 0, 17, 0x100000, Jewel},
    {L::N("Браслет Л"), 0, 18, 0x200000, Jewel},
    {L::N("Пояс"), 0, 30, 0x10000000, "equip-belt"},
    {L::N("Брошь"), 0, 31, 0x20000000, Jewel},
    {L::N("Рубашка"), 0, 0, 0x1, "equip-body"},
};

}  // namespace

// The order of the tests matters: an item of the quest type that has a body part counts as
// equipment, and a supply is never tested as a resource.
BagTab BagCategory(const InventoryItem& item) {
  if (item.type < InventoryItem::QuestItemType || item.bodyPart != 0) return BagEquipment;
  if (item.type == InventoryItem::QuestItemType) return BagQuests;
  if (ItemCategoryCatalog::IsSupply(item.itemId)) return BagSupplies;
  return ItemCategoryCatalog::IsResource(item.itemId) ? BagResources : BagOther;
}

bool InBagTab(const InventoryItem& item, BagTab tab) {
  if (item.equipped) return false;
  // This tab cuts across the others, so an item listed here also appears under its own category.
  if (tab == BagCrystallize) return item.count >= 1 && CrystallizeCatalog::Find(item.itemId);
  return tab == BagAll ? BagCategory(item) != BagQuests : BagCategory(item) == tab;
}

std::vector<Snapshot<InventoryItem>> SortedItems(const InventorySkillsStore& bag) {
  std::vector<Snapshot<InventoryItem>> rows;
  for (const auto& [id, item] : *bag.Items()) rows.push_back(item);
  // False sorts before true, hence the negation to bring worn items to the front. The object id
  // separates copies of the same item and so keeps their order stable between rebuilds.
  std::ranges::sort(rows, {},
                    [](const auto& item) { return std::tuple(!item->equipped, item->itemId, item->objectId); });
  return rows;
}

int CrystallizeLevel(const InventorySkillsStore& bag) {
  const KnownSkill* skill = bag.FindSkill(CrystallizeCatalog::SkillId);
  return skill ? skill->level : 0;
}

// An augmented item cannot be dropped, whatever its rules say, but this does not stop it from
// being destroyed.
bool ItemDroppable(const InventoryItem& item) {
  return item.augmentation1 == 0 && MobileItemRules::For(item.itemId, item.type).drop;
}

bool ItemDestroyable(const InventoryItem& item) { return MobileItemRules::For(item.itemId, item.type).destroy; }

bool ItemUsable(const InventoryItem& item) {
  if (item.type == InventoryItem::QuestItemType) return false;
  return item.bodyPart != 0 || MobileItemRules::For(item.itemId, item.type).use ||
         AugmentCatalog::FindStone(item.itemId);
}

std::string ShortcutCount(std::int64_t count) {
  static constexpr const char* Suffixes[] = {"K", "M", "B"};
  return ShortAmount(count, 1000, Suffixes);
}

std::string ShortCount(std::int64_t count) {
  static constexpr const char* Suffixes[] = {L::N("к"), L::N("м"), L::N("млрд"), L::N("трлн"), L::N("квдр")};
  if (count < 1000) return Concat(count);
  double value = double(count) / 1000;
  std::size_t power = 0;
  // Steps up at 999.5 because the format without decimals would round it to 1000: 999500 becomes
  // "1м" and not "1000к". The last suffix has no successor, so larger values simply grow in front
  // of it.
  for (; value >= 999.5 && power + 1 < std::size(Suffixes); ++power) value /= 1000;
  return Culture::Current().Number(value, value < 9.95 ? "0.#" : "0") + L::T(Suffixes[power]);
}

// Positions from 20 on are computed: position 25 is talisman 1 in slot 24, and position 31 is
// stone 1 in slot 32. The offsets differ because slots 30 and 31 belong to the belt and the
// brooch. Lower positions index the table, so Gap must not be passed.
EquipmentPosition EquipmentPosition::At(int position) {
  if (position >= FirstStone) return {L::N("Камень"), position - FirstStone + 1, position + 1, 0, Jewel, Brooch};
  if (position >= FirstTalisman)
    return {L::N("Талисман"), position - FirstTalisman + 1, position - 1, 0, Jewel, BraceletRight};
  if (position >= FirstAgathion)
    return {L::N("Агатион"), position - FirstAgathion + 1, position - 1, 0, Jewel, BraceletLeft};
  return Positions[position];
}

std::span<const int> EquipmentPosition::Page(int page) {
  static constexpr int Armor[] = {9, 0, 8, 4, 2, 6, 7, 5, 17, Gap, 1, 3, Gap};
  static constexpr int Jewels[] = {11, 12, 19, 13, 14, 10, 15, 16, 18};
  static constexpr int Special[] = {20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 34, 35, 36};
  const std::span<const int> pages[] = {Armor, Jewels, Special};
  return pages[page];
}

std::string EquipmentPosition::Label() const { return number ? Concat(L::T(label), ' ', number) : L::T(label); }

const InventoryItem* EquipmentPosition::Equipped(const InventorySkillsStore& bag, std::int32_t playerId) const {
  // The slots are used only if they belong to this player. If they yield no item from the bag, the
  // search by body part below takes over.
  const EquippedSlot* told = playerId != 0 && bag.EquipmentOwner() == playerId ? bag.Equipment()->Find(slot) : nullptr;
  if (const InventoryItem* item = told ? bag.FindItem(told->objectId) : nullptr) return item;
  const InventoryItem* first = nullptr;
  for (const auto& [id, item] : *bag.Items()) {
    if (!item->equipped || (item->bodyPart & bodyMask) == 0) continue;
    // Of several matching items the lowest item id wins, then the lowest object id, so the choice
    // does not depend on the order of the container.
    if (!first || std::pair(item->itemId, id) < std::pair(first->itemId, first->objectId)) first = item.get();
  }
  return first;
}

bool EquipmentPosition::Shown(const InventorySkillsStore& bag, std::int32_t playerId) const {
  // A worn item keeps its place visible even without its holder. Gap is tested first, since At
  // cannot take it.
  return holder == Gap || Equipped(bag, playerId) || At(holder).Equipped(bag, playerId);
}

}  // namespace orvessa
