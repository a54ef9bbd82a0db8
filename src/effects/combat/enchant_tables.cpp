/*
 * Turns an item, its enchant level and two options into the particle flows and radiance colours of
 * the weapon. The constructor indexes the usable rows of the flat weapon table by item, and LookOf
 * starts from that index to find grade, level record, placement and option component. The private
 * lookups rely on the constructor's checks, so they may only be given rows that came from
 * rowByItem.
 */
#include "effects/combat/enchant_tables.h"

#include <algorithm>

#include "data/tables/built_in_table.h"

namespace orvessa {
namespace {

constexpr std::size_t WeaponStride = 5, VariationStride = 5, ParamStride = 21, ColorStride = 7;
enum WeaponColumn { ItemColumn, GroupColumn, RightColumn, LeftColumn };
constexpr std::size_t FlowOffsetAt = 6, FlowScaleAt = 9;

// A row holds two colours of 0 to 255 and one opacity that both share. Level 3 reads the values 14
// to 20; a table too short for the row gives two transparent colours.
std::pair<Color, Color> RadianceColors(const EffectData::EnchantGrade& grade, int level) {
  const std::size_t first = ColorStride * (std::clamp(level, 1, EnchantTables::MaximumLevel) - 1);
  if (first + ColorStride > grade.radianceColors.size()) return {{0, 0, 0, 0}, {0, 0, 0, 0}};
  const float* row = &grade.radianceColors[first];
  const float opacity = std::clamp(row[6], 0.f, 1.f);
  return {{row[0] / 255, row[1] / 255, row[2] / 255, opacity}, {row[3] / 255, row[4] / 255, row[5] / 255, opacity}};
}

}  // namespace

EnchantTables::EnchantTables(const EffectData::Items& items) : data(items.enchant) {
  if (data.grades.empty()) return;
  const auto weapons = RowsOf<WeaponStride>(data.weapons);
  for (int row = 0; row < std::ssize(weapons); ++row) {
    // Level indexes the groups without a check, so a row with a bad group must stay out. The last
    // row of an item that is listed twice wins.
    if (weapons[row][GroupColumn] >= 0 && weapons[row][GroupColumn] < std::ssize(data.groups))
      rowByItem[weapons[row][ItemColumn]] = row;
  }
  const auto& tables = items.variation;
  // The sizes must agree because VariationComponent indexes keys by component and weaponTypes by
  // row unchecked.
  if (tables && tables->components.size() * VariationStride == tables->keys.size() &&
      tables->weaponTypes.size() == weapons.size())
    variation = &*tables;
}

const EffectData::EnchantGrade& EnchantTables::Grade(int row) const {
  const int grade = row < std::ssize(data.weaponGrades) ? data.weaponGrades[row] : 0;
  // The constructor lists no rows when there are no grades, so grade 0 exists as the fallback.
  return data.grades[grade >= 0 && grade < std::ssize(data.grades) ? grade : 0];
}

const EffectData::EnchantLevel* EnchantTables::Level(int row, int level) const {
  const EffectData::EnchantLevel* best = nullptr;
  // With minimums 4, 7 and 10, level 8 gets the record of 7, in whatever order they are stored.
  for (const EffectData::EnchantLevel& record : data.groups[data.weapons[row * WeaponStride + GroupColumn]].levels) {
    if (record.min <= level && (!best || record.min > best->min)) best = &record;
  }
  return best;
}

EnchantTables::Flow EnchantTables::Placement(int row, int column) const {
  const int parameters = data.weapons[row * WeaponStride + column];
  if (parameters < 0 || std::size_t(parameters) >= data.paramsFlat.size() / ParamStride) return {};
  const float* values = &data.paramsFlat[parameters * ParamStride];
  const float scale = values[FlowScaleAt];
  return {.offset = {values[FlowOffsetAt], values[FlowOffsetAt + 1], values[FlowOffsetAt + 2]},
          .scale = scale > 0 && std::isfinite(scale) ? scale : 1};
}

int EnchantTables::OptionQuality(int option) const {
  const std::vector<std::int32_t>& runs = variation->qualityRuns;
  std::size_t begun = 0;  // number of runs that begin at or below the option
  // Runs are pairs of first option and quality, and the search needs them sorted by option. With
  // {10, 1, 20, 2}, option 15 ends with begun = 1 and gives runs[1] = 1; option 5 gives 0.
  for (std::size_t end = runs.size() / 2; begun < end;) {
    const std::size_t middle = (begun + end) / 2;
    runs[2 * middle] <= option ? begun = middle + 1 : end = middle;
  }
  return begun == 0 ? 0 : runs[2 * begun - 1];
}

std::string_view EnchantTables::VariationComponent(int row, const Weapon& weapon) const {
  const int first = OptionQuality(weapon.option1), second = OptionQuality(weapon.option2);
  if (first == 0 || second == 0) return {};
  for (std::size_t i = 0; i < variation->components.size(); ++i) {
    const std::int32_t* key = &variation->keys[i * VariationStride];
    if (key[0] == first && key[1] == second && key[2] <= weapon.level && weapon.level <= key[3] &&
        key[4] == variation->weaponTypes[row])
      return variation->components[i];
  }
  return {};
}

std::optional<EnchantTables::Look> EnchantTables::LookOf(const Weapon& weapon) const {
  const int* row = FindRow(rowByItem, weapon.item);
  if (!row) return {};
  const EffectData::EnchantGrade& grade = Grade(*row);
  const bool augmented = variation && (weapon.option1 != 0 || weapon.option2 != 0);
  const std::string_view ofOptions = augmented ? VariationComponent(*row, weapon) : std::string_view();
  if (weapon.level < std::min(grade.radianceMin, grade.flowMin) && ofOptions.empty()) return {};

  Look look{Placement(*row, RightColumn), Placement(*row, LeftColumn)};
  look.first.component = look.second.component = ofOptions;
  // A level record takes the place of the options' component, which stays only when no record
  // applies.
  if (const EffectData::EnchantLevel* record = weapon.level >= grade.flowMin ? Level(*row, weapon.level) : nullptr) {
    look.first.component = augmented && !record->rhVariation.empty() ? record->rhVariation : record->rh;
    look.second.component = augmented && !record->lhVariation.empty() ? record->lhVariation : record->lh;
  }
  if (weapon.level >= grade.radianceMin) look.radiance = RadianceColors(grade, weapon.level);
  return look;
}

}  // namespace orvessa
