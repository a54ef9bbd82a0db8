/*
 * Turns one resource of flat number lists into three maps: augmentable items, fees by grade, and
 * life stones. The first lookup builds all three through SharedTable, and the later ones only
 * search them. An item leads to its fee in two steps, since the item row holds just a grade and
 * the fee is stored under that grade.
 */
#include "data/tables/augment_catalog.h"

#include <algorithm>
#include <unordered_map>

#include "data/tables/built_in_table.h"
#include "protocol/localization.h"

namespace orvessa {
namespace {

struct Rows {
  int schema = 0;
  std::vector<int> items, fees, stones;
};
void Fields(auto& json, Rows& rows) {
  json("schema", rows.schema);
  json("items", rows.items);
  json("fees", rows.fees);
  json("stones", rows.stones);
}

struct Tables {
  std::unordered_map<int, AugmentCatalog::Target> targets;
  std::unordered_map<int, AugmentCatalog::Fee> fees;
  std::unordered_map<int, AugmentCatalog::Stone> stones;
};

Tables ReadTables() {
  using Kind = AugmentCatalog::Kind;
  Tables tables;
  const auto rows = ReadTableOrEmpty<Rows>("Mobile/Augmentation/targets");
  // A missing or malformed resource arrives here as an empty record with schema 0, so it also ends
  // in empty maps.
  if (rows.schema != 1) return tables;
  // The cells are item id, grade, kind and cancel price. Clamping keeps the kind within the enum:
  // 7 becomes Jewel and -1 becomes Weapon.
  for (const auto row : RowsOf<4>(rows.items))
    tables.targets[row[0]] = {row[1], std::clamp(Kind(row[2]), Kind::Weapon, Kind::Jewel), row[3]};
  for (const auto row : RowsOf<4>(rows.fees)) tables.fees[row[0]] = {row[1], row[2], row[3]};
  for (const auto row : RowsOf<3>(rows.stones)) tables.stones[row[0]] = {row[1], row[2]};
  return tables;
}

}  // namespace

const AugmentCatalog::Target* AugmentCatalog::FindTarget(int itemId) {
  return FindRow(SharedTable<ReadTables>().targets, itemId);
}

const AugmentCatalog::Fee* AugmentCatalog::FindFee(int grade) { return FindRow(SharedTable<ReadTables>().fees, grade); }

// Null means either that the item is unknown or that its grade has no fee row.
const AugmentCatalog::Fee* AugmentCatalog::FindFeeFor(int itemId) {
  const Target* target = FindTarget(itemId);
  return target ? FindFee(target->grade) : nullptr;
}

const AugmentCatalog::Stone* AugmentCatalog::FindStone(int itemId) {
  return FindRow(SharedTable<ReadTables>().stones, itemId);
}

std::string AugmentCatalog::StoneGrade(int grade) {
  constexpr const char* Names[] = {L::N("Обычный"), L::N("Средний"), L::N("Высокий"), L::N("Высший")};
  return L::T(Names[grade >= 0 && grade < std::ssize(Names) ? grade : 0]);
}

}  // namespace orvessa
