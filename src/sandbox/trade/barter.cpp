/*
 * Exchanges items for other items by a fixed list. The constructor turns the sample exchanges into
 * entries, which are then sent to the client as they are and also used to check its choice.
 * Exchange tests the amount and all ingredients before it takes the first one, then hands out the
 * products.
 */
#include <algorithm>

#include "runtime/numbers.h"
#include "sample_game/market.h"
#include "sandbox/packets/multisell_packets.h"
#include "sandbox/trade/counter.h"
#include "sandbox/world/world.h"
#include "state/messages/message_ids.h"

namespace orvessa::sandbox {
namespace {

constexpr std::int32_t TildasList = 300;

// The record is temporary and serves to look up the body part and the type.
ExchangeIngredient Line(const sample::ExchangePart& part) {
  const InventoryItem item = Bag::Record(0, part.itemId, part.count);
  return {.itemId = part.itemId,
          .count = part.count,
          .bodyPart = std::int64_t(item.bodyPart),
          .type = item.type,
          .enchant = std::uint16_t(part.enchant)};
}

// Tilda's exchange of items for other items.
class Barter final : public Feature {
 public:
  explicit Barter(World& world) : Feature(world), bag(world.Get<Bag>()) {
    for (const sample::Exchange& exchange : sample::Exchanges()) {
      // Ids count from 1, because the size is read before the entry is added.
      ExchangeEntry entry{.id = int(entries.size()) + 1, .stackable = exchange.many};
      for (const sample::ExchangePart& part : exchange.gives) {
        if (part.count > 0) entry.products.push_back(Line(part));
      }
      for (const sample::ExchangePart& part : exchange.takes) {
        if (part.count > 0) entry.ingredients.push_back(Line(part));
      }
      entries.push_back(std::move(entry));
    }
    world.OnBypass("multisell", [this](const Command& c) {
      c.player.Tell(packets::MultiSell({.listId = TildasList, .entries = entries}));
    });
    world.On(MultiSellOpcode::Choose, [this](Request r) { Exchange(r); });
  }

 private:
  // Leaves out equipped items, as Take does, so what is counted here can also be taken.
  static std::int64_t Held(const Actor& player, std::int32_t itemId) {
    std::int64_t held = 0;
    for (const InventoryItem& item : player.items) held += item.itemId == itemId && !item.equipped ? item.count : 0;
    return held;
  }

  void Exchange(Request r) {
    const std::int32_t list = r.fields.D(), id = r.fields.D();
    const std::int64_t amount = r.fields.Q();
    const auto entry = std::ranges::find(entries, id, &ExchangeEntry::id);
    const bool offered = list == TildasList && entry != entries.end();
    if (!offered || amount < 1 || amount > MultiSellAmounts::Limit(*entry)) return r.Refuse();
    const auto lacks = [&](const ExchangeIngredient& cost) {
      // A product too large for 64 bits stays at the limit. If it wrapped round, a huge amount
      // could look cheap.
      return Held(r.player, cost.itemId) < MultiplySaturating(cost.count, amount);
    };
    if (std::ranges::any_of(entry->ingredients, lacks)) return r.player.Tell(MessageId::NotEnoughItems);
    for (const ExchangeIngredient& cost : entry->ingredients) Take(r.player, cost.itemId, cost.count * amount);
    for (const ExchangeIngredient& product : entry->products) {
      InventoryItem item = Bag::Record(0, product.itemId, product.count * amount);
      // The record is made without the enchantment, so it is set here.
      item.enchant = product.enchant;
      bag.Receive(r.player, item);
    }
    r.player.Tell(MessageId::ExchangeDone);
  }

  // Takes items from as many stacks or pieces as are needed, those of the least value first.
  void Take(Actor& player, std::int32_t itemId, std::int64_t count) {
    // Tuples compare from left to right and false sorts before true: matching loose items come
    // first, then those without an augmentation, then the lowest enchantment. Of pieces at +5, at
    // +0 and an augmented one at +0, the plain +0 goes first and the augmented one last.
    const auto value = [itemId](const InventoryItem& item) {
      const bool fits = item.itemId == itemId && !item.equipped;
      return std::tuple(!fits, item.augmentation1 != 0, item.enchant);
    };
    // The player must hold at least this many loose items, since the search does not check that
    // its result fits.
    while (count > 0) {
      // Searched anew each round, because taking changes the items. For 7 out of stacks of 5 and
      // 4, the first round takes 5 and the second 2.
      const auto held = std::ranges::min_element(player.items, {}, value);
      const std::int64_t part = std::min(count, held->count);
      bag.TakeFrom(player, held->objectId, part);
      count -= part;
    }
  }

  Bag& bag;
  std::vector<ExchangeEntry> entries;
};

}  // namespace

void AddBarter(World& world) { world.Add<Barter>(); }

}  // namespace orvessa::sandbox
