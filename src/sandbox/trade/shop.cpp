/*
 * Keeps a shop counter whose goods and limited stock are shared by all players, while the refunds
 * are kept for each player. The bypass sends the lists, and Buy, Sell and GiveBack handle the
 * requests that follow. Each of them reads and checks every row before it moves money or items,
 * then sends the selling and refund lists again so that the client's positions match. The file
 * also provides LooseThings, which player trades use as well.
 */
#include <algorithm>
#include <map>

#include "runtime/numbers.h"
#include "sample_game/market.h"
#include "sandbox/packets/commerce_packets.h"
#include "sandbox/trade/counter.h"
#include "sandbox/world/world.h"
#include "state/messages/message_ids.h"
#include "state/packet_checks.h"
#include "state/shop/commerce_requests.h"

namespace orvessa::sandbox {
namespace {

constexpr std::int32_t ShopList = 101;
// A player can get back only his latest 12 sales; older ones are dropped.
constexpr std::size_t KeptRefunds = 12;

// The item must exist in the sample data, as the result of the search is used unchecked.
std::int64_t PriceOf(std::int32_t itemId) { return sample::FindItem(itemId)->price; }

// Ivona's counter: she sells, buys at half the price, and gives back what she has just bought.
class Shop final : public Feature {
 public:
  explicit Shop(World& world) : Feature(world), bag(world.Get<Bag>()) {
    for (const sample::Ware& ware : sample::ShopWares()) {
      // A stock of 0 or less in the sample data means unlimited, which is stored as a count of -1
      // with the flag set.
      const bool limited = ware.stock > 0;
      goods.push_back({.item = Bag::Record(0, ware.itemId, limited ? ware.stock : -1),
                       .price = PriceOf(ware.itemId),
                       .unlimitedStock = !limited});
    }
    world.OnBypass("shop", [this](const Command& c) {
      c.player.Tell(
          packets::MerchantBuyList(Bag::Count(c.player, Bag::Money), ShopList, int(c.player.items.size()), goods));
      TellSellLists(c.player, /*completed=*/false);
    });
    world.On(CommerceRequest::Buy, [this](Request r) { Buy(r); });
    world.On(CommerceRequest::Sell, [this](Request r) { Sell(r); });
    world.On(CommerceRequest::Refund, [this](Request r) { GiveBack(r); });
    world.On(CommerceRequest::CloseShop, [](Request) {});
  }

 private:
  using Refunds = std::vector<InventoryItem>;

  void Leaving(Actor& player) override { refunds.erase(player.Id()); }

  void TellSellLists(const Actor& player, bool completed) {
    PricedItems sell, back;
    for (const InventoryItem& item : LooseThings(player)) {
      const sample::Item* known = sample::FindItem(item.itemId);
      if (const std::int64_t price = known ? sample::SellingPrice(*known) : 0; price > 0)
        sell.push_back({.item = item, .price = price});
    }
    for (const InventoryItem& item : refunds[player.Id()]) {
      // The refund index is the item's place in the player's refunds, and GiveBack uses it as
      // such. Each refund must therefore be listed, in order. The search result can be used
      // unchecked because Sell accepts only known items.
      back.push_back({.item = item,
                      .price = sample::SellingPrice(*sample::FindItem(item.itemId)) * item.count,
                      .refundIndex = int(back.size())});
    }
    player.Tell(packets::MerchantSellLists(int(player.items.size()), sell, back, completed));
  }

  void Buy(Request r) {
    r.fields.D();
    std::int64_t price = 0;
    std::size_t places = r.player.items.size();
    std::vector<std::pair<PricedItem*, std::int64_t>> wanted;
    for (int left = r.fields.Count(CommerceStore::MaximumRows); left > 0; --left) {
      const std::int32_t itemId = r.fields.D();
      const std::int64_t count = r.fields.Q();
      const auto ware = std::ranges::find(goods, itemId, [](const PricedItem& each) { return each.item.itemId; });
      if (ware == goods.end() || count < 1 || (!ware->unlimitedStock && count > ware->item.count)) return r.Refuse();
      price = AddSaturating(price, MultiplySaturating(ware->price, count));
      // A row takes a new place if the item can be worn or the player has none of it yet. Someone
      // with 10 items who buys a sword and more of the herring he carries ends up with 11.
      places += ware->item.bodyPart != 0 || Bag::Count(r.player, itemId) == 0;
      wanted.emplace_back(&*ware, count);
    }
    // Room is checked before the money is taken, so a refusal for lack of room costs nothing.
    if (places > BagPlaces) return r.player.Tell(MessageId::NoRoom);
    if (!bag.Take(r.player, Bag::Money, price)) return r.player.Tell(MessageId::NotEnoughMoney);
    for (const auto& [ware, count] : wanted) {
      bag.Give(r.player, ware->item.itemId, count);
      if (!ware->unlimitedStock) ware->item.count -= count;
    }
    // Goods that are sold out disappear for all players, and the constructor alone fills the list.
    // The erasing waits until here because the wanted rows point into the goods.
    std::erase_if(goods, [](const PricedItem& ware) { return !ware.unlimitedStock && ware.item.count < 1; });
    TellSellLists(r.player, /*completed=*/true);
  }

  void Sell(Request r) {
    r.fields.D();
    OrderedMap<std::int32_t, std::int64_t> given;  // counts by object id
    for (int left = r.fields.Count(CommerceStore::MaximumRows); left > 0; --left) {
      const std::int32_t objectId = r.fields.D(), itemId = r.fields.D();
      // A repeated object id replaces the earlier count instead of adding to it. Two rows of 6
      // from a stack of 10 sell 6, so the check against the stack holds for the final count.
      const std::int64_t count = given[objectId] = r.fields.Q();
      const InventoryItem* held = Bag::Loose(r.player, objectId);
      const sample::Item* known = sample::FindItem(itemId);
      if (held && held->itemId == itemId && known && sample::SellingPrice(*known) > 0 && Between(count, 1, held->count))
        continue;
      r.player.Tell(MessageId::NotEnoughItems);
      return r.Refuse();
    }
    Refunds& sold = refunds[r.player.Id()];
    for (const auto& [objectId, count] : given) {
      // TakeFrom is expected to succeed, since the loop above has found the stack and its count.
      // The item taken is kept as the refund.
      sold.push_back(*bag.TakeFrom(r.player, objectId, count));
      bag.Give(r.player, Bag::Money, sample::SellingPrice(*sample::FindItem(sold.back().itemId)) * count);
    }
    // With 15 sales the first 3 are erased, which moves the others down. The lists sent next carry
    // the new positions.
    if (sold.size() > KeptRefunds) sold.erase(sold.begin(), sold.end() - KeptRefunds);
    TellSellLists(r.player, /*completed=*/true);
  }

  void GiveBack(Request r) {
    r.fields.D();
    Refunds& sold = refunds[r.player.Id()];
    std::int64_t price = 0;
    std::vector<std::size_t> wanted;
    for (int left = r.fields.Count(CommerceStore::MaximumRows); left > 0; --left) {
      const std::int32_t index = r.fields.D();
      // With no refunds the upper bound is -1, so any index is refused. A repeated index is
      // refused too, because the same item would be charged and handed out twice.
      if (!Between(index, 0, std::ssize(sold) - 1) || std::ranges::count(wanted, index) > 0) return r.Refuse();
      wanted.push_back(index);
      price += sample::SellingPrice(*sample::FindItem(sold[index].itemId)) * sold[index].count;
    }
    if (!bag.Take(r.player, Bag::Money, price)) return r.player.Tell(MessageId::NotEnoughMoney);
    // Erasing moves the later items down, so the highest index goes first. For 0 and 2, erasing 0
    // first would move the item at 2 to 1.
    std::ranges::sort(wanted, std::greater());
    for (const std::size_t index : wanted) {
      bag.Receive(r.player, sold[index]);
      sold.erase(sold.begin() + std::ptrdiff_t(index));
    }
    TellSellLists(r.player, /*completed=*/true);
  }

  Bag& bag;
  PricedItems goods;
  std::map<std::int32_t, Refunds> refunds;  // by player; the price is that of the sale
};

}  // namespace

// Returns copies in the order of the bag, so later changes to the player's items do not affect the
// list.
std::vector<InventoryItem> LooseThings(const Actor& player) {
  std::vector<InventoryItem> things;
  for (const InventoryItem& item : player.items) {
    if (!item.equipped && item.itemId != Bag::Money && !item.IsQuestItem()) things.push_back(item);
  }
  return things;
}

void AddShop(World& world) { world.Add<Shop>(); }

}  // namespace orvessa::sandbox
