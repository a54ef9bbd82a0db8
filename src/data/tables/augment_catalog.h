#pragma once

#include <cstdint>
#include <string>

namespace orvessa {

// Which items take a life stone, and at what price. Read at the first question. Main thread.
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

  // Null for what is not listed.
  static const Target* FindTarget(int itemId);
  static const Fee* FindFee(int grade);
  static const Fee* FindFeeFor(int itemId);
  static const Stone* FindStone(int itemId);
  // Translated.
  static std::string StoneGrade(int grade);
};

}  // namespace orvessa
