/*
 * Decodes augmentation option ids into stats or finds the skill they stand for, using a
 * description that is checked in full when it is constructed. The id ranges do not overlap: 1 to
 * 14560 are stats, 14561 to 16340 may be skills, and the next four are single attributes. Stats
 * works out block, level and stat numbers by arithmetic alone, so it relies on the sizes that the
 * constructor has enforced. BuiltIn shares one description made from the program's own resource.
 */
#include "data/tables/augment_options.h"

#include <algorithm>
#include <cmath>

#include "data/tables/built_in_table.h"
#include "protocol/localization.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

// Option ids are numbered by block, then by level, then by the single stats followed by all pairs of stats.
constexpr int BlockCount = 4, LevelCount = 40, StatCount = 13, PairCodes = StatCount * (StatCount + 1) / 2;
// With 13 stats there are 13 single codes and 78 pairs, so PairCodes is 91 and LastStatOption is 4
// * 40 * 91 = 14560.
constexpr int LastStatOption = BlockCount * LevelCount * PairCodes, LastSkillOption = 16340;
constexpr const char* Attributes[] = {"STR", "CON", "INT", "MEN"};

constexpr std::size_t MaxRows = 2048, MaxValues = 128;
constexpr int MaxTextUnits = 4096, MaxFileUnits = 262'144, MaxSkillLevel = 65'535;

constexpr std::pair<std::string_view, const char*> StatLabels[] = {
    {"pAtk", L::N("Физ. атака")},
    {"mAtk", L::N("Маг. атака")},
    {"pDef", L::N("Физ. защита")},
    {"mDef", L::N("Маг. защита")},
    {"maxHp", L::N("Макс. HP")},
    {"maxMp", L::N("Макс. MP")},
    {"maxCp", L::N("Макс. CP")},
    {"accCombat", L::N("Точность")},
    {"rCrit", L::N("Шанс физ. крит. атаки")},
    {"rEvas", L::N("Уклонение")},
    {"regHp", L::N("Восстановление HP")},
    {"regMp", L::N("Восстановление MP")},
    {"regCp", L::N("Восстановление CP")},
    {"", L::N("Неизвестная характеристика")},
};

// Blocks are later picked by position, so each must carry its own position as its order. Exactly
// StatCount tables are needed because the decoded stat numbers index them without a further check.
void ValidateBlock(const AugmentStatBlock& block, int order) {
  Demand(block.order == order && block.stats.size() == StatCount, "Invalid augmentation stat block");
  // An empty list must be refused, because AtLevel subtracts 1 from the unsigned size.
  const auto fits = [](const std::vector<float>& values) { return !values.empty() && values.size() <= MaxValues; };
  const auto finite = [](float value) { return std::isfinite(value); };
  for (const AugmentStatTable& table : block.stats) {
    Demand(!table.name.empty() && fits(table.solo) && fits(table.combined), "Invalid augmentation stat table");
    Demand(std::ranges::all_of(table.solo, finite) && std::ranges::all_of(table.combined, finite),
           "Invalid augmentation stat value");
  }
}

// A list shorter than the level count repeats its last value: with 10 values, level 25 reads index
// 9.
float AtLevel(const std::vector<float>& values, std::size_t level) {
  return values[std::min(level, values.size() - 1)];
}

// A failed read gives an empty optional, which SharedTable stores like any other result, so
// BuiltIn keeps returning null until a reset.
std::optional<AugmentOptionDescription> ReadBuiltIn() try {
  const auto text = ReadTextResource("Mobile/Augmentation/options");
  if (!text || Length16(*text) > MaxFileUnits) return std::nullopt;
  return AugmentOptionDescription(FromJson<AugmentDescriptionData>(*text));
} catch (const DataError&) {
  return std::nullopt;
}

}  // namespace

AugmentOptionDescription::AugmentOptionDescription(AugmentDescriptionData source) : data(std::move(source)) {
  // The number of blocks must be checked before the loop below indexes them.
  Demand(data.schema == 1 && data.blocks.size() == BlockCount && data.skills.size() <= MaxRows &&
             data.texts.size() <= MaxRows,
         "Invalid augmentation description catalog");
  for (const std::string& text : data.texts)
    Demand(Length16(text) <= MaxTextUnits, "Invalid augmentation description text");
  for (int order = 0; order < BlockCount; ++order) ValidateBlock(data.blocks[order], order);
  for (const AugmentSkillReference& skill : data.skills) {
    // Ids must lie above the stat range so that no id is both a stat and a skill option. The
    // emplace comes last in the chain, so only a reference that passed the other checks is stored,
    // and a repeated id fails the whole catalog.
    Demand(skill.id > LastStatOption && skill.id <= LastSkillOption && skill.skillId >= 1 && skill.skillLevel >= 1 &&
               skill.skillLevel <= MaxSkillLevel &&
               (skill.type == "blue" || skill.type == "purple" || skill.type == "red") && skill.description >= 0 &&
               skill.description < std::ssize(data.texts) && skills.emplace(skill.id, skill).second,
           "Invalid augmentation skill reference");
  }
}

const AugmentOptionDescription* AugmentOptionDescription::BuiltIn() {
  const auto& table = SharedTable<ReadBuiltIn>();
  return table ? &*table : nullptr;
}

std::vector<AugmentStatDescription> AugmentOptionDescription::Stats(int optionId) const {
  // These ids lie above LastStatOption, so they must be handled before the range check below:
  // 16341 gives STR and 16344 gives MEN, each with the value 1.
  if (optionId > LastSkillOption && optionId <= LastSkillOption + std::ssize(Attributes))
    return {{Attributes[optionId - LastSkillOption - 1], 1}};
  if (optionId < 1 || optionId > LastStatOption) return {};
  // Ids start at 1, hence the subtraction. For 3745 the remainder of 3744 by 91 is code 13, and
  // the quotient 41 splits into level 1 of block 1.
  const int code = (optionId - 1) % PairCodes, level = (optionId - 1) / PairCodes % LevelCount;
  const std::vector<AugmentStatTable>& stats = data.blocks[(optionId - 1) / PairCodes / LevelCount].stats;
  if (code < StatCount) return {{stats[code].name, AtLevel(stats[code].solo, level)}};

  // Pairs are ordered by their first stat: stat 0 has 12 partners, stat 1 has 11, and so on. The
  // loop skips whole groups until the rest falls within one. Code 30 starts with rest 17, drops
  // 12, and stops at first 1 with rest 5, which makes the pair 1 and 7.
  int first = 0, rest = code - StatCount;
  for (int partners = StatCount - 1; rest >= partners; --partners, ++first) rest -= partners;
  const AugmentStatTable &a = stats[first], &b = stats[first + 1 + rest];
  return {{a.name, AtLevel(a.combined, level)}, {b.name, AtLevel(b.combined, level)}};
}

const AugmentSkillReference* AugmentOptionDescription::FindSkill(int optionId) const {
  return FindRow(skills, optionId);
}

// The view points into this object's texts and must not outlive it. The constructor has checked
// the index of its own references; one from another description may be out of range here, and then
// at() throws.
std::string_view AugmentOptionDescription::SkillDescription(const AugmentSkillReference* reference) const {
  return reference ? std::string_view(data.texts.at(reference->description)) : std::string_view();
}

std::string AugmentOptionDescription::StatLabel(std::string_view name) {
  for (const auto& [key, label] : StatLabels)
    if (key == name) return L::T(label);
  return std::string(name);
}

}  // namespace orvessa
