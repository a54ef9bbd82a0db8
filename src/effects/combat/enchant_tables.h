#pragma once

#include <unordered_map>

#include "effects/skills/effect_catalog.h"

namespace orvessa {

// Looks up the effects of an enchanted or augmented weapon in the tables.
class EnchantTables {
 public:
  static constexpr int MaximumLevel = 30;

  struct Weapon {
    int item = 0, level = 0, option1 = 0, option2 = 0;
    bool operator==(const Weapon&) const = default;
  };
  struct Flow {
    std::string_view component{};  // empty when there is none
    Vec3 offset{};
    float scale = 1;
  };
  struct Look {
    Flow first, second;  // `second` is for the left weapon of a pair
    std::optional<std::pair<Color, Color>> radiance{};
  };

  // `items` must outlive the object.
  explicit EnchantTables(const EffectData::Items& items);

  bool Usable() const { return !rowByItem.empty(); }
  bool Lists(int item) const { return rowByItem.contains(item); }
  // Returns nothing for a weapon without effects.
  std::optional<Look> LookOf(const Weapon& weapon) const;

 private:
  const EffectData::EnchantGrade& Grade(int row) const;
  const EffectData::EnchantLevel* Level(int row, int level) const;
  Flow Placement(int row, int column) const;
  int OptionQuality(int option) const;
  std::string_view VariationComponent(int row, const Weapon& weapon) const;

  const EffectData::EnchantData& data;
  const EffectData::VariationData* variation = nullptr;
  std::unordered_map<int, int> rowByItem;
};

}  // namespace orvessa
