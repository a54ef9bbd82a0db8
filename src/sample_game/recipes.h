#pragma once

#include <span>

namespace orvessa::sample {

struct Material {
  int itemId, count;
};

// What is written on a recipe item.
struct Recipe {
  int id, recipeItem, product, count;
  int level;  // of the craft
  int mp, chance;
  bool dwarven;
  std::span<const Material> materials;
};

std::span<const Recipe> Recipes();
// Null for an id that the game does not have.
const Recipe* FindRecipe(int id);

}  // namespace orvessa::sample
