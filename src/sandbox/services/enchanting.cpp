/*
 * Runs enchanting for single items and for many at once. Each player has a bench that remembers
 * the kind of scroll and, for a single item, the chosen target. Both ways check items with Fits
 * and then go through Attempt, which uses up the scroll, asks Luck and changes the bag. For a
 * single item the order is scroll, target, enchant; many items need only the scroll beforehand.
 */
#include <algorithm>
#include <map>

#include "sample_game/items.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/services/luck.h"
#include "sandbox/world/world.h"
#include "state/enchant/item_enchant_requests.h"
#include "state/enchant/multi_enchant_store.h"

namespace orvessa::sandbox {
namespace {

using Result = ItemEnchantResult;
using packets::Words;

// A chance is in hundredths of a percent, so the risky one is 66.67%.
constexpr int SafeLevel = 3, HighestLevel = 16, RiskyChance = 6'667;
constexpr int Accepted = 0, Refused = 1;

bool IsScroll(std::int32_t itemId) {
  return itemId == sample::item::WeaponScroll || itemId == sample::item::BlessedWeaponScroll ||
         itemId == sample::item::ArmorScroll;
}

// The level before the attempt counts: going from +2 to +3 is certain, going from +3 to +4 is
// risky.
int ChanceOf(const InventoryItem& item) { return item.enchant < SafeLevel ? Luck::Certain : RiskyChance; }

const InventoryItem* FindItem(const Actor& player, std::int32_t objectId) {
  const auto found = std::ranges::find(player.items, objectId, &InventoryItem::objectId);
  return found == player.items.end() ? nullptr : &*found;
}

// Enchanting: a scroll is armed, an item is chosen, and then the scroll is used up on it; or many items at once.
class Enchanting final : public Feature {
 public:
  explicit Enchanting(World& world) : Feature(world), bag(world.Get<Bag>()) {
    using Item = ItemEnchantRequest;
    using Multi = MultiEnchantRequest;
    for (const int scroll :
         {sample::item::WeaponScroll, sample::item::BlessedWeaponScroll, sample::item::ArmorScroll}) {
      // The handler outlives this loop, so it holds its own copy of scroll.
      bag.OnUse(scroll, [this, scroll](Actor& player) {
        // Setting the whole bench also resets the target to 0, so an item chosen under an earlier
        // scroll must be selected again.
        benches[player.Id()] = {scroll};
        player.Tell(Words(ItemEnchantOpcode::ScrollArmed, {scroll}));
      });
    }
    world.On(Item::Scroll, [this](Request r) { PutScroll(r); });
    world.On(Item::Target, [this](Request r) { Select(r); });
    world.On(Item::Enchant, [this](Request r) { Enchant(r); });
    world.On(Item::Cancel, [this](Request r) {
      benches.erase(r.player.Id());
      TellResult(r.player, {Result::CancelledByServer});
    });
    world.On(Item::FailReward, [this](Request r) { TellRisk(r); });
    world.On(Multi::Start, [this](Request r) { Start(r); });
    world.On(Multi::Check, [this](Request r) {
      const std::vector<std::int32_t> ids = ReadIds(r);
      const bool fits =
          std::ranges::all_of(ids, [&](std::int32_t id) { return Fits(r.player, FindItem(r.player, id)); });
      r.player.Tell(Words(MultiEnchantOpcode::CheckAnswer, {fits ? Accepted : Refused}));
    });
    world.On(Multi::Enchant, [this](Request r) { EnchantMany(r); });
    // "enchanted ITEM LEVEL" changes the first such item that the player carries.
    world.OnCommand("enchanted", [this](const Command& c) {
      const auto item = std::ranges::find(c.player.items, c.Number(0), &InventoryItem::itemId);
      if (item == c.player.items.end()) throw ArgumentError("He has no such item");
      bag.Rework(c.player, item->objectId, [&](InventoryItem& reworked) { reworked.enchant = c.Number(1); });
    });
  }

 private:
  struct Bench {
    std::int32_t scroll = 0, target = 0;
  };

  static std::vector<std::int32_t> ReadIds(Request r) {
    std::vector<std::int32_t> ids(r.fields.Count(MultiEnchantStore::MaximumRecords));
    for (std::int32_t& id : ids) id = r.fields.D();
    return ids;
  }

  // Accepts a null item and refuses it, so callers can pass the result of FindItem directly. An
  // item without a grade or already at level 16 is refused as well.
  bool Fits(const Actor& player, const InventoryItem* item) const {
    const auto bench = benches.find(player.Id());
    const sample::Item* known = item ? sample::FindItem(item->itemId) : nullptr;
    if (bench == benches.end() || !known || known->grade == sample::Grade::None || item->enchant >= HighestLevel)
      return false;
    // Both sides must agree: a weapon needs a scroll other than the armor scroll, and anything
    // else needs the armor scroll.
    return (known->kind == sample::ItemKind::Weapon) == (bench->second.scroll != sample::item::ArmorScroll);
  }

  static void TellResult(const Actor& player, const Result& result) {
    player.Tell(packets::Begin(ItemEnchantOpcode::Result)
                    .D(result.code)
                    .D(result.itemId)
                    .Q(result.count)
                    .D(0)
                    .Q(0)
                    .D(result.enchantLevel)
                    .Bytes());
  }

  void PutScroll(Request r) {
    const InventoryItem* scroll = FindItem(r.player, r.fields.D());
    const bool fits = scroll && IsScroll(scroll->itemId);
    if (fits) benches[r.player.Id()] = {scroll->itemId};
    // An object id of 0 tells the client that the scroll was refused; Select answers in the same
    // way for a target.
    r.player.Tell(Words(ItemEnchantOpcode::ScrollAnswer, {fits ? scroll->objectId : 0}));
  }

  void Select(Request r) {
    const InventoryItem* item = FindItem(r.player, r.fields.D());
    if (!Fits(r.player, item)) return r.player.Tell(Words(ItemEnchantOpcode::TargetAnswer, {0}));
    benches[r.player.Id()].target = item->objectId;
    const int chance = ChanceOf(*item);
    r.player.Tell(Words(ItemEnchantOpcode::TargetAnswer, {item->objectId}));
    r.player.Tell(Words(ItemEnchantOpcode::Chances, {1, item->objectId, chance, chance, 0, 0, 0}));
  }

  // What remains after a failure: the item itself below the safe level and under a blessed scroll, else crystals.
  static Result FailureOf(const InventoryItem& item, std::int32_t scroll) {
    // A kept item loses one level but does not go below 0: +2 becomes +1, and +7 under a blessed
    // scroll becomes +6. Under another scroll the +7 item turns into crystals.
    if (item.enchant < SafeLevel || scroll == sample::item::BlessedWeaponScroll)
      return {Result::Kept, item.itemId, 1, std::max(0, item.enchant - 1)};
    // The item must be known to the sample game; callers have made sure of that through Fits.
    const sample::Item& known = *sample::FindItem(item.itemId);
    return {Result::Crystallized, sample::CrystalOf(known.grade), sample::CrystalCount(known)};
  }

  // Foretells what a failure would leave, through the same FailureOf that Attempt uses, so the
  // forecast and the outcome agree. Nothing is changed.
  void TellRisk(Request r) {
    const InventoryItem* item = FindItem(r.player, r.fields.D());
    if (!Fits(r.player, item)) return r.Refuse();
    const Result left = FailureOf(*item, benches[r.player.Id()].scroll);
    r.player.Tell(
        Words(ItemEnchantOpcode::FailReward, {item->objectId, 0, 0, 1, left.itemId, std::int32_t(left.count)}));
  }

  // Uses up a scroll on the item, and returns the result.
  Result Attempt(Actor& player, std::int32_t objectId, std::int32_t scroll) {
    // A copy, because the scroll leaves the player's items next and the result is still computed
    // from the item's old state.
    const InventoryItem item = *FindItem(player, objectId);
    bag.Take(player, scroll);
    const bool good = world.Get<Luck>().Smiles(ChanceOf(item));
    const Result result = good ? Result{Result::Succeeded, item.itemId, 1, item.enchant + 1} : FailureOf(item, scroll);
    // Success and a kept item both carry the new level in the result, so one Rework serves the
    // two; only crystals replace the object itself.
    if (result.code == Result::Crystallized) {
      bag.Destroy(player, objectId);
      bag.Give(player, result.itemId, result.count);
    } else {
      bag.Rework(player, objectId, [&](InventoryItem& reworked) { reworked.enchant = result.enchantLevel; });
    }
    return result;
  }

  void Enchant(Request r) {
    const std::int32_t objectId = r.fields.D();
    // Copied, so that clearing the stored target below does not affect this attempt.
    const Bench bench = benches[r.player.Id()];
    // The item and the scrolls are checked again, since the bag may have changed after the target
    // was chosen.
    if (bench.target != objectId || !Fits(r.player, FindItem(r.player, objectId)) ||
        Bag::Count(r.player, bench.scroll) < 1)
      return r.Refuse();
    // The scroll stays armed, but a further attempt needs a new selection.
    benches[r.player.Id()].target = 0;
    TellResult(r.player, Attempt(r.player, objectId, bench.scroll));
  }

  void Start(Request r) {
    const std::int32_t objectId = r.fields.D();
    const InventoryItem* scroll = FindItem(r.player, objectId);
    const bool fits = scroll && IsScroll(scroll->itemId);
    if (fits) benches[r.player.Id()] = {scroll->itemId};
    // Unlike the answer for a single item, this one returns the requested object id even on
    // refusal; the second number tells the outcome, with 0 for accepted.
    r.player.Tell(Words(MultiEnchantOpcode::StartAnswer, {objectId, fits ? Accepted : Refused}));
  }

  void EnchantMany(Request r) {
    r.fields.C();
    const std::vector<std::int32_t> ids = ReadIds(r);
    const std::int32_t scroll = benches[r.player.Id()].scroll;
    // All or nothing: one unfit item, or fewer scrolls than items, refuses the whole request
    // before a scroll is spent.
    const bool fits = std::ranges::all_of(ids, [&](std::int32_t id) { return Fits(r.player, FindItem(r.player, id)); });
    WireWriter w = packets::Begin(MultiEnchantOpcode::Result);
    if (!fits || Bag::Count(r.player, scroll) < std::ssize(ids)) return r.player.Tell(w.C(false).Bytes());

    // The counts precede their records in the packet but are known only after the attempts, so the
    // records are gathered separately.
    WireWriter successes, failures, rewards;
    int succeeded = 0, failed = 0, broken = 0;
    for (const std::int32_t id : ids) {
      const Result result = Attempt(r.player, id, scroll);
      ++(result.Success() ? succeeded : failed);
      (result.Success() ? successes : failures).D(id).D(result.enchantLevel);
      // A destroyed item is also among the failures: one success, one kept item and one destroyed
      // item give succeeded 1, failed 2 and broken 1.
      if (!result.Destroyed()) continue;
      ++broken;
      rewards.D(result.itemId).D(std::int32_t(result.count));
    }
    w.C(true).D(succeeded).B(successes.Bytes()).D(failed).B(failures.Bytes());
    if (failed == 0) w.D(0);
    r.player.Tell(w.D(broken).B(rewards.Bytes()).D(0).Bytes());
  }

  Bag& bag;
  std::map<std::int32_t, Bench> benches;  // by player
};

}  // namespace

void AddEnchanting(World& world) { world.Add<Enchanting>(); }

}  // namespace orvessa::sandbox
