/*
 * Sells articles from a fixed catalog for money and keeps each player's favorites and recent
 * purchases. The constructor fills the catalog once, and requests name articles by id, which Find
 * looks up. Buy and Give both charge through Pay, whose result code goes back to the client, but
 * only Buy delivers the goods and updates the recent list.
 */
#include <algorithm>
#include <map>
#include <set>

#include "runtime/text.h"
#include "sample_game/market.h"
#include "sandbox/community/companions.h"
#include "sandbox/packets/prime_shop_packets.h"
#include "sandbox/trade/counter.h"
#include "state/prime_shop/prime_shop_requests.h"

namespace orvessa::sandbox {
namespace {

constexpr int Done = 1, Sold = -2, NoRoom = -4, NobodyOfThatName = -17, OneselfIsNobody = -18, NotEnoughMoney = -25;

// The item shop. Gifts to others disappear. Command: "item-shop" shows it.
class ItemShop final : public Feature {
 public:
  explicit ItemShop(World& world) : Feature(world), bag(world.Get<Bag>()) {
    for (const sample::ShopArticle& a : sample::ShopArticles()) {
      catalog.push_back({.id = a.id,
                         .category = a.category,
                         .price = a.price,
                         .panel = a.badge,
                         .salePercent = a.salePercent,
                         .minLevel = a.minLevel,
                         .itemId = a.itemId,
                         .count = a.count,
                         .tradable = true});
    }
    world.On(PrimeShopRequest::List, [this](Request r) {
      const int list = r.fields.D();
      // Any other list number gets no answer.
      if (list == int(PrimeShopList::Catalog)) TellList(r.player, PrimeShopList::Catalog, catalog);
      if (list == int(PrimeShopList::Favorites)) TellFavorites(r.player);
    });
    world.On(PrimeShopRequest::Recent, [this](Request r) { TellRecent(r.player); });
    world.On(PrimeShopRequest::Buy, [this](Request r) { Buy(r); });
    world.On(PrimeShopRequest::Gift, [this](Request r) { Give(r); });
    world.On(PrimeShopRequest::AddFavorite, [this](Request r) {
      visits[r.player.Id()].favorites.insert(r.fields.D());
      TellFavorites(r.player);
    });
    world.On(PrimeShopRequest::RemoveFavorite, [this](Request r) {
      visits[r.player.Id()].favorites.erase(r.fields.D());
      TellFavorites(r.player);
    });
    world.OnCommand("item-shop", [](const Command& c) { c.player.Tell(packets::PrimeShopOpen()); });
  }

 private:
  using Products = PrimeShopStore::Products;
  // What the shop remembers of one player. It is created empty on first use, so asking for a list
  // needs no earlier purchase.
  struct Visit {
    std::set<std::int32_t> favorites;
    std::vector<std::int32_t> recent;  // the last one first
  };

  // Returns null for an unknown id. The pointer stays valid, because the catalog does not change
  // after the constructor.
  const PrimeShopProduct* Find(std::int32_t id) const {
    const auto found = std::ranges::find(catalog, id, &PrimeShopProduct::id);
    return found == catalog.end() ? nullptr : &*found;
  }

  static void TellList(const Actor& player, PrimeShopList list, const Products& products) {
    player.Tell(packets::PrimeShopProducts(list, Bag::Count(player, Bag::Money), products));
  }
  // Takes any collection of ids and keeps its order: favorites come by ascending id, recent ones
  // with the latest first. Ids without an article are skipped, so a stored favorite need not exist
  // in the catalog.
  void TellChosen(const Actor& player, PrimeShopList list, const auto& ids) const {
    Products products;
    for (const std::int32_t id : ids) {
      if (const PrimeShopProduct* product = Find(id)) products.push_back(*product);
    }
    TellList(player, list, products);
  }
  void TellFavorites(const Actor& player) {
    TellChosen(player, PrimeShopList::Favorites, visits[player.Id()].favorites);
  }
  void TellRecent(const Actor& player) { TellChosen(player, PrimeShopList::Recent, visits[player.Id()].recent); }

  // Takes the money if the purchase is valid. Returns the result's code.
  int Pay(Actor& player, const PrimeShopProduct* product, std::int32_t amount) {
    // A missing article and an amount out of range share one code.
    if (!product || amount < 1 || amount > PrimeShopRequests::MaximumAmount) return Sold;
    // The price is widened first, so the multiplication happens in 64 bits.
    const bool pays = bag.Take(player, Bag::Money, std::int64_t(product->price) * amount);
    return pays ? Done : NotEnoughMoney;
  }

  void Buy(Request r) {
    const PrimeShopProduct* product = Find(r.fields.D());
    const std::int32_t amount = r.fields.D();
    // Counts places, not stacks that could still grow: with 120 items even an article that would
    // join a stack is refused. Tested before Pay, so a full bag costs nothing.
    const bool full = r.player.items.size() >= BagPlaces;
    const int result = full ? NoRoom : Pay(r.player, product, amount);
    if (result == Done) {
      // Done implies that Pay saw an article, so the pointer is not null here.
      bag.Give(r.player, product->itemId, std::int64_t(product->count) * amount);
      std::vector<std::int32_t>& recent = visits[r.player.Id()].recent;
      // Erasing first moves a repeated purchase to the front instead of listing it twice: buying 9
      // with 3, 7, 9 stored gives 9, 3, 7.
      std::erase(recent, product->id);
      recent.insert(recent.begin(), product->id);
    }
    r.player.Tell(packets::PrimeShopResult(/*gift=*/false, result));
    if (result == Done) TellRecent(r.player);
  }

  void Give(Request r) {
    const PrimeShopProduct* product = Find(r.fields.D());
    const std::int32_t amount = r.fields.D();
    const std::string receiver = r.fields.S(PrimeShopRequests::ReceiverLimit);
    // The conditions run in order and Pay comes last, so a gift to oneself or to an unknown name
    // takes no money. Case is ignored when comparing with the player's own name.
    const int result = EqualsNoCase(receiver, r.player.body.name) ? OneselfIsNobody
                       : !FindCompanion(world, receiver)          ? NobodyOfThatName
                                                                  : Pay(r.player, product, amount);
    r.player.Tell(packets::PrimeShopResult(/*gift=*/true, result));
  }

  Bag& bag;
  Products catalog;
  std::map<std::int32_t, Visit> visits;  // by player
};

}  // namespace

void AddItemShop(World& world) { world.Add<ItemShop>(); }

}  // namespace orvessa::sandbox
