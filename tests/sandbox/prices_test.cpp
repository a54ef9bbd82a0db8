/*
 * Works out from the sample game's tables the lowest cost at which an item can be had and the
 * highest price at which it can be sold, then expects no profit on anything that has a cost, Ostra
 * aside. Shops and stalls give the first costs. Repeated rounds of recipes, exchanges and crystals
 * then lower them or add items that could not be bought before.
 */
#include "runtime/clock.h"
#include "sample_game/market.h"
#include "sample_game/recipes.h"
#include "sandbox/trade/keepers.h"
#include "sandbox_stage.h"

namespace orvessa::sandbox {
namespace {

// The price of one piece, by item.
using Prices = std::map<int, double>;

// Returns the lowest price of all parts together; nothing when one of them cannot be bought.
template <class Parts>
std::optional<double> CostOf(const Prices& prices, const Parts& parts) {
  double cost = 0;
  for (const auto& part : parts) {
    // Skipped before the lookup, so a part with count zero needs no price.
    if (part.count == 0) continue;
    if (!prices.contains(part.itemId)) return std::nullopt;
    cost += part.count * prices.at(part.itemId);
  }
  return cost;
}

TEST(SandboxPrices, NobodyGrowsRichByWorkingUpWhatHeBuys) {
  support::JumpingClock clock;
  World world(SandboxOptions::AllInhabitants, clock);
  for (const auto& feature : world.Features()) feature->Populate();

  Prices least{{sample::item::Ostra, 1}}, most;
  const auto offer = [&least](int itemId, double price) {
    least[itemId] = least.contains(itemId) ? std::min(least[itemId], price) : price;
  };
  for (const sample::Item& item : sample::Items()) most[item.id] = double(sample::SellingPrice(item));
  for (const sample::Ware& ware : sample::ShopWares()) offer(ware.itemId, double(sample::FindItem(ware.itemId)->price));
  for (const sample::ShopArticle& article : sample::ShopArticles())
    offer(article.itemId, double(article.price) / article.count);
  for (const StallWare& ware : StallWares(world)) {
    if (ware.keeper->body.operationType == StoreOperation::Buy)
      most[ware.item.itemId] = std::max(most[ware.item.itemId], double(ware.price));
    else
      offer(ware.item.itemId, double(ware.price));
  }

  // A product can be the material of another recipe.
  for (std::size_t round = 0; round < sample::Items().size(); ++round) {
    for (const sample::Recipe& recipe : sample::Recipes()) {
      // Failed tries are paid for too: materials for 100 that yield 2 pieces at a chance of 50
      // come to 100 / 2 * 100 / 50 = 100 a piece.
      if (const auto cost = CostOf(least, recipe.materials))
        offer(recipe.product, *cost / recipe.count * 100 / recipe.chance);
    }
    for (const sample::Exchange& exchange : sample::Exchanges()) {
      const auto cost = exchange.many ? CostOf(least, exchange.takes) : std::nullopt;
      for (const sample::ExchangePart& part : exchange.gives) {
        // The whole cost is charged to each part given, as if the others were worth nothing.
        if (cost && part.count > 0) offer(part.itemId, *cost / part.count);
      }
    }
    for (const sample::Item& item : sample::Items()) {
      if (const int crystals = sample::CrystalCount(item); crystals > 0 && least.contains(item.id))
        offer(sample::CrystalOf(item.grade), least[item.id] / crystals);
    }
  }
  EXPECT_GT(least.size(), 40);
  for (const auto& [itemId, price] : least) {
    // Breaking even passes; a sale above the cost fails.
    if (itemId != sample::item::Ostra) EXPECT_LE(most[itemId], price) << sample::FindItem(itemId)->name.en;
  }
}

}  // namespace
}  // namespace orvessa::sandbox
