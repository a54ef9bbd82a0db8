/*
 * Loads the recipe catalog and answers lookups by recipe id or by recipe item. The constructor
 * reads the file, passes each recipe through Add and turns a DataError into an empty table with an
 * error text. Shared hands out one table built this way.
 */
#include "data/tables/recipe_definitions.h"

#include <climits>
#include <unordered_set>

#include "content/trust/sha256_digest.h"
#include "data/tables/built_in_table.h"
#include "protocol/localization.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

constexpr int MaxFileUnits = 2'097'152;
constexpr std::size_t MaxRecipes = 8190, MaxMaterials = 64;

struct Catalog {
  int schemaVersion = 0, sourceBytes = 0;
  std::string kind, source, sourceSha256;
  std::optional<std::vector<RecipeDefinition>> recipes;
};
void Fields(auto& json, Catalog& catalog) {
  json("schema_version", catalog.schemaVersion);
  json("source_bytes", catalog.sourceBytes);
  json("kind", catalog.kind);
  json("source", catalog.source);
  json("source_sha256", catalog.sourceSha256);
  json("recipes", catalog.recipes);
}

// The text is translated only when the check fails, so the message is in the language of that
// moment.
void Demand(bool holds, const char* source) {
  if (!holds) throw DataError(L::T(source));
}

// The header must match in full before any recipe is used. An empty recipe list passes, but a
// missing one does not.
std::vector<RecipeDefinition> ReadRecipes() {
  const auto text = ReadTextResource("MobileRecipes/catalog");
  Demand(text && Length16(*text) <= MaxFileUnits, L::N("Каталог рецептов недоступен."));
  auto catalog = FromJson<Catalog>(*text);
  Demand(catalog.schemaVersion == 1 && catalog.sourceBytes >= 1 &&
             catalog.kind == "quorrel-base-recipe-definitions-v1" &&
             catalog.source == "game/data/economy/recipes.xml" && IsHash(catalog.sourceSha256) && catalog.recipes &&
             catalog.recipes->size() <= MaxRecipes,
         L::N("Каталог рецептов повреждён."));
  return std::move(*catalog.recipes);
}

MobileRecipeDefinitions ReadShared() { return {}; }

}  // namespace

MobileRecipeDefinitions::MobileRecipeDefinitions() {
  try {
    for (const RecipeDefinition& recipe : ReadRecipes()) Add(recipe);
  } catch (const DataError& failure) {
    // Recipes added before the failure are removed too, so callers see either the full catalog or
    // none of it.
    recipes.clear();
    idsByItem.clear();
    error = failure.Message();
  }
}

const MobileRecipeDefinitions& MobileRecipeDefinitions::Shared() { return SharedTable<ReadShared>(); }

void MobileRecipeDefinitions::Add(const RecipeDefinition& recipe) {
  // The emplace stands last, so it runs only for values that passed the other tests, and it fails
  // for a repeated id. The recipe is stored before its materials are checked, which is why the
  // constructor must clear the maps on failure.
  Demand(recipe.id >= 1 && recipe.recipeItemId >= 1 && recipe.productItemId >= 1 && recipe.level >= 1 &&
             recipe.baseMpCost >= 0 && recipe.baseSuccessRate >= 0 && recipe.baseSuccessRate <= 100 &&
             recipe.productCount >= 1 && !recipe.materials.empty() && recipe.materials.size() <= MaxMaterials &&
             recipes.emplace(recipe.id, recipe).second,
         L::N("Неверное описание рецепта."));
  std::unordered_set<int> seen;
  for (const RecipeMaterial& material : recipe.materials) {
    // The count is 64 bits wide but must fit an int. A material listed twice in one recipe is
    // rejected.
    Demand(
        material.itemId >= 1 && material.count >= 1 && material.count <= INT_MAX && seen.insert(material.itemId).second,
        L::N("Неверный состав рецепта."));
  }
  // The emplace keeps the first recipe of an item. Later ones can still be found by their id.
  idsByItem.emplace(recipe.recipeItemId, recipe.id);
}

const RecipeDefinition* MobileRecipeDefinitions::Get(int id) const { return FindRow(recipes, id); }

const RecipeDefinition* MobileRecipeDefinitions::ForRecipeItem(int itemId) const {
  const int* id = FindRow(idsByItem, itemId);
  return id ? Get(*id) : nullptr;
}

}  // namespace orvessa
