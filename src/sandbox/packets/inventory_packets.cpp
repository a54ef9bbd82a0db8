/*
 * Builds the packets for items, equipment, skills, shortcuts, macros, the board and automatic
 * play. The helpers above the public functions write the records that several packets share, and
 * the functions add the opcode, the counts and whatever differs. Item records are first made as a
 * separate block of bytes, which is then placed inside a larger packet. No state is held, so each
 * packet reflects only its arguments.
 */
#include "sandbox/packets/inventory_packets.h"

#include "runtime/text.h"
#include "sandbox/packets/packet_fields.h"
#include "state/inventory/inventory_opcodes.h"
#include "state/inventory/inventory_skills_store.h"

namespace orvessa::packets {

namespace {

constexpr std::int32_t OwnedByCharacter = 1;

void WriteItem(WireWriter& w, const InventoryItem& item) {
  // The first field tells whether the three augmentation numbers follow at the end of the record.
  // One non-zero number is enough: 0, 5, 0 sets the flag and writes all three, while 0, 0, 0
  // writes none.
  const bool augmented = item.augmentation1 || item.augmentation2 || item.augmentation3;
  w.H(augmented).D(item.objectId).D(item.itemId).C(item.location).Q(item.count).C(item.type).C(item.customType);
  w.H(item.equipped).Q(item.bodyPart).H(item.enchant).D(item.manaMinutes).C(0).D(item.remainingSeconds).C(1).H(0);
  if (augmented) w.D(item.augmentation1).D(item.augmentation2).D(item.augmentation3);
}

// Writes the fields that the list and the registration have in common.
void WriteShortcut(WireWriter& w, const KnownShortcut& s) {
  w.D(static_cast<std::int32_t>(s.kind)).D(s.index).C(s.autoUse).D(s.id);
  if (s.kind == ShortcutKind::Skill) w.H(s.level).H(s.subLevel).D(s.reuseGroup).C(0);
  // An item gets its enabled flag below, in the middle of its own fields. The other kinds stop
  // here, and the caller must add what follows.
  if (s.kind != ShortcutKind::Item) return;
  w.D(s.enabled).D(s.reuseGroup).D(0).D(0).D(s.augmentation1).D(s.augmentation2).D(s.augmentation3).D(s.visualItemId);
}

// Returns the writer and not the bytes, so that WithMacro can append a body to it.
WireWriter MacroHeader(MacroList::UpdateType type, std::int32_t id, int count, bool hasBody) {
  return Begin(InventoryOpcode::MacroList).C(type).D(id).C(count).C(hasBody);
}

// Takes the writer by value, so MacroSnapshot can pass one header for many macros and each packet
// grows from its own copy.
Bytes WithMacro(WireWriter w, const GameMacro& macro) {
  w.D(macro.id).S(macro.name).S(macro.description).S(macro.acronym).D(macro.icon).C(macro.commands.size());
  int entry = 0;
  // Commands are numbered from 1, as the counter is raised before it is written: three commands
  // get 1, 2 and 3.
  for (const MacroCommand& line : macro.commands) w.C(++entry).C(line.type).D(line.data1).C(line.data2).S(line.text);
  return w.Bytes();
}

}  // namespace

// Writes neither an opcode nor a count, because the callers place the count differently. An empty
// list gives empty bytes.
Bytes ItemRecords(const std::vector<InventoryItem>& items) {
  WireWriter w;
  for (const InventoryItem& item : items) WriteItem(w, item);
  return w.Bytes();
}

Bytes ItemChanges(const std::vector<ChangedItem>& changes) {
  WireWriter w;
  w.C(0).D(0).D(changes.size());
  // The change's kind is written while the argument is evaluated, so it stands in front of the
  // item's record.
  for (const ChangedItem& change : changes) WriteItem(w.H(change.kind), change.item);
  return w.Bytes();
}

// The 1 marks the announcement, which has only the total; ItemList sends 2 under the same opcode,
// followed by the records.
Bytes ItemListStart(int total) { return Begin(InventoryOpcode::ItemList).C(1).D(0).D(total).H(0).Bytes(); }

Bytes ItemList(const std::vector<InventoryItem>& items) {
  return Begin(InventoryOpcode::ItemList).C(2).D(items.size()).D(items.size()).B(ItemRecords(items)).H(0).Bytes();
}

Bytes QuestItemList(const std::vector<InventoryItem>& items) {
  return Begin(InventoryOpcode::QuestItemList).C(2).D(items.size()).D(items.size()).B(ItemRecords(items)).H(0).Bytes();
}

Bytes InventoryUpdate(const std::vector<ChangedItem>& changes) {
  return Begin(InventoryOpcode::InventoryUpdate).B(ItemChanges(changes)).Bytes();
}

Bytes Equipment(std::int32_t ownerId, const std::vector<EquippedSlot>& worn) {
  // Puts the worn items in place by index, so the packet has one record for each slot in index
  // order, whatever the order of `worn`. If two entries name the same slot, the later one wins.
  std::array<EquippedSlot, InventorySkillsStore::EquipmentSlots> slots;
  // at() throws std::out_of_range for an index beyond the last slot, before any packet is made.
  for (const EquippedSlot& slot : worn) slots.at(slot.index) = slot;
  WireWriter w = Begin(InventoryOpcode::Equipment);
  // The mask does not depend on `worn`, because an empty slot gets a record too.
  w.D(ownerId).H(slots.size()).D(-1).H(-1).C(-1).C(0xF0);  // a bit for each slot
  for (const EquippedSlot& s : slots) {
    // Each record opens with its declared size, so a change to its fields also needs a change to
    // EquipmentRecordSize.
    w.H(InventorySkillsStore::EquipmentRecordSize).D(s.objectId).D(s.displayItemId);
    w.D(s.augmentation1).D(s.augmentation2).D(s.augmentation3).D(s.visualItemId);
  }
  return w.Bytes();
}

Bytes Currency(std::int64_t amount, int occupiedSlots) {
  return Begin(InventoryOpcode::Currency).Q(amount).H(occupiedSlots).Bytes();
}

Bytes InventoryLimits(std::int32_t inventory, std::int32_t warehouse, std::int32_t dwarvenRecipes,
                      std::int32_t commonRecipes, std::int32_t sellStore, std::int32_t buyStore) {
  // The order on the wire differs from that of the parameters: the two store limits go before the
  // two recipe limits.
  return Words(InventoryOpcode::InventoryLimits,
               {inventory, warehouse, 0, sellStore, buyStore, dwarvenRecipes, commonRecipes, 0, 0, 0, 0, 0});
}

Bytes AutoShot(std::int32_t itemId, bool enabled, std::int32_t group) {
  return Words(InventoryOpcode::AutoShot, {itemId, enabled, group});
}

Bytes ItemReuse(const ItemCooldown& c) {
  return Words(InventoryOpcode::ItemReuse, {c.itemId, c.reuseGroup, c.remainingSeconds, c.totalSeconds});
}

Bytes SkillList(const std::vector<KnownSkill>& skills, std::int32_t lastLearnedId) {
  WireWriter w = Begin(InventoryOpcode::SkillList).D(skills.size());
  for (const KnownSkill& s : skills)
    w.D(s.passive).H(s.level).H(s.subLevel).D(s.id).D(s.reuseGroup).C(s.disabled).C(s.enchantable);
  return w.D(lastLearnedId).Bytes();
}

Bytes SkillCooldowns(const std::vector<SkillCooldown>& cooldowns) {
  WireWriter w = Begin(InventoryOpcode::SkillCooldowns).D(cooldowns.size());
  for (const SkillCooldown& c : cooldowns) w.D(c.reuseGroup).D(c.level).D(c.reuseSeconds).D(c.remainingSeconds);
  return w.Bytes();
}

Bytes BasicActions(const std::vector<std::int32_t>& ids) {
  WireWriter w = Begin(InventoryOpcode::BasicActions).D(ids.size());
  for (const std::int32_t id : ids) w.D(id);
  return w.Bytes();
}

Bytes ShortcutList(const std::vector<KnownShortcut>& shortcuts) {
  WireWriter w = Begin(InventoryOpcode::ShortcutList).D(shortcuts.size());
  for (const KnownShortcut& shortcut : shortcuts) {
    WriteShortcut(w, shortcut);
    // WriteShortcut has already written this flag for an item, and a second one would shift the
    // next shortcut.
    if (shortcut.kind != ShortcutKind::Item) w.D(shortcut.enabled);
  }
  return w.Bytes();
}

Bytes ShortcutRegistered(const KnownShortcut& shortcut) {
  WireWriter w = Begin(InventoryOpcode::ShortcutRegistered);
  WriteShortcut(w, shortcut);
  if (shortcut.kind != ShortcutKind::Item) w.D(OwnedByCharacter);
  // A skill also gets the inverse of its flag, which ShortcutList does not send: 0 when enabled, 1
  // when disabled.
  if (shortcut.kind == ShortcutKind::Skill) w.D(!shortcut.enabled).D(0);
  return w.Bytes();
}

Bytes ShortcutDeleted(std::int32_t index) { return Words(InventoryOpcode::ShortcutDeleted, {index, 0}); }

Bytes ShortcutAutoUse(std::int32_t index, bool active) {
  return Begin(InventoryOpcode::ShortcutAutoUse).H(index).C(active).Bytes();
}

std::vector<Bytes> BoardPage(std::string_view html) {
  // IdLength counts the three digits and the '\b' that share the string with the piece, so that
  // the whole stays within MaxStringLength.
  constexpr int Links = 8, IdLength = 4, LongestPiece = WireWriter::MaxStringLength - IdLength;
  std::vector<Bytes> pieces;
  for (const char* id : {"101", "102", "103"}) {
    const std::string_view piece = Cut16(html, LongestPiece);
    // Drops what this packet takes, so the next id goes on from there. A page of one and a half
    // pieces fills 101, ends in 102 and leaves "null" for 103. Text beyond the third piece is not
    // sent.
    html.remove_prefix(piece.size());
    WireWriter writer = Begin(InventoryOpcode::Board);
    writer.C(true);
    for (int link = 0; link < Links; ++link) writer.S("");
    pieces.push_back(writer.S(Concat(id, '\b', piece.empty() ? "null" : piece)).Bytes());
  }
  return pieces;
}

Bytes AutoPlaySettings(const orvessa::AutoPlaySettings& s) {
  WireWriter w = Begin(InventoryOpcode::AutoPlaySettings);
  w.H(s.options).C(s.active).C(s.pickup).H(s.targetMode).C(s.shortRange).D(s.potionPercent).D(s.petPotionPercent);
  return w.C(s.respectfulHunting).C(s.macroIndex).Bytes();
}

std::vector<Bytes> MacroSnapshot(const std::vector<GameMacro>& macros) {
  // The header carries the total, not a position, so with three macros each of the three packets
  // says 3. Without macros it is sent alone, with a count of 0 and no body.
  const WireWriter header = MacroHeader(MacroList::Added, 0, macros.size(), !macros.empty());
  if (macros.empty()) return {header.Bytes()};
  std::vector<Bytes> packets;
  for (const GameMacro& macro : macros) packets.push_back(WithMacro(header, macro));
  return packets;
}

Bytes MacroSaved(const GameMacro& macro, MacroList::UpdateType type) {
  // A saved macro travels alone, so the count is 1 whatever the size of the full list.
  return WithMacro(MacroHeader(type, macro.id, 1, true), macro);
}

Bytes MacroDeleted(std::int32_t id) { return MacroHeader(MacroList::Deleted, id, 0, true).Bytes(); }

}  // namespace orvessa::packets
