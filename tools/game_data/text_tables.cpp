/*
 * Writes the tables that consist mainly of text: names and descriptions of items and skills, stat
 * lines, system messages and class names. Large tables go through Sharded, which collects entries
 * by id and writes one file per range of ids when Save is called, so whatever is added after Save
 * is missing from the files. WriteTextTables writes the fallback texts and messages once per
 * language. Stats and classes are written a single time, because their files don't depend on the
 * language.
 */
#include <map>

#include "game_data/tables.h"
#include "sample_game/classes.h"
#include "sample_game/messages.h"

namespace modelling {
namespace {

using namespace sample;

/// A table that is cut into files by its ids.
class Sharded {
 public:
  Sharded(std::string path, int idsPerShard) : path(std::move(path)), idsPerShard(idsPerShard) {}

  // The id is added as the last member, so callers leave it out of the entry. Integer division
  // finds the shard: with 256 ids per shard, id 1500 goes to shard 5. Several entries may share an
  // id, as the levels of a skill do.
  void Add(int id, Json::Members entry) {
    entry.emplace_back("id", id);
    shards[id / idsPerShard].entries.push_back(Json::Object(entry));
  }
  /// An entry that points to a text of its shard.
  void Add(int id, const std::string& text, Json::Members entry) {
    // A text is compared only with the last one of its shard. Texts A, A, B, A are stored as A, B,
    // A, and their entries point to 0, 0, 1 and 2. This suits the levels of a skill, which follow
    // each other with the same description.
    std::vector<std::string>& texts = shards[id / idsPerShard].texts;
    if (texts.empty() || texts.back() != text) texts.push_back(text);
    entry.emplace_back("text", texts.size() - 1);
    Add(id, std::move(entry));
  }
  void Save(const Tables& tables, const char* suffix = "") const {
    // Shards come in ascending order, and only those with entries exist. A shard filled without
    // texts is saved with an empty "texts" list.
    for (const auto& [number, shard] : shards)
      tables.Save(path + "-" + Padded(number, 4) + suffix,
                  {{"texts", Json::List(shard.texts)}, {"entries", Json::List(shard.entries)}});
  }

 private:
  struct Shard {
    std::vector<std::string> texts;
    std::vector<Json> entries;
  };
  std::string path;
  int idsPerShard;
  std::map<int, Shard> shards;
};

constexpr int IdsPerLabelShard = 1024, IdsPerTooltipShard = 256;

/// Writes the texts that are shown until the catalog has answered.
void WriteFallbacks(const Tables& tables, const Language& language) {
  Sharded itemNames("Mobile/Labels/item", IdsPerLabelShard), skillNames("Mobile/Labels/skill", IdsPerLabelShard);
  Sharded itemTexts("Mobile/Tooltips/item", IdsPerTooltipShard),
      skillTexts("Mobile/Tooltips/skill", IdsPerTooltipShard);
  for (const Item& item : Items()) {
    itemNames.Add(item.id, {{"name", language.Of(item.name)}});
    itemTexts.Add(item.id, language.Of(item.description), {});
  }
  for (const Skill& skill : Skills()) {
    skillNames.Add(skill.id, {{"name", language.Of(skill.name)}});
    // Each level gets its own entry because the parameters differ, while the description is stored
    // once for all levels of the skill.
    for (int level = 1; level <= skill.levels; ++level)
      skillTexts.Add(skill.id, language.Of(skill.description),
                     {{"level", level}, {"parameters", ParametersOf(skill, level)}});
  }
  // The list holds pointers, so the tables aren't copied just to be saved.
  for (const Sharded* table : {&itemNames, &skillNames, &itemTexts, &skillTexts}) table->Save(tables, language.suffix);
}

/// The stats of an item in Russian, because the client translates the names.
std::string StatLines(const Item& item) {
  const std::pair<const char*, int> figures[] = {{"Физическая атака", item.attack},
                                                 {"Магическая атака", item.magicAttack},
                                                 {"Физическая защита", item.defence},
                                                 {"Магическая защита", item.magicDefence},
                                                 {"Скорость атаки", item.attackSpeed},
                                                 {"Крит. удар", item.critical},
                                                 {"Вес", item.weight}};
  std::string lines;
  // Figures of zero are left out, so a piece of armour shows no line for attack.
  for (const auto& [name, figure] : figures)
    if (figure > 0) lines += name + (": " + std::to_string(figure)) + "\n";
  // The number of the grade picks the letter: 1 gives D, 5 to 7 all give S, and 8 gives R. A
  // change in the order of the grades has to be repeated in this string.
  if (item.grade != Grade::None) lines += std::string("Ранг: ") + "-DCBASSSR"[int(item.grade)];
  return lines;
}

void WriteStats(const Tables& tables) {
  Sharded base("Mobile/Tooltips/base", IdsPerTooltipShard), extra("Mobile/Tooltips/extra", IdsPerTooltipShard);
  for (const Item& item : Items()) {
    base.Add(item.id, StatLines(item), {});
    // Only items with a critical skill get an entry. The value joins the id of the skill and a
    // fixed "-2", so skill 100 is written as "100-2".
    if (item.criticalSkill) extra.Add(item.id, "", {{"oncrit", std::to_string(item.criticalSkill) + "-2"}});
  }
  base.Save(tables);
  extra.Save(tables);
}

void WriteMessages(const Tables& tables, const Language& language) {
  std::vector<Json> messages;
  for (const SystemMessage& message : SystemMessages())
    messages.push_back(
        Json::Object({{"id", message.id}, {"text", language.Of(message.text)}, {"color", message.color}}));
  // The file is named by the locale and not by the suffix that the other tables of a language use.
  tables.Save(std::string("MobileWindows/labels-") + language.locale, {{"messages", Json::List(messages)}});
}

void WriteClasses(const Tables& tables) {
  std::vector<Json> classes;
  // Both languages stand side by side in each entry, so one file serves them all. A further
  // language would need a member of its own here.
  for (const CharacterClass& kind : Classes())
    classes.push_back(Json::Object({{"id", kind.id}, {"ru", kind.name.ru}, {"en", kind.name.en}}));
  tables.Save("Mobile/Classes/catalog", {{"schema", 1}, {"classes", Json::List(classes)}});
}

}  // namespace

void WriteTextTables(const Tables& tables) {
  for (const Language& language : Languages) {
    WriteFallbacks(tables, language);
    WriteMessages(tables, language);
  }
  WriteStats(tables);
  WriteClasses(tables);
}

}  // namespace modelling
