#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "data/labels/game_labels.h"
#include "data/labels/tooltip_tables.h"
#include "data/labels/tooltip_text.h"

namespace orvessa {

struct InventoryItem;
struct KnownSkill;

// Composes the tooltips of items and skills from the catalog and the built-in tables. It never blocks: data that the
// catalog has not loaded yet come from the tables, or are left out. Main thread.
class MobileTooltipCatalog {
 public:
  // Returns whether the character wears the item. When empty, the pieces of a set are neither worn nor missing.
  std::function<bool(int itemId)> isWorn;

  TooltipText Item(const InventoryItem& item);
  // For an item that nobody owns yet.
  TooltipText CatalogItem(int itemId, std::int64_t count = 1, int enchant = 0);
  TooltipText Skill(const KnownSkill& skill);

  struct EnchantTexts {
    std::string name{}, description{};
    bool isFinal = true;
  };
  EnchantTexts SkillEnchant(int skillId, int level, int sublevel);
  std::string WeaponAttack(int itemId);
  // Returns the grade, such as "D" or "S80"; empty for an item without one.
  std::string Grade(int itemId);
  bool HasContents(int itemId) { return !tables.CapsuleOf(itemId).empty(); }

  // All of these return plain texts.
  std::string SkillName(int skillId, int level, int sublevel = 0);
  std::string SkillDescription(int skillId, int level, int sublevel = 0) {
    return Read("skill", skillId, level, sublevel);
  }
  // A level without a text of its own uses that of the nearest lower level, with its own values.
  std::string SkillLevelDescription(int skillId, int level);

 private:
  std::optional<TooltipEntry> RawText(std::string_view kind, int id, int level, int sublevel);
  std::string Read(std::string_view kind, int id, int level = 0, int sublevel = 0);
  TooltipText ItemCard(int itemId, int enchant, std::string_view details, std::string_view tail);
  std::string ItemSkills(int itemId);
  std::string SkillLine(int skillId, int level, std::string_view prefix = {});
  std::string Contents(int itemId);
  std::string ItemNames(const std::vector<int>& itemIds);
  std::string SetSection(const ArmorSet& set);
  std::string SetBonuses(const ArmorSet& set, int pieceCount);
  std::string AugmentOption(int optionId);

  MobileGameLabels labels;
  TooltipTables tables;
};

}  // namespace orvessa
