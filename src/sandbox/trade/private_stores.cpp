/*
 * Runs private stores, both those of players and those of the sandbox's keepers. SetUp sends a
 * player his earlier lines and his loose items, then OpenSelling or OpenBuying checks his list and
 * Open starts the stall. Others trade with it through TellGoods, Purchase and Sale, while Tick
 * sends made-up customers to players' stores through Serve. All of them work on the lines in the
 * stores map, and a trade ends in CloseIfEmpty. A player's goods stay in his bag while on sale, so
 * his lines are only promises; a sandbox keeper's lines are his whole stock.
 */
#include <algorithm>

#include "runtime/numbers.h"
#include "sample_game/items.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/sandbox_options.h"
#include "sandbox/trade/counter.h"
#include "sandbox/trade/keepers.h"
#include "state/messages/message_ids.h"
#include "state/private_stores/private_stores_requests.h"

namespace orvessa::sandbox {
namespace {

namespace item = sample::item;
using Op = StoreOperation;

constexpr int SellAction = 10, BuyAction = 28, PackageAction = 61;
// A cost that has reached this value has saturated, so Purchase and Sale treat it as one that
// cannot be paid.
constexpr std::int64_t Largest = std::numeric_limits<std::int64_t>::max();
constexpr double RestockSeconds = 20;

// For a keeper who buys, the count is how many he wants. The price is for one piece.
struct Ware {
  std::int32_t itemId;
  std::int64_t count, price;
};
struct Seat {
  const char *name, *sign;
  std::int32_t operation;
  std::vector<Ware> wares;
};
// Stores and restocking timers keep pointers to these seats, so the vector must outlive them and
// must not change once it is built.
const std::vector<Seat>& Seats() {
  static const std::vector<Seat> seats{
      {"Зорян",
       "Дары моря и леса",
       Op::Sell,
       {{item::Herring, 40, 10},
        {item::WolfPelt, 6, 70},
        {item::HealingPotion, 30, 45},
        {item::Pearl, 2, 2200},
        {item::Lantern, 1, 900},
        {item::TideBlade, 1, 450'000}}},
      {"Велена",
       "Куплю шкуры и руду",
       Op::Buy,
       {{item::Herring, 100, 9}, {item::WolfPelt, 10, 66}, {item::IronOre, 40, 33}, {item::BoarTusk, 5, 95}}},
      {"Ратмир", "Всё для рыбалки", Op::PackageSell, {{item::FishingRod, 1, 700}, {item::Bait, 50, 2}}},
  };
  return seats;
}

// This price is only shown next to the store's own. An unknown item gets 0 instead of failing.
std::int64_t ShopPrice(std::int32_t itemId) {
  const sample::Item* item = sample::FindItem(itemId);
  return item ? item->price : 0;
}

// Stores of players, and the sandbox's own in a row on the quay. A player's store gets customers. Command: "market"
// opens that row around the player.
class PrivateStores final : public Feature {
 public:
  explicit PrivateStores(World& world) : Feature(world), bag(world.Get<Bag>()) {
    world.OnAction(SellAction, [this](Request r) { SetUp(r, Op::SellSetup); });
    world.OnAction(PackageAction, [this](Request r) { SetUp(r, Op::SellSetup, /*package=*/true); });
    world.OnAction(BuyAction, [this](Request r) { SetUp(r, Op::BuySetup); });
    world.On(PrivateStoreRequest::ManageSell, [this](Request r) { SetUp(r, Op::SellSetup); });
    world.On(PrivateStoreRequest::ManageBuy, [this](Request r) { SetUp(r, Op::BuySetup); });
    for (const int quit : {PrivateStoreRequest::QuitSell, PrivateStoreRequest::QuitBuy})
      world.On(quit, [&world](Request r) { CloseStall(world, r.player); });
    // The sign arrives separately from the goods and waits in the store, which is created if need
    // be, until Open puts it up.
    for (const int message : {PrivateStoreRequest::SellMessage, PrivateStoreRequest::BuyMessage})
      world.On(message,
               [this](Request r) { stores[r.player.Id()].sign = r.fields.S(PrivateStoresRequests::MaximumTitle); });
    world.On(PrivateStoreRequest::OpenSell, [this](Request r) { OpenSelling(r); });
    world.On(PrivateStoreRequest::OpenBuy, [this](Request r) { OpenBuying(r); });
    world.On(PrivateStoreRequest::Purchase, [this](Request r) { Purchase(r); });
    world.On(PrivateStoreRequest::Sale, [this](Request r) { Sale(r); });
    world.OnCommand("market", [this](const Command& c) { OpenRow(&c.player); });
  }

  std::vector<StallWare> Wares() {
    std::vector<StallWare> wares;
    for (const auto& [id, store] : stores) {
      const Actor* keeper = world.Find(id);
      // Lines outlive a closed stall because SetUp offers them again, so the keeper's present
      // state decides whether they count as wares.
      if (!keeper || !keeper->body.HasPrivateStore()) continue;
      for (const Line& line : store.lines) wares.push_back({keeper, line.item, line.price});
    }
    return wares;
  }

  void Populate() override {
    if (world.inhabitants >= SandboxOptions::AllInhabitants) OpenRow();
  }

  // OpenStall sends a sign only at the moment of opening, so a newcomer has to be told about the
  // stalls that are already there.
  void Entered(Actor& player) override {
    for (const auto& [id, actor] : world.Actors()) {
      if (actor.body.HasStoreSign()) player.Tell(SignOf(actor));
    }
  }

  // Takes the player's stall out of trade. His lines and sign stay in the map.
  void Leaving(Actor& player) override { player.body.operationType = Op::None; }

  // Selecting the keeper a second time shows his goods.
  bool Chosen(Actor& player, std::int32_t objectId) override {
    Actor* keeper = world.Find(objectId);
    // Returning false means that this click does not open a store: the keeper is missing, is the
    // player himself, was not selected before, or has no open store.
    if (!keeper || keeper == &player || player.targetId != objectId || !keeper->body.HasPrivateStore()) return false;
    // The player walks up to half the trading reach, 125 of 250, so that he is well within the
    // distance KeeperFor checks later.
    world.Approach(player, *keeper, TradeReach / 2, [this](Actor& self, Actor& other) { TellGoods(self, other); });
    return true;
  }

  void Tick() override {
    for (auto& [id, store] : stores) {
      Actor* keeper = world.Find(id);
      // Only keepers with tell set, the players, get made-up customers. The sandbox's own keepers
      // wait for players to come.
      if (!keeper || !keeper->tell || !keeper->body.HasPrivateStore() || world.Now() < store.nextCustomer) continue;
      // Set before serving, so the next customer comes 8 seconds later even if this one trades
      // nothing. Serve may close the stall, but it leaves the entry in the map, which keeps this
      // loop valid.
      store.nextCustomer = world.Now() + CustomerSeconds;
      if (const Actor* customer = Customer(world, *keeper)) Serve(*keeper, store, *customer);
    }
  }

 private:
  struct Line {
    // In a player's buying store the object id is 0, since the item is not there yet. In a selling
    // store it is that of the item in his bag. SetUp tells the two kinds of lines apart by this.
    InventoryItem item;  // with the count that is for sale, or wanted
    std::int64_t price = 0;
  };
  struct Store {
    std::string sign;
    std::vector<Line> lines;
    double nextCustomer = 0;
    const Seat* seat = nullptr;  // place in the row on the quay; null for a player's store
  };
  // An item that a customer wants to buy or sell.
  struct Order {
    // Points into the store's lines, so no line may be added or removed until the orders are done.
    // That is why empty lines are cleared last.
    Line* line;
    std::int32_t objectId;
    std::int64_t count;
  };

  void OpenRow(const Actor* near = nullptr) {
    for (int number = 0; const Seat& seat : Seats()) {
      Actor& keeper = world.Spawn(Keeper(number++, seat.name, seat.operation, near));
      Restock(keeper, seat);
    }
  }

  // Replaces the whole store, giving the wares new object ids and full counts, and opens the stall
  // again. It serves for the first opening as well as for later ones.
  void Restock(Actor& keeper, const Seat& seat) {
    Store& store = stores[keeper.Id()] = {.sign = seat.sign, .seat = &seat};
    for (const Ware& ware : seat.wares)
      store.lines.push_back({Bag::Record(world.NewObjectId(), ware.itemId, ware.count), ware.price});
    OpenStall(world, keeper, seat.operation, seat.sign);
  }

  // Removes empty lines, and closes the store when none is left.
  void CloseIfEmpty(Actor& keeper, Store& store) {
    std::erase_if(store.lines, [](const Line& line) { return line.item.count == 0; });
    if (!store.lines.empty()) return;
    const bool bought = keeper.body.operationType == Op::Buy;
    keeper.Tell(packets::ScreenText({.text = bought ? "Всё куплено, лавка закрыта" : "Всё продано, лавка закрыта"}));
    CloseStall(world, keeper);
    if (!store.seat) return;
    // CloseStall makes him stand up shortly, and being busy for the same 20 seconds keeps him here
    // until Restock seats him again.
    keeper.busyUntil = world.Now() + RestockSeconds;  // he stays in his place
    // The seat is captured by itself, so the timer does not depend on the store, which Restock
    // overwrites.
    world.After(RestockSeconds, keeper, [this, seat = store.seat](Actor& actor) { Restock(actor, *seat); });
  }

  // ---- Setting up

  void SetUp(Request r, std::int32_t operation, bool package = false) {
    Actor& player = r.player;
    // An open store has a sign and is refused here, so a player must quit it before he can change
    // its list.
    if (!MaySetUpStall(player)) return r.Refuse();
    world.Stop(player);
    player.body.operationType = operation;
    world.Show(player);

    const bool buys = operation == Op::BuySetup;
    const int opcode = buys ? PrivateStoreOpcode::OwnBuyList : PrivateStoreOpcode::OwnSellList;
    // A copy is filtered, which leaves the stored lines as they were until Open replaces them.
    std::vector<Line> listed = stores[player.Id()].lines;
    std::erase_if(listed, [&](const Line& line) {
      const auto carried = std::ranges::find(player.items, line.item.objectId, &InventoryItem::objectId);
      // Drops lines of the other kind: a selling list loses those with object id 0, a buying list
      // those with any other. A selling list also loses items the player no longer carries or now
      // wears.
      return (line.item.objectId == 0) != buys || (!buys && (carried == player.items.end() || carried->equipped));
    });
    // The list goes out in two packets with the same opcode, numbered 1 and 2: first the lines
    // already chosen, then the things he can choose from. The package flag is sent only for
    // selling, and the wanted count only for buying.
    WireWriter first = packets::Begin(opcode).C(1).D(player.Id());
    if (!buys) first.D(package);
    first.Q(Bag::Count(player, Bag::Money)).D(int(listed.size()));
    for (const Line& line : listed) {
      first.B(packets::ItemRecords({line.item})).Q(line.price).Q(ShopPrice(line.item.itemId));
      if (buys) first.Q(line.item.count);
    }
    player.Tell(first.Bytes());

    std::vector<InventoryItem> loose = player.items;
    std::erase_if(loose, [](const InventoryItem& item) {
      return item.equipped || item.itemId == Bag::Money || item.IsQuestItem();
    });
    WireWriter second = packets::Begin(opcode).C(2).D(int(loose.size())).D(int(loose.size()));
    for (const InventoryItem& item : loose) second.B(packets::ItemRecords({item})).Q(ShopPrice(item.itemId));
    player.Tell(second.Bytes());
  }

  // Called only when the whole list has passed its checks. The first customer comes 8 seconds
  // after opening, not at once.
  void Open(Actor& player, std::int32_t operation, std::vector<Line> lines) {
    Store& store = stores[player.Id()];
    store.lines = std::move(lines);
    store.nextCustomer = world.Now() + CustomerSeconds;
    OpenStall(world, player, operation, store.sign);
  }

  void OpenSelling(Request r) {
    const bool package = r.fields.D() != 0;
    // The rows are gathered in a local list, so a bad row refuses the request without touching the
    // present store.
    std::vector<Line> lines(r.fields.Count(PrivateStoresStore::MaximumRows));
    for (Line& line : lines) {
      const auto carried = std::ranges::find(r.player.items, r.fields.D(), &InventoryItem::objectId);
      const std::int64_t count = r.fields.Q();
      line.price = r.fields.Q();
      r.fields.S(0);
      // The player may offer part of a stack, such as 5 of 20, but nothing he wears. A price of 0
      // is allowed.
      if (carried == r.player.items.end() || carried->equipped || count < 1 || count > carried->count || line.price < 0)
        return r.Refuse();
      line.item = *carried;
      line.item.count = count;
    }
    Open(r.player, package ? Op::PackageSell : Op::Sell, std::move(lines));
  }

  void OpenBuying(Request r) {
    // These are 12 + 16 + 4 + 7 = 39 bytes in each row. They must be skipped exactly, or the next
    // row would be read from the wrong place.
    constexpr int UnusedBytes = 3 * 4 + 8 * 2 + 4 + 7;
    std::vector<Line> lines(r.fields.Count(PrivateStoresStore::MaximumRows));
    std::int64_t cost = 0;
    for (Line& line : lines) {
      line.item = Bag::Record(0, r.fields.D(), 0);
      line.item.enchant = r.fields.H();
      r.fields.H();
      line.item.count = r.fields.Q();
      line.price = r.fields.Q();
      r.fields.Skip(UnusedBytes);
      r.fields.S(0);
      if (line.item.count < 1 || line.price < 0) return r.Refuse();
      // Wanting 10 pieces at 66 and 40 at 33 costs 660 + 1320 = 1980. The sums stop at the largest
      // value instead of wrapping round to a small one that would pass the check below.
      cost = AddSaturating(cost, MultiplySaturating(line.item.count, line.price));
    }
    // The player must carry enough for the full list when he opens. The money is not set aside, so
    // Sale and Serve take it anew at each trade and may find too little.
    if (cost > Bag::Count(r.player, Bag::Money)) return r.player.Tell(MessageId::NotEnoughMoney);
    Open(r.player, Op::Buy, std::move(lines));
  }

  // ---- Trading

  void TellGoods(const Actor& player, const Actor& keeper) {
    // Here it is the keeper who buys, so the player looking at the list is the one who sells.
    const bool buys = keeper.body.operationType == Op::Buy;
    const std::vector<Line>& lines = stores[keeper.Id()].lines;
    WireWriter w = packets::Begin(buys ? PrivateStoreOpcode::BuyList : PrivateStoreOpcode::SellList).D(keeper.Id());
    if (!buys) w.D(keeper.body.operationType == Op::PackageSell);
    w.Q(Bag::Count(player, Bag::Money)).D(0).D(int(lines.size()));
    for (int place = 0; const Line& line : lines) {
      InventoryItem shown = line.item;
      if (buys) {  // the customer's item that would fit
        const auto his = std::ranges::find_if(player.items, [&](const InventoryItem& item) {
          return item.itemId == line.item.itemId && !item.equipped && item.enchant == line.item.enchant;
        });
        // With 15 matching pelts in the bag and 10 wanted, 10 are shown under the object id of his
        // stack. With none, both the id and the count are 0, though the line is still listed.
        shown.objectId = his == player.items.end() ? 0 : his->objectId;
        shown.count = his == player.items.end() ? 0 : std::min(his->count, line.item.count);
      }
      w.B(packets::ItemRecords({shown}));
      if (buys) w.D(++place);
      w.Q(line.price).Q(ShopPrice(line.item.itemId));
      if (buys) w.Q(line.item.count);
    }
    player.Tell(w.Bytes());
  }

  // Returns the keeper, if he is near and his store is still open for this.
  Actor* KeeperFor(Request r, bool buys) {
    Actor* keeper = world.Find(r.fields.D());
    const bool open = keeper && keeper != &r.player && keeper->body.HasPrivateStore() &&
                      (keeper->body.operationType == Op::Buy) == buys;
    return open && HorizontalDistance(keeper->body.position, r.player.body.position) <= TradeReach ? keeper : nullptr;
  }

  void Purchase(Request r) {
    Actor* keeper = KeeperFor(r, /*buys=*/false);
    if (!keeper) return r.player.Tell(MessageId::NotAllowed);
    Store& store = stores[keeper->Id()];
    std::vector<Order> orders(r.fields.Count(PrivateStoresStore::MaximumRows));
    std::int64_t cost = 0;
    for (Order& order : orders) {
      order.objectId = r.fields.D();
      order.count = r.fields.Q();
      const std::int64_t price = r.fields.Q();
      const auto line = std::ranges::find(store.lines, order.objectId, [](const Line& l) { return l.item.objectId; });
      // The price in the request must equal the present one. If the keeper has reopened with other
      // prices since the list was shown, the purchase fails instead of charging a sum the buyer
      // has not seen.
      if (line == store.lines.end() || price != line->price || order.count < 1 || order.count > line->item.count)
        return r.player.Tell(MessageId::NotAllowed);
      order.line = &*line;
      cost = AddSaturating(cost, MultiplySaturating(order.count, price));
    }
    // A package is whole when there are as many orders as lines and each order takes its line's
    // full count.
    const bool whole = orders.size() == store.lines.size() &&
                       std::ranges::all_of(orders, [](const Order& o) { return o.count == o.line->item.count; });
    if (keeper->body.operationType == Op::PackageSell && !whole) return r.player.Tell(MessageId::NotAllowed);
    // Payment is the last check that can stop the purchase. Up to here nothing has changed, and
    // from here on goods move.
    if (cost == Largest || !bag.Take(r.player, Bag::Money, cost)) return r.player.Tell(MessageId::NotEnoughMoney);
    for (const Order& order : orders) {
      InventoryItem bought = order.line->item;
      bought.count = order.count;
      // Only a player's goods have to leave a bag as well. For a sandbox keeper, lowering the
      // count in the line is enough.
      if (keeper->tell) bag.TakeFrom(*keeper, order.objectId, order.count);
      bag.Receive(r.player, bought);
      order.line->item.count -= order.count;
      Report(r.player, MessageId::Bought, *keeper, bought.itemId, order.count);
    }
    // Likewise only a player is paid. What a sandbox keeper takes in is not kept anywhere.
    if (keeper->tell) bag.Give(*keeper, Bag::Money, cost);
    CloseIfEmpty(*keeper, store);
  }

  void Sale(Request r) {
    Actor* keeper = KeeperFor(r, /*buys=*/true);
    if (!keeper) return r.player.Tell(MessageId::NotAllowed);
    Store& store = stores[keeper->Id()];
    std::vector<Order> orders(r.fields.Count(PrivateStoresStore::MaximumRows));
    std::int64_t cost = 0;
    for (Order& order : orders) {
      order.objectId = r.fields.D();
      const std::int32_t itemId = r.fields.D();
      r.fields.D();  // the enchantment
      order.count = r.fields.Q();
      const std::int64_t price = r.fields.Q();
      r.fields.Skip(3 * 4 + 2);
      // Lines are found by item id, because the seller's object id means nothing in the keeper's
      // list. The object id serves to find the stack in the seller's bag.
      const auto line = std::ranges::find(store.lines, itemId, [](const Line& l) { return l.item.itemId; });
      const auto his = std::ranges::find(r.player.items, order.objectId, &InventoryItem::objectId);
      // The count is bounded on both sides: if the keeper wants 40 and the seller has 25, at most
      // 25 can be sold.
      if (line == store.lines.end() || price != line->price || his == r.player.items.end() || his->equipped ||
          his->itemId != itemId || order.count < 1 || order.count > std::min(line->item.count, his->count))
        return r.player.Tell(MessageId::NotAllowed);
      order.line = &*line;
      cost = AddSaturating(cost, MultiplySaturating(order.count, price));
    }
    // A keeper who is a player pays from his bag, and the sale stops here if he has spent the
    // money since opening. A sandbox keeper pays without a purse.
    if (cost == Largest || (keeper->tell && !bag.Take(*keeper, Bag::Money, cost)))
      return r.player.Tell(MessageId::NotAllowed);
    for (const Order& order : orders) {
      const auto sold = bag.TakeFrom(r.player, order.objectId, order.count);
      // The item goes on to the keeper only if he is a player; otherwise it is simply gone from
      // the seller's bag.
      if (keeper->tell && sold) bag.Receive(*keeper, *sold);
      order.line->item.count -= order.count;
      Report(r.player, MessageId::Sold, *keeper, order.line->item.itemId, order.count);
    }
    bag.Give(r.player, Bag::Money, cost);
    CloseIfEmpty(*keeper, store);
  }

  // Buys the first item of a player's store, or sells him as much as he can pay for. A package is sold as a whole.
  void Serve(Actor& keeper, Store& store, const Actor& customer) {
    const std::int32_t operation = keeper.body.operationType;
    // The keeper may have used, dropped or worn his goods since opening, so each line is compared
    // with the bag.
    const auto isThere = [&](const Line& line) {
      const InventoryItem* carried = Bag::Loose(keeper, line.item.objectId);
      return carried && carried->count >= line.item.count;
    };
    // A package is checked in full beforehand, so that the loop does not sell one half of it and
    // then find the other half missing.
    if (operation == Op::PackageSell && !std::ranges::all_of(store.lines, isThere)) return CloseStall(world, keeper);
    for (Line& line : store.lines) {
      InventoryItem& item = line.item;
      if (operation == Op::Buy) {
        // If he wants 10 at 70 each and has 500, 500 / 70 gives 7. He pays 490 and still wants 3.
        // A price of 0 is handled apart, as dividing by it is not possible.
        const std::int64_t count =
            line.price == 0 ? item.count : std::min(item.count, Bag::Count(keeper, Bag::Money) / line.price);
        // When he cannot pay for even one piece, the customer leaves and the store stays open. The
        // product cannot overflow, since it is no more than the money he has.
        if (count == 0 || !bag.Take(keeper, Bag::Money, count * line.price)) return;
        InventoryItem bought = item;
        bought.count = count;
        bag.Receive(keeper, bought);
        Report(keeper, MessageId::Bought, customer, item.itemId, count);
        item.count -= count;
      } else {
        // Goods that are no longer in the bag close the store, as the sign would promise what he
        // cannot deliver.
        if (!bag.TakeFrom(keeper, item.objectId, item.count)) return CloseStall(world, keeper);
        if (const std::int64_t paid = MultiplySaturating(item.count, line.price); paid > 0)
          bag.Give(keeper, Bag::Money, paid);
        Report(keeper, MessageId::Sold, customer, item.itemId, item.count);
        // Marks the line as sold out. It is removed by CloseIfEmpty after the loop, because
        // erasing it here would break the iteration.
        item.count = 0;
      }
      // One visit deals with one line, while a package goes through them all.
      if (operation != Op::PackageSell) break;
    }
    CloseIfEmpty(keeper, store);
  }

  // Tells only the given player; the other side appears in the message by name.
  static void Report(const Actor& player, int message, const Actor& other, std::int32_t itemId, std::int64_t count) {
    player.Tell(
        message,
        {{.text = other.body.name}, {.type = SystemMessageArgument::Item, .id = itemId}, NumberArgument(count)});
  }

  Bag& bag;
  std::map<std::int32_t, Store> stores;  // by keeper
};

}  // namespace

std::vector<StallWare> StallWares(World& world) { return world.Get<PrivateStores>().Wares(); }

void AddPrivateStores(World& world) { world.Add<PrivateStores>(); }

}  // namespace orvessa::sandbox
