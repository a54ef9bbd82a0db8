/*
 * Offers a fixed table of crafting recipes, whole or one at a time by id; the materials sit in
 * arrays of their own because a recipe holds only a span of them.
 */
#include "sample_game/recipes.h"

#include <algorithm>

#include "sample_game/items.h"

namespace orvessa::sample {
namespace {

constexpr Material ForBread[] = {{item::Flax, 2}, {item::Wormwood, 1}};
constexpr Material ForPotions[] = {{item::Wormwood, 5}, {item::Herring, 1}};
constexpr Material ForBait[] = {{item::CrabShell, 1}, {item::Herring, 2}};
constexpr Material ForSword[] = {{item::IronOre, 12}, {item::WolfPelt, 1}, {item::BoarTusk, 1}};
constexpr Material ForHelmet[] = {{item::IronOre, 8}, {item::WolfPelt, 2}, {item::CrystalC, 6}};
constexpr Material ForSoulshots[] = {{item::IronOre, 1}, {item::CrystalD, 1}};

// The fourth row reads: recipe 4 makes 20 of item::Bait at skill level 1 for 5 MP, with a chance
// of 100.
constexpr Recipe All[] = {
    {1, item::BreadRecipe, item::Bread, 2, 1, 10, 100, false, ForBread},
    {2, item::SwordRecipe, item::HarbourSword, 1, 1, 40, 70, true, ForSword},
    {3, item::PotionRecipe, item::HealingPotion, 3, 1, 20, 100, false, ForPotions},
    {4, item::BaitRecipe, item::Bait, 20, 1, 5, 100, false, ForBait},
    {5, item::HelmetRecipe, item::Helmet, 1, 2, 60, 60, true, ForHelmet},
    {6, item::SoulshotRecipe, item::Soulshot, 100, 1, 30, 100, true, ForSoulshots},
};

}  // namespace

std::span<const Recipe> Recipes() { return All; }

const Recipe* FindRecipe(int id) {
  // Searches row by row, so the ids need not be sorted or without gaps.
  const auto found = std::ranges::find(All, id, &Recipe::id);
  return found == std::end(All) ? nullptr : &*found;
}

}  // namespace orvessa::sample
