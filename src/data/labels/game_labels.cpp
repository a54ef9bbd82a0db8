/*
 * Names items and skills in steps: the catalog's record, then the bundled labels, then a word with
 * the number. Bundled labels are read one shard at a time on first use and kept until the content
 * language changes.
 */
#include "data/labels/game_labels.h"

#include "data/catalog/display_data_provider.h"
#include "data/labels/item_title_text.h"
#include "data/languages/localized_resource.h"
#include "data/tables/built_in_table.h"
#include "protocol/localization.h"

namespace orvessa {
namespace {

constexpr int IdsPerShard = 1024;

struct Entry {
  int id = 0, level = 0, sublevel = 0;
  std::string name, add;
};
void Fields(auto& json, Entry& entry) {
  json("id", entry.id);
  json("level", entry.level);
  json("sublevel", entry.sublevel);
  json("name", entry.name);
  json("add", entry.add);
}

struct Payload {
  std::vector<Entry> entries;
};
void Fields(auto& json, Payload& payload) { json("entries", payload.entries); }

}  // namespace

GameLabel MobileGameLabels::TryItem(int id) {
  const LabelAnswer answer = MobileDisplayOverlay::FindLabel("item", id);
  std::string name = answer.record && !answer.record->name.empty() ? answer.record->name : BundledItem(id);
  // Whether the name is final depends on the catalog's answer alone, so a bundled name or a
  // numbered one can also be provisional.
  return {name.empty() ? Concat(L::T("Предмет #"), id) : std::move(name), answer.IsFinal()};
}

std::string MobileGameLabels::ItemAdditional(int id) {
  // Bundled text is used only while there is no overlay. With one, a missing record gives an empty
  // text, unlike the names, which still fall back.
  if (!MobileDisplayOverlay::Current()) return Bundled("item", id, 0, 0).additional;
  const LabelAnswer answer = MobileDisplayOverlay::FindLabel("item", id);
  return answer.record ? answer.record->additionalName : std::string();
}

std::string MobileGameLabels::ItemTitle(int id, int enchant) {
  return ItemTitle(id, enchant >= 1 ? Concat(Item(id), " +", enchant) : Item(id));
}

std::string MobileGameLabels::ItemTitle(int id, std::string_view name) {
  return ItemTitleText::Compose(name, ItemAdditional(id));
}

GameLabel MobileGameLabels::TrySkill(int id, int level, int sublevel) {
  const LabelAnswer answer = MobileDisplayOverlay::FindLabel("skill", id, level, sublevel);
  std::string name =
      answer.record && !answer.record->name.empty() ? answer.record->name : BundledSkill(id, level, sublevel);
  return {name.empty() ? Concat(L::T("Навык #"), id) : std::move(name), answer.IsFinal()};
}

std::string MobileGameLabels::BundledSkill(int id, int level, int sublevel) {
  // Tries the exact rank, then the level without its sublevel, then the entry without a level: for
  // level 5, sublevel 2 these are (5, 2), (5, 0) and (0, 0).
  for (const auto& [rank, step] : {std::pair(level, sublevel), {level, 0}, {0, 0}})
    if (const std::string& name = Bundled("skill", id, rank, step).name; !name.empty()) return name;
  return {};
}

// The result refers into `bundled`, so it is valid only until a change of language clears the map.
// Keys hold `kind` as a view; pass a text that outlives the maps, as the literals here do.
const MobileGameLabels::Names& MobileGameLabels::Bundled(std::string_view kind, int id, int level, int sublevel) {
  static const Names none;
  if (std::exchange(locale, LocalizationService::ContentLocale()) != LocalizationService::ContentLocale()) {
    loaded.clear();
    bundled.clear();
  }
  // The shard is recorded before it is read, so a missing table is not looked for on each call. Id
  // 2500 belongs to shard 2.
  if (loaded.emplace(kind, id / IdsPerShard).second) Load(kind, id / IdsPerShard);
  const Names* names = FindRow(bundled, std::tuple(kind, id, level, sublevel));
  return names ? *names : none;
}

void MobileGameLabels::Load(std::string_view kind, int shard) {
  const auto payload = ReadTable<Payload>(LocalizedResource(ShardName("Mobile/Labels/", kind, shard)));
  if (!payload) return;
  const bool levelled = kind == "skill";
  for (const Entry& entry : payload->entries) {
    if (entry.name.empty()) continue;
    // Kinds other than "skill" are stored under level 0 and sublevel 0, the key with which items
    // are looked up. A later duplicate replaces an earlier one.
    bundled[{kind, entry.id, levelled ? entry.level : 0, levelled ? entry.sublevel : 0}] = {
        Replace(entry.name, "%%", "%"), entry.add};
  }
}

}  // namespace orvessa
