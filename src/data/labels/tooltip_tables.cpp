/*
 * Reads the built-in tooltip tables and answers look-ups by id. Texts and capsules are split into
 * shards by id range, so a look-up reads just the shard it needs. Each instance keeps a few recent
 * text shards and every capsule shard it has read, while enchantment steps and armour sets come
 * from tables shared through SharedTable. The Fields functions map the JSON names to the
 * structures.
 */
#include "data/labels/tooltip_tables.h"

#include <algorithm>
#include <unordered_map>

#include "data/languages/localized_resource.h"
#include "data/tables/built_in_table.h"
#include "data/tables/item_grade.h"
#include "runtime/format.h"
#include "runtime/text.h"

namespace orvessa {

void Fields(auto& json, ArmorSet& set) {
  // This order defines what each index of pieces means, and the tooltip's slot names depend on it.
  constexpr std::string_view Slots[] = {"chest", "legs", "head", "gloves", "feet"};
  for (std::size_t slot = 0; slot < set.pieces.size(); ++slot) json(Slots[slot], set.pieces[slot]);
  json("shield", set.shield);
  json("skill", set.skill);
  json("shieldSkill", set.shieldSkill);
  json("enchant6", set.enchant6);
  json("minPieces", set.minPieces);
  json("levels", set.levels);
}

namespace {

constexpr std::size_t KeptShards = 8;
constexpr int IdsPerShard = 256, IdsPerCapsuleShard = 4096;

struct StoredEntry {
  // The text is an index into the texts of the shard, so rows can share one string. ReadShard
  // replaces it with the string itself.
  int id = 0, level = 0, sublevel = 0, text = 0;
  TooltipEntry entry;
};
void Fields(auto& json, StoredEntry& row) {
  json("id", row.id);
  json("level", row.level);
  json("sublevel", row.sublevel);
  json("text", row.text);
  json("parameters", row.entry.parameters);
  json("skills", row.entry.skills);
  json("oncrit", row.entry.oncrit);
  json("oncritChance", row.entry.oncritChance);
  json("oncast", row.entry.oncast);
  json("oncastChance", row.entry.oncastChance);
  json("enchant4", row.entry.enchant4);
}

struct StoredShard {
  std::vector<std::string> texts;
  std::vector<StoredEntry> entries;
};
void Fields(auto& json, StoredShard& shard) {
  json("texts", shard.texts);
  json("entries", shard.entries);
}

struct Numbers {
  std::vector<int> items;
};
void Fields(auto& json, Numbers& numbers) { json("items", numbers.items); }

struct ArmorSets {
  std::vector<ArmorSet> sets;
};
void Fields(auto& json, ArmorSets& table) { json("sets", table.sets); }

std::unordered_map<int, std::array<int, 4>> ReadEnchantSteps() {
  std::unordered_map<int, std::array<int, 4>> steps;
  const auto table = ReadTableOrEmpty<Numbers>("Mobile/Tooltips/enchant");
  // Each row is an item id followed by its four steps, in the order of `stat`. A later row for the
  // same id replaces the earlier one.
  for (const auto row : RowsOf<5>(table.items)) steps[row[0]] = {row[1], row[2], row[3], row[4]};
  return steps;
}

struct SetIndex {
  std::vector<ArmorSet> sets;
  std::unordered_map<int, std::vector<std::size_t>> byItem;
};

SetIndex ReadSets() {
  SetIndex index{ReadTableOrEmpty<ArmorSets>("Mobile/Tooltips/armorsets").sets, {}};
  for (std::size_t at = 0; at < index.sets.size(); ++at) {
    const auto enter = [&](const std::vector<int>& items) {
      for (const int item : items)
        if (auto& places = index.byItem[item]; places.empty() || places.back() != at) places.push_back(at);
    };
    std::ranges::for_each(index.sets[at].pieces, enter);
    enter(index.sets[at].shield);
  }
  return index;
}

// Each capsule consists of its id, a count, and that many groups of four numbers.
std::map<int, std::vector<CapsuleContent>> ReadCapsules(int shard) {
  constexpr std::size_t Head = 2, Group = 4;
  const auto table = ReadTableOrEmpty<Numbers>(Format(Culture::Invariant(), "Mobile/Tooltips/capsules-{0:D3}", shard));
  std::map<int, std::vector<CapsuleContent>> capsules;
  std::span<const int> rest = table.items;
  // Stops at the first capsule whose groups would not fit in the remaining numbers, and keeps
  // those before it. The test for a negative count must come before the multiplication, which is
  // unsigned. For 500, 1, 57, 10, 20, 10000 the count needs 4 numbers and 4 remain, so capsule 500
  // holds 10 to 20 of item 57.
  while (rest.size() >= Head && rest[1] >= 0 && rest[1] * Group <= rest.size() - Head) {
    std::vector<CapsuleContent>& contents = capsules[rest[0]] = {};
    const int count = rest[1];
    for (rest = rest.subspan(Head); std::ssize(contents) < count; rest = rest.subspan(Group))
      contents.push_back({rest[0], rest[1], rest[2], rest[3]});
  }
  return capsules;
}

}  // namespace

TooltipTables::Shard TooltipTables::ReadShard(std::string name) {
  // A missing table gives an empty shard, which is kept like the others, so the file is not sought
  // at every look-up.
  StoredShard stored = ReadTable<StoredShard>(name).value_or(StoredShard{});
  Shard shard{std::move(name), {}};
  for (StoredEntry& row : stored.entries) {
    // Skips a row whose text index lies outside the shard. Of rows with the same key, the first is
    // kept.
    if (row.text < 0 || row.text >= std::ssize(stored.texts)) continue;
    row.entry.text = stored.texts[row.text];
    shard.entries.try_emplace({row.id, row.level, row.sublevel}, std::move(row.entry));
  }
  return shard;
}

// Id 1000 lies in shard 1000 / 256 = 3. The name includes the language variant, so after a change
// of language other shards are read. The entry is returned as a copy and therefore outlives its
// shard.
std::optional<TooltipEntry> TooltipTables::LocalEntry(std::string_view kind, int id, int level, int sublevel) {
  const std::string name = LocalizedResource(ShardName("Mobile/Tooltips/", kind, id / IdsPerShard));
  auto shard = std::ranges::find(shards, name, &Shard::name);
  if (shard == shards.end()) {
    shards.push_back(ReadShard(name));
    // The shard read longest ago goes first, however recently it was used. Adding and removing
    // invalidate the iterator, so it is set again to the new last shard.
    if (shards.size() > KeptShards) shards.pop_front();
    shard = shards.end() - 1;
  }
  const TooltipEntry* entry = FindRow(shard->entries, std::array{id, level, sublevel});
  return entry ? std::optional(*entry) : std::nullopt;
}

std::span<const CapsuleContent> TooltipTables::CapsuleOf(int itemId) {
  if (itemId < 1) return {};
  // Reads each shard once, even if it turns out empty. Shards are not removed, so the returned
  // span stays valid as long as this object.
  const auto [shard, fresh] = capsules.try_emplace(itemId / IdsPerCapsuleShard);
  if (fresh) shard->second = ReadCapsules(shard->first);
  const auto* contents = FindRow(shard->second, itemId);
  return contents ? std::span(*contents) : std::span<const CapsuleContent>();
}

int TooltipTables::EnchantStep(int itemId, int stat) {
  const auto* steps = FindRow(SharedTable<ReadEnchantSteps>(), itemId);
  // An item without a row has no step. For one with a row, a `stat` outside 0 to 3 throws
  // std::out_of_range.
  return steps ? steps->at(stat) : 0;
}

std::int64_t TooltipTables::EnchantBonus(int itemId, int stat, int enchant) {
  constexpr int FirstDefence = 2;
  // Stats 0 and 1 are attacks and 2 and 3 defences, which EnchantSteps is told by its second
  // argument.
  return EnchantStep(itemId, stat) * EnchantSteps(enchant, stat < FirstDefence);
}

std::vector<const ArmorSet*> TooltipTables::SetsOf(int itemId) {
  const SetIndex& index = SharedTable<ReadSets>();
  std::vector<const ArmorSet*> sets;
  // The pointers lead into the shared index; the caller does not own the sets.
  if (const auto* places = FindRow(index.byItem, itemId))
    for (const std::size_t at : *places) sets.push_back(&index.sets[at]);
  return sets;
}

// "1204-2;1059" gives skill 1204 at level 2 and skill 1059 at level 1. Entries without a positive
// id are dropped, and a level that is missing, unreadable or below 1 becomes 1.
std::vector<TooltipTables::SkillLevel> TooltipTables::SkillList(std::string_view value) {
  std::vector<SkillLevel> skills;
  for (const std::string_view entry : Split(value, ';')) {
    const std::vector<std::string_view> parts = Split(Trim(entry), '-');
    const int id = ParseDigits<int>(parts[0]).value_or(0);
    const int level = parts.size() > 1 ? ParseDigits<int>(parts[1]).value_or(1) : 1;
    if (id > 0) skills.push_back({id, std::max(level, 1)});
  }
  return skills;
}

}  // namespace orvessa
