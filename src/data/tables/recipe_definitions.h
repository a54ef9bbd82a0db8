#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

namespace orvessa {

struct RecipeMaterial {
  int itemId = 0;
  std::int64_t count = 0;
};
void Fields(auto& json, RecipeMaterial& material) {
  json("item_id", material.itemId);
  json("count", material.count);
}

struct RecipeDefinition {
  int id = 0, recipeItemId = 0, productItemId = 0, level = 0, baseMpCost = 0;
  int baseSuccessRate = 0;  // percent
  std::int64_t productCount = 0;
  bool isDwarven = false;
  std::vector<RecipeMaterial> materials;
};
void Fields(auto& json, RecipeDefinition& recipe) {
  json("id", recipe.id);
  json("recipe_item_id", recipe.recipeItemId);
  json("product_item_id", recipe.productItemId);
  json("level", recipe.level);
  json("base_mp_cost", recipe.baseMpCost);
  json("base_success_rate", recipe.baseSuccessRate);
  json("product_count", recipe.productCount);
  json("is_dwarven", recipe.isDwarven);
  json("materials", recipe.materials);
}

// The products and materials of each recipe. A single invalid recipe makes the whole table unavailable. Main thread.
class MobileRecipeDefinitions {
 public:
  // Reads the built-in catalog.
  MobileRecipeDefinitions();
  static const MobileRecipeDefinitions& Shared();

  const RecipeDefinition* Get(int id) const;
  // Returns the first recipe that can be learnt from this item.
  const RecipeDefinition* ForRecipeItem(int itemId) const;
  // The reason why there are no recipes, or an empty text.
  const std::string& Error() const { return error; }

 private:
  void Add(const RecipeDefinition& recipe);

  std::unordered_map<int, RecipeDefinition> recipes;
  std::unordered_map<int, int> idsByItem;
  std::string error;
};

}  // namespace orvessa
