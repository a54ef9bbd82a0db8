#pragma once

#include <span>

namespace orvessa::sample {

struct Material {
  int itemId, count;
};

// The recipe written on a recipe item.
struct Recipe {
  int id, recipeItem, product, count;
  int level;  // required level of the crafting skill
  int mp, chance;
  bool dwarven;
  std::span<const Material> materials;
};

std::span<const Recipe> Recipes();
// Returns null for an unknown id.
const Recipe* FindRecipe(int id);

}  // namespace orvessa::sample
