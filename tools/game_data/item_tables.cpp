/*
 * Turns the sample game's items, armour sets and recipes into tables of the built-in resources,
 * most of them JSON and one binary. WriteItemTables runs the writers one after another; each
 * collects its rows locally and saves them under paths of its own, so they share nothing but the
 * output folder and their order is free. Most rows go through Numbers, which joins them into one
 * flat list without any mark between them. Adding or moving a column therefore changes the layout
 * for whoever reads the table, and nothing in the file reveals it.
 */
#include <algorithm>
#include <map>

#include "game_data/tables.h"
#include "sample_game/recipes.h"
#include "sample_game/skills.h"

namespace modelling {
namespace {

using namespace sample;

bool IsWeapon(const Item& item) { return item.kind == ItemKind::Weapon; }

// In the three rule lists an item's row is its id twice, whereas the two category lists hold the
// id once. The lists are independent, so one item may stand in several of them.
void WriteRules(const Tables& tables) {
  Numbers noDrop, noDestroy, noUse, supplies, resources;
  for (const Item& item : Items()) {
    // Money other than Ostra is bound: it can be neither dropped nor destroyed. A quest item can't
    // be dropped either, but it isn't entered in no_destroy.
    const bool bound = item.kind == ItemKind::Money && item.id != item::Ostra;
    if (bound || item.kind == ItemKind::Quest) noDrop.Add({item.id, item.id});
    if (bound) noDestroy.Add({item.id, item.id});
    if (!item.IsUsable()) noUse.Add({item.id, item.id});
    if (item.kind == ItemKind::Supply) supplies.Add({item.id});
    if (item.kind == ItemKind::Resource) resources.Add({item.id});
  }
  tables.Save("MobileItemRules", {{"no_drop", noDrop}, {"no_destroy", noDestroy}, {"no_use", noUse}});
  tables.Save("Mobile/Items/categories", {{"schema", 1}, {"supplies", supplies}, {"resources", resources}});
}

void WriteCrystalsAndScrolls(const Tables& tables) {
  constexpr int NoLimit = -1, HighestEnchant = 16, NoBonus = 2;  // enchanted items yield no more than others
  Numbers crystals, targets, scrolls, steps;
  for (const Item& item : Items()) {
    // An item without a grade gets no row in any of the three item lists below.
    if (item.grade == Grade::None) continue;
    const int grade = int(item.grade);
    crystals.Add({item.id, grade, CrystalCount(item), NoBonus});
    targets.Add({item.id, grade, IsWeapon(item), NoLimit});
    // A step is given only for a figure that the item has. A weapon with attack 10 and magic
    // attack 5 but no defence gets its EnchantStep twice and then 0, 0.
    const auto step = [&](int figure) { return figure > 0 ? EnchantStep(item) : 0; };
    steps.Add({item.id, step(item.attack), step(item.magicAttack), step(item.defence), step(item.magicDefence)});
  }
  // The third number is 1 for the two weapon scrolls and 0 for the armour scroll, the counterpart
  // of the IsWeapon column in the targets. The last one caps the enchantment at 16.
  for (const int scroll : {item::WeaponScroll, item::BlessedWeaponScroll, item::ArmorScroll})
    scrolls.Add({scroll, 0, scroll != item::ArmorScroll, true, HighestEnchant});
  tables.Save("Mobile/Items/crystallize", {{"schema", 1}, {"items", crystals}});
  tables.Save("Mobile/Items/enchant-targets", {{"schema", 1}, {"items", targets}, {"scrolls", scrolls}});
  tables.Save("Mobile/Tooltips/enchant", {{"items", steps}});
}

void WriteAugmentation(const Tables& tables) {
  enum Kind { AWeapon, AnArmor, AJewel };
  Numbers targets, fees, stones;
  for (const Item& item : Items()) {
    const MeltingFee fee = MeltingFeeOf(item.grade);
    // A fee of zero Ostra marks a grade that takes no part in augmentation, so its items are left
    // out of the targets.
    if (fee.ostra == 0) continue;
    // The kind is decided by elimination: weapon first, then jewel, and whatever remains counts as
    // armour. A new kind of item whose grade has a fee would be listed as armour unless it gets a
    // case here.
    targets.Add({item.id, int(item.grade),
                 IsWeapon(item)                 ? AWeapon
                 : item.kind == ItemKind::Jewel ? AJewel
                                                : AnArmor,
                 fee.ostra});
  }
  // The grades are listed by hand, apart from the check on the fee above. A grade that gains a fee
  // has to be added here too, or its items become targets without a row in the fees.
  for (const Grade grade : {Grade::C, Grade::B, Grade::A, Grade::S, Grade::R}) {
    const MeltingFee fee = MeltingFeeOf(grade);
    fees.Add({int(grade), CrystalOf(grade), fee.crystals, fee.ostra});
  }
  for (const LifeStoneKind& stone : LifeStoneKinds) stones.Add({stone.itemId, stone.grade, stone.playerLevel});
  tables.Save("Mobile/Augmentation/targets", {{"schema", 1}, {"items", targets}, {"fees", fees}, {"stones", stones}});
}

/// Writes the effects of a life stone's options. Each level of an effect adds the amount of the first level.
void WriteAugmentOptions(const Tables& tables) {
  // The table has 4 blocks, in each of them 13 stats, and for each stat two lists of 10 amounts.
  // The position in a list stands for the level, starting at level 1.
  constexpr int Blocks = 4, Levels = 10, FirstSkillOption = 14'561;
  constexpr std::pair<const char*, int> Stats[] = {
      {"pAtk", 6},      {"mAtk", 5},  {"pDef", 5},  {"mDef", 4},  {"maxHp", 30}, {"maxMp", 20}, {"maxCp", 25},
      {"accCombat", 1}, {"rCrit", 2}, {"rEvas", 1}, {"regHp", 1}, {"regMp", 1},  {"regCp", 1}};
  std::vector<Json> blocks, skills;
  for (int order = 0; order < Blocks; ++order) {
    std::vector<Json> stats;
    for (const auto& [name, step] : Stats) {
      Numbers alone, combined;
      for (int level = 1; level <= Levels; ++level) {
        // Each block starts one step higher than the one before. For pAtk with step 6, level 1 of
        // block 0 gives 6, and level 10 of block 3 gives 6 * 13 = 78.
        alone.Add({step * (level + order)});
        // Half of the amount alone, rounded down but never below 1. 78 becomes 39, while a stat
        // with step 1 at level 1 of block 0 would come to 1 / 2 = 0 and is raised to 1.
        combined.Add({std::max(1, step * (level + order) / 2)});
      }
      stats.push_back(Json::Object({{"name", name}, {"solo", alone}, {"combined", combined}}));
    }
    blocks.push_back(Json::Object({{"order", order}, {"stats", Json::List(stats)}}));
  }
  // The ids count up from 14561 in the order of this list, so moving an entry changes the ids of
  // the options. The first entry is spelled out as a pair because the type of the whole list is
  // deduced from it; the bare braces after it couldn't supply one.
  for (int option = FirstSkillOption;
       const auto& [skill, type] :
       {std::pair(skill::Tailwind, "blue"), {skill::WeaponMastery, "purple"}, {skill::Stun, "red"}})
    skills.push_back(Json::Object(
        {{"id", option++}, {"skillId", int(skill)}, {"skillLevel", 1}, {"description", 0}, {"type", type}}));
  tables.Save("Mobile/Augmentation/options", {{"schema", 1},
                                              {"blocks", Json::List(blocks)},
                                              {"skills", Json::List(skills)},
                                              {"texts", Json::List(std::vector<std::string>{""})}});
}

void WriteSupplies(const Tables& tables) {
  constexpr int AutomaticShot = 1, AutomaticPotion = 2;
  std::vector<Json> entries;
  for (const Item& item : Items()) {
    // The two checks don't exclude each other: a weapon that also restores HP would get two
    // entries with the same id.
    if (IsWeapon(item))
      entries.push_back(Json::Object({{"id", item.id}, {"grade", int(item.grade)}, {"weapon", true}}));
    if (item.restoresHp > 0)
      entries.push_back(Json::Object({{"id", item.id}, {"automatic", AutomaticPotion}, {"potion", true}}));
  }
  // The order of the list assigns the shot groups: soulshots are 0 and spiritshots 1.
  for (int group = 0; const int shot : {item::Soulshot, item::Spiritshot})
    entries.push_back(
        Json::Object({{"id", shot}, {"shot", group++}, {"automatic", AutomaticShot}, {"universal", true}}));
  tables.Save("MobileAutoSupplies", {{"entries", Json::List(entries)}});
}

void WriteSetsAndContents(const Tables& tables) {
  std::vector<Json> sets;
  for (const ArmorSet& set : ArmorSets()) {
    // Each slot is written as a list, although a set of the sample game names a single item for
    // it.
    sets.push_back(Json::Object({{"name", set.name},
                                 {"chest", Json::List({set.chest})},
                                 {"legs", Json::List({set.legs})},
                                 {"gloves", Json::List({set.gloves})},
                                 {"feet", Json::List({set.feet})},
                                 {"skill", set.skill}}));
  }
  tables.Save("Mobile/Tooltips/armorsets", {{"sets", Json::List(sets)}});

  constexpr int IdsPerShard = 4096;
  // A shard comes into being with its first container, so a range of ids without containers yields
  // no file.
  std::map<int, Numbers> shards;
  for (const Item& item : Items()) {
    const auto contents = ContentsOf(item.id);
    if (contents.empty()) continue;
    // Integer division picks the shard: id 4095 falls into shard 0 and id 5000 into shard 1, which
    // is saved as capsules-001.
    Numbers& numbers = shards[item.id / IdsPerShard];
    // Rows here differ in length: the id and the number of contents, then four numbers for each
    // content. A container with two contents takes 2 + 2 * 4 = 10 numbers, and only the count
    // tells where the next container begins.
    numbers.Add({item.id, int(contents.size())});
    for (const ItemAmount& content : contents)
      numbers.Add({content.itemId, content.least, content.most, content.chance});
  }
  for (const auto& [shard, numbers] : shards)
    tables.Save("Mobile/Tooltips/capsules-" + Padded(shard, 3), {{"items", numbers}});
}

void WriteRecipes(const Tables& tables) {
  std::vector<Json> recipes;
  for (const Recipe& recipe : Recipes()) {
    std::vector<Json> materials;
    for (const Material& material : recipe.materials)
      materials.push_back(Json::Object({{"item_id", material.itemId}, {"count", material.count}}));
    recipes.push_back(Json::Object({{"id", recipe.id},
                                    {"recipe_item_id", recipe.recipeItem},
                                    {"product_item_id", recipe.product},
                                    {"level", recipe.level},
                                    {"base_mp_cost", recipe.mp},
                                    {"base_success_rate", recipe.chance},
                                    {"product_count", recipe.count},
                                    {"is_dwarven", recipe.dwarven},
                                    {"materials", Json::List(materials)}}));
  }
  // The reader knows its table by these.
  const std::string source = "game/data/economy/recipes.xml";
  // The size and the hash are taken from the text of the path and not from a file of that name, so
  // source_bytes is 29.
  tables.Save("MobileRecipes/catalog", {{"schema_version", 1},
                                        {"kind", "quorrel-base-recipe-definitions-v1"},
                                        {"source", source},
                                        {"source_bytes", int(source.size())},
                                        {"source_sha256", Sha256(source)},
                                        {"recipes", Json::List(recipes)}});
}

void WriteHandness(const Tables& tables) {
  // Weapon families in the order of their codes.
  constexpr std::string_view Families[] = {"", "1HS", "2HS", "Dual", "Pole", "Bow", "FishingRod", "Fist"};
  Numbers rows;
  // The last number is the position of the family in the list above, for example 5 for a bow. For
  // a family that isn't listed the search ends behind the last entry and gives 8.
  for (const Item& item : Items())
    if (IsWeapon(item)) rows.Add({item.id, item.id, int(std::ranges::find(Families, item.family) - Families)});
  // The count is worked out before the header is inserted, so it covers the weapons alone: 6
  // numbers make 2 rows.
  rows.insert(rows.begin(), {1, int(rows.size() / 3)});  // the version and the count
  std::string file = "OVWH";
  // Writes each number as four bytes with the lowest first, whatever the byte order of the
  // machine: 258 becomes 2, 1, 0, 0. Two weapons make a file of 4 + 8 * 4 = 36 bytes.
  for (const int number : rows)
    for (int shift = 0; shift < 32; shift += 8) file += char(number >> shift);
  // Tables::Save would add ".json" and expects JSON members, so the binary file is saved directly.
  SaveFile(tables.folder / "WeaponPoses/handness.bytes", file);
}

}  // namespace

void WriteItemTables(const Tables& tables) {
  WriteRules(tables);
  WriteCrystalsAndScrolls(tables);
  WriteAugmentation(tables);
  WriteAugmentOptions(tables);
  WriteSupplies(tables);
  WriteSetsAndContents(tables);
  WriteRecipes(tables);
  WriteHandness(tables);
}

}  // namespace modelling
