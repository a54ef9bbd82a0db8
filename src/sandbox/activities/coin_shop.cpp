/*
 * Sells the products of the coin shop for items from the player's bag. A list request makes
 * TellProducts send the catalogue page by page; a purchase goes through Buy, which checks it,
 * takes the price, draws the contents and then gives them. Both rest on Remaining, which sets a
 * product's limit against the shared counts in bought, so the list and the purchase agree on what
 * is left.
 */
#include <algorithm>

#include "sample_game/sidebar.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/world/world.h"
#include "state/sidebar/sidebar_requests.h"

namespace orvessa::sandbox {
namespace {

using sample::CoinProduct;

constexpr int Unlimited = 1'000'000, Costs = 5, ProductsOnPage = 6, Whole = 10'000;
constexpr int ProbabilityOfChance = 1000;  // the packet has 100,000ths of a percent, CoinProduct has hundredths

class CoinShop final : public Feature {
 public:
  explicit CoinShop(World& world) : Feature(world) {
    world.On(SidebarRequest::ShopList, [this](Request r) {
      if (r.fields.C() == SidebarShop::Tessar) TellProducts(r.player);
    });
    world.On(SidebarRequest::ShopBuy, [this](Request r) { Buy(r); });
  }

 private:
  int Remaining(const Actor& player, const CoinProduct& product) {
    // The lookup creates a count of 0 for a product not bought yet. A limit of 5 with 2 bought
    // leaves 3.
    return product.limit == 0 ? Unlimited : product.limit - bought[player.Id()][product.id];
  }

  void TellProducts(const Actor& player) {
    const auto products = sample::CoinProducts();
    // Rounds up: 13 products give (13 + 5) / 6 = 3 pages, the last with one product. Without
    // products no page is sent at all.
    const int pages = (int(products.size()) + ProductsOnPage - 1) / ProductsOnPage;
    for (int page = 1; page <= pages; ++page) {
      const auto shown =
          products.subspan((page - 1) * ProductsOnPage)
              .first(std::min<std::size_t>(ProductsOnPage, products.size() - (page - 1) * ProductsOnPage));
      WireWriter w = packets::Begin(SidebarOpcode::ShopPage);
      w.C(SidebarShop::Tessar).C(page).C(pages).D(int(shown.size()));
      for (const CoinProduct& product : shown) Write(w, player, product);
      player.Tell(w.Bytes());
    }
  }

  void Write(WireWriter& w, const Actor& player, const CoinProduct& product) {
    w.D(product.id).D(product.contents.front().id);
    for (int i = 0; i < Costs; ++i) w.D(i == 0 ? product.price.id : 0);
    for (int i = 0; i < Costs; ++i) w.Q(i == 0 ? product.price.count : 0);
    for (int i = 0; i < Costs; ++i) w.H(0);
    w.D(Remaining(player, product)).D(0).D(Unlimited).H(0);
    for (int i = 0; i < Costs; ++i)
      w.D(i < std::ssize(product.contents) ? product.contents[i].chance * ProbabilityOfChance : 0);
  }

  void Buy(Request r) {
    const int type = r.fields.C(), id = r.fields.D(), amount = r.fields.D();
    const auto products = sample::CoinProducts();
    const auto product = std::ranges::find(products, id, &CoinProduct::id);
    Bag& bag = world.Get<Bag>();
    const int level = r.player.body.level;
    // The order matters: the product is tested against end() before it is read, and Take comes
    // last, so nothing is paid when another condition fails.
    const bool sold = type == SidebarShop::Tessar && product != products.end() && amount > 0 &&
                      amount <= Remaining(r.player, *product) && level >= product->minLevel &&
                      level <= product->maxLevel &&
                      bag.Take(r.player, product->price.id, product->price.count * amount);
    if (!sold) return r.player.Tell(Result(id, false).D(0).D(0).Bytes());
    // Keyed by the address of the content, so repeated draws add up to one gift and the address
    // still yields the index in contents.
    std::map<const sample::SidebarItem*, std::int64_t> given;
    for (int i = 0; i < amount; ++i) {
      const sample::SidebarItem& content = Content(*product);
      given[&content] += content.count;
    }
    if (product->limit > 0) bought[r.player.Id()][id] += amount;
    WireWriter w = Result(id, true).D(int(given.size()));
    for (const auto& [item, count] : given) {
      bag.Give(r.player, item->id, count);
      w.C(int(item - product->contents.data())).D(item->id).D(int(count));
    }
    r.player.Tell(w.D(Remaining(r.player, *product)).Bytes());
  }

  static WireWriter Result(int id, bool success) {
    return packets::Begin(SidebarOpcode::PurchaseResult).C(!success).C(SidebarShop::Tessar).D(id);
  }

  const sample::SidebarItem& Content(const CoinProduct& product) {
    int roll = product.contents.size() > 1 ? world.Roll(Whole) : 0;
    for (const sample::SidebarItem& item : product.contents) {
      // Each chance is subtracted until the roll falls below 0: with chances of 7000 and 3000, a
      // roll of 8200 goes to 1200 and then to -1800, which picks the second.
      if ((roll -= item.chance) < 0) return item;
    }
    // Reached when the chances together do not exceed the roll, so the first content also takes
    // the share that is left over.
    return product.contents.front();
  }

  std::map<std::int32_t, std::map<int, int>> bought;  // by player and product
};

}  // namespace

void AddCoinShop(World& world) { world.Add<CoinShop>(); }

}  // namespace orvessa::sandbox
