#pragma once

#include <cstdint>
#include <string>

namespace orvessa {

// The items that can be augmented with life stones, and the prices. Read on first use. Main thread.
struct AugmentCatalog {
  enum class Kind { Weapon, Armor, Jewel };
  struct Target {
    int grade = 0;
    Kind kind = Kind::Weapon;
    int cancelPrice = 0;
  };
  struct Fee {
    int gemItemId = 0, gemCount = 0;
    std::int64_t ostra = 0;
  };
  struct Stone {
    int grade = 0, playerLevel = 0;
  };

  // Both return null for an unknown one.
  static const Target* FindTarget(int itemId);
  static const Fee* FindFee(int grade);
  static const Fee* FindFeeFor(int itemId);
  static const Stone* FindStone(int itemId);
  // Returns the translated name of a grade.
  static std::string StoneGrade(int grade);
};

}  // namespace orvessa
