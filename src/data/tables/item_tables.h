#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

// Data about items that the server does not send. A table is read on first use. Main thread.
namespace orvessa {

struct MobileItemRules {
  struct Rule {
    bool drop = true, destroy = true, use = true;
    bool operator==(const Rule&) const = default;
  };
  // `type` is InventoryItem::type: a quest item can at most be destroyed.
  static Rule For(int itemId, std::uint8_t type);
};

// Categories for the filters of the bag.
struct ItemCategoryCatalog {
  static bool IsSupply(int itemId);
  static bool IsResource(int itemId);
};

struct CrystallizeCatalog {
  static constexpr int SkillId = 248;
  struct Entry {
    static constexpr int WeaponBonus = 0, NoBonus = 2;  // any other value is the bonus of armor
    int grade = 0, count = 0, bonus = 0;
  };

  static const Entry* Find(int itemId);
  // Return 0 and an empty text for a grade without crystals.
  static int CrystalItem(int grade);
  static std::string_view GradeName(int grade);
  static int RequiredSkillLevel(int grade);
  static std::int64_t CrystalsPerItem(const Entry& entry, int enchant);
};

struct EnchantTargetCatalog {
  static bool IsScroll(int itemId);
  // True for a scroll that the table does not contain: the server decides then.
  static bool Accepts(int scrollId, int itemId, int enchant);
};

// Potions and shots that can be used automatically, and the weapons that take shots.
class MobileAutoSupplyCatalog {
 public:
  static constexpr int SoulshotGroup = 0, SpiritshotGroup = 1;
  enum PotionMode : int { Hp, Cp, Mp };
  struct Entry {
    int id = 0, grade = 0;
    int shot = -1;  // group of the shot; -1: no shot
    int automatic = 0;
    bool weapon = false, potion = false, universal = false;
  };

  // Reads the table. Throws DataError when it is malformed or repeats an id.
  MobileAutoSupplyCatalog();

  const Entry* Get(int id) const;
  // Sorted by id.
  const std::vector<Entry>& Entries() const { return entries; }
  bool Potion(int id, int mode) const;
  static bool Matches(const Entry* shot, const Entry* weapon, int group);
  static std::string_view Grade(int grade);

 private:
  std::vector<Entry> entries;
};

// The items that a cast uses up.
struct SkillItemCatalog {
  struct Cost {
    int itemId = 0, count = 0;
    bool operator==(const Cost&) const = default;
  };
  static std::optional<Cost> Find(int skillId, int level);
  static int SkillCount();
};

}  // namespace orvessa
