/*
 * Lists what beasts may leave when they are killed, and picks out the rows of one beast. The
 * caller gets its own copy of these rows and makes the rolls itself.
 */
#include "sample_game/loot.h"

#include <algorithm>
#include <iterator>

#include "sample_game/cast.h"
#include "sample_game/items.h"

namespace orvessa::sample {
namespace {

// The last number is in whole percent, unlike ItemAmount::chance: 45 here would be 4500 there. The
// rows of a beast need not add up to 100; those of the wolf have 100, 45 and 4.
constexpr Drop Drops[] = {
    {npcs::Wolf, item::Ostra, 12, 30, 100},       {npcs::Wolf, item::WolfPelt, 1, 1, 45},
    {npcs::Wolf, item::DyeOfStrength, 1, 1, 4},   {npcs::Crab, item::Ostra, 5, 14, 100},
    {npcs::Crab, item::CrabShell, 1, 2, 60},      {npcs::Crab, item::Pearl, 1, 1, 3},
    {npcs::Boar, item::Ostra, 18, 40, 100},       {npcs::Boar, item::BoarTusk, 1, 2, 40},
    {npcs::Boar, item::DyeOfStamina, 1, 1, 4},    {npcs::Gull, item::GullFeather, 1, 3, 80},
    {npcs::Gull, item::Herring, 1, 1, 25},        {npcs::WhiteWolf, item::Ostra, 800, 1500, 100},
    {npcs::WhiteWolf, item::WolfPelt, 3, 5, 100}, {npcs::WhiteWolf, item::TideBlade, 1, 1, 30},
    {npcs::SnowWolf, item::Ostra, 150, 300, 100}, {npcs::SnowWolf, item::WolfPelt, 1, 2, 60},
};

}  // namespace

// Keeps the order of the table. A beast without rows gets an empty list, which a caller can loop
// over without a test.
std::vector<Drop> DropsOf(int templateId) {
  std::vector<Drop> drops;
  std::ranges::copy_if(Drops, std::back_inserter(drops),
                       [=](const Drop& drop) { return drop.templateId == templateId; });
  return drops;
}

}  // namespace orvessa::sample
