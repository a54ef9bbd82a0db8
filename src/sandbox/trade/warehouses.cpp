/*
 * Stores players' items on a shelf of their own and hands them back. The two bypass commands only
 * show a list; the client's later request names rows of object id and count. ReadRows checks those
 * rows against the same source the list came from: the loose things for a deposit, the shelf for a
 * withdrawal. Room and, for a deposit, the fee are settled before the first item moves, so a
 * request turned down there leaves every item where it was.
 */
#include <algorithm>
#include <map>

#include "sandbox/packets/commerce_packets.h"
#include "sandbox/trade/counter.h"
#include "sandbox/world/world.h"
#include "state/messages/message_ids.h"
#include "state/shop/commerce_requests.h"

namespace orvessa::sandbox {
namespace {

constexpr int PrivateWarehouse = 1;
constexpr std::int64_t Fee = 30;  // for each row

// Gordey's warehouse, which stores each player's items.
class Warehouses final : public Feature {
 public:
  explicit Warehouses(World& world) : Feature(world), bag(world.Get<Bag>()) {
    world.OnBypass("deposit", [this](const Command& c) { TellList(c.player, /*deposit=*/true); });
    world.OnBypass("withdraw", [this](const Command& c) { TellList(c.player, /*deposit=*/false); });
    world.On(CommerceRequest::Deposit, [this](Request r) { Store(r); });
    world.On(CommerceRequest::Withdraw, [this](Request r) { Fetch(r); });
  }

 private:
  struct Row {
    std::int32_t objectId;
    std::int64_t count;
  };

  void TellList(const Actor& player, bool deposit) {
    const std::vector<InventoryItem> items = deposit ? LooseThings(player) : kept[player.Id()];
    const int slots = int(player.items.size());
    player.Tell(
        packets::WarehouseStart(deposit, PrivateWarehouse, Bag::Count(player, Bag::Money), slots, int(items.size())));
    player.Tell(packets::WarehouseList(deposit, PrivateWarehouse, slots, items));
  }

  // Returns nothing when an item is missing or named twice.
  static std::optional<std::vector<Row>> ReadRows(Request r, const std::vector<InventoryItem>& things) {
    std::vector<Row> rows;
    for (int left = r.fields.Count(CommerceStore::MaximumRows); left > 0; --left) {
      const Row row{r.fields.D(), r.fields.Q()};
      const auto found = std::ranges::find(things, row.objectId, &InventoryItem::objectId);
      // One bad row voids the whole request. From a stack of 20, counts of 1 to 20 pass, while 0
      // or 21 do not, so the subtraction in Fetch cannot go below zero.
      if (found == things.end() || row.count < 1 || row.count > found->count) return std::nullopt;
      // Each row is checked against the full stack, so two rows of 15 from a stack of 20 would
      // both pass the test above.
      if (std::ranges::count(rows, row.objectId, &Row::objectId) > 0) return std::nullopt;
      rows.push_back(row);
    }
    return rows;
  }

  void Store(Request r) {
    const auto rows = ReadRows(r, LooseThings(r.player));
    std::vector<InventoryItem>& shelf = kept[r.player.Id()];
    if (!rows) {
      r.player.Tell(MessageId::NotEnoughItems);
      return r.Refuse();
    }
    // Each row counts as a new place here, even if it will join a stack that is already on the
    // shelf.
    if (shelf.size() + rows->size() > WarehousePlaces) return r.player.Tell(MessageId::NoRoom);
    // Three rows cost 90, whatever their counts.
    if (!bag.Take(r.player, Bag::Money, Fee * std::ssize(*rows))) return r.player.Tell(MessageId::NotEnoughMoney);
    for (const Row& row : *rows) {
      InventoryItem item = *Bag::Loose(r.player, row.objectId);
      bag.TakeFrom(r.player, row.objectId, row.count);
      item.count = row.count;
      // Things with a body part keep an entry each; others join the entry with the same item id.
      const auto stack = item.bodyPart ? shelf.end() : std::ranges::find(shelf, item.itemId, &InventoryItem::itemId);
      if (stack != shelf.end()) {
        stack->count += item.count;
      } else {
        // A part of the stack may stay in the bag under the old id: storing 5 of 20 leaves 15
        // there, so the shelf entry needs its own.
        item.objectId = world.NewObjectId();
        shelf.push_back(item);
      }
    }
  }

  void Fetch(Request r) {
    std::vector<InventoryItem>& shelf = kept[r.player.Id()];
    const auto rows = ReadRows(r, shelf);
    if (!rows) return r.Refuse();
    if (r.player.items.size() + rows->size() > BagPlaces) return r.player.Tell(MessageId::NoRoom);
    for (const Row& row : *rows) {
      const auto held = std::ranges::find(shelf, row.objectId, &InventoryItem::objectId);
      // A copy, because the erase below may remove the entry that `held` points to.
      InventoryItem item = *held;
      item.count = row.count;
      held->count -= row.count;
      if (held->count == 0) shelf.erase(held);
      bag.Receive(r.player, item);
    }
  }

  Bag& bag;
  std::map<std::int32_t, std::vector<InventoryItem>> kept;  // by player
};

}  // namespace

void AddWarehouses(World& world) { world.Add<Warehouses>(); }

}  // namespace orvessa::sandbox
