/*
 * Gives items their effects when used, and lets players drop, destroy or crystallize them. It
 * plugs into the Bag: Bag::Use calls Consume for items that are neither worn nor have a registered
 * use, and calls the registered uses directly. Dropping, destroying and crystallizing share
 * GiveUp, which checks the request and takes the item out of the bag. The one state kept here is
 * the time at which each player may use an item again.
 */
#include <algorithm>
#include <map>

#include "sample_game/items.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/trade/counter.h"
#include "sandbox/world/loot.h"
#include "sandbox/world/skills.h"
#include "sandbox/world/world.h"
#include "state/inventory/inventory_opcodes.h"

namespace orvessa::sandbox {
namespace {

constexpr int RecipePlaces = 50, StorePlaces = 12, NoReuseGroup = -1;

// Eating, drinking and opening; dropping, destroying and crystallizing.
class ItemUses final : public Feature {
 public:
  explicit ItemUses(World& world) : Feature(world), bag(world.Get<Bag>()) {
    // The Bag has a single consume function, so another assignment would replace this one.
    bag.consume = [this](Actor& player, std::int32_t itemId) { return Consume(player, itemId); };
    bag.OnUse(sample::item::CubWhistle, [&world](Actor& player) { world.FollowLink(player, "pets"); });
    bag.OnUse(sample::item::ScrollOfRevival, [this](Actor& player) { RaiseTarget(player); });
    world.On(InventoryRequestOpcode::DestroyItem, [this](Request r) { GiveUp(r); });
    world.On(InventoryRequestOpcode::DropItem, [this](Request r) { Drop(r); });
    world.On(InventoryRequestOpcode::CrystallizeItem, [this](Request r) { Crystallize(r); });
    world.OnCommand("everything", [this](const Command& c) {
      for (const sample::Item& item : sample::Items()) {
        // Gives only what is missing, so repeating the command does not pile items up.
        if (Bag::Count(c.player, item.id) == 0) bag.Give(c.player, item.id, item.Stacks() ? c.Number(0, 5) : 1);
      }
    });
  }

 private:
  void Entered(Actor& player) override {
    player.Tell(
        packets::InventoryLimits(BagPlaces, WarehousePlaces, RecipePlaces, RecipePlaces, StorePlaces, StorePlaces));
  }

  // Checks everything before it takes the item, so a use that returns false costs nothing.
  bool Consume(Actor& player, std::int32_t itemId) {
    const sample::Item* item = sample::FindItem(itemId);
    // An item not used before gets the entry 0 here, which counts as ready.
    if (!item || world.Now() < readyAt[{player.Id(), itemId}]) return false;
    const sample::Skill* skill = sample::FindSkill(item->skill);
    const bool lasts = skill && skill->seconds > 0, goesHome = itemId == sample::item::ScrollOfReturn;
    const bool restores = item->restoresHp + item->restoresMp + item->restoresCp > 0;
    // An item that restores nothing, has no lasting effect, does not lead home and contains
    // nothing has no use.
    if (!restores && !lasts && !goesHome && sample::ContentsOf(itemId).empty()) return false;
    // Take stands last because it removes the item: a player who watches keeps his scroll.
    if ((goesHome && player.watches) || !bag.Take(player, itemId)) return false;

    player.body.cp = std::min(player.body.maxCp, player.body.cp + item->restoresCp);
    if (restores) world.Heal(player, item->restoresHp, item->restoresMp);
    if (lasts) world.Get<Skills>().AddEffect(player, skill->id, 1, skill->seconds);
    if (goesHome) world.Teleport(player, player.home);
    // Does nothing for an item without contents.
    bag.GiveContents(player, itemId);
    if (item->reuseSeconds > 0) {
      // Used at 100 with a reuse time of 15 seconds, the item is refused until 115 and works again
      // at exactly 115.
      readyAt[{player.Id(), itemId}] = world.Now() + item->reuseSeconds;
      player.Tell(packets::ItemReuse({itemId, NoReuseGroup, item->reuseSeconds, item->reuseSeconds}));
    }
    return true;
  }

  void RaiseTarget(Actor& player) {
    Actor* fallen = world.Find(player.targetId);
    // Only a dead target that cannot be attacked qualifies. This is tested before Take, so a wrong
    // or missing target does not cost a scroll.
    const bool companion = fallen && fallen->body.dead && !fallen->body.attackable;
    if (!companion || !bag.Take(player, sample::item::ScrollOfRevival)) return player.Tell(packets::ActionFailed());
    world.Raise(*fallen);
  }

  // Takes the item that the request names, even if it is worn, or refuses the request.
  std::optional<InventoryItem> GiveUp(Request r, const std::function<bool(std::int32_t itemId)>& accepts = {}) {
    // The fields are read in the order of the request, the object id before the count.
    const std::int32_t objectId = r.fields.D();
    const std::int64_t count = r.fields.Q();
    const auto item = std::ranges::find(r.player.items, objectId, &InventoryItem::objectId);
    // The count must lie between 1 and what the entry holds. The caller's own condition is also
    // tested here, before the item is taken off or removed.
    if (item == r.player.items.end() || r.player.body.dead || count < 1 || count > item->count ||
        (accepts && !accepts(item->itemId))) {
      r.Refuse();
      return std::nullopt;
    }
    // TakeFrom refuses worn items.
    if (item->equipped) bag.TakeOff(r.player, item->bodyPart);
    return bag.TakeFrom(r.player, objectId, count);
  }

  void Drop(Request r) {
    // Passes on the taken record itself, so the item on the ground keeps its enchantment.
    if (const auto taken = GiveUp(r)) world.Get<Loot>().Drop(r.player, *taken, /*discardedBy=*/r.player.Id());
  }

  void Crystallize(Request r) {
    const std::vector<KnownSkill> known = Skills::KnownTo(r.player);
    const int level = std::ranges::find(known, sample::skill::Crystallize, &KnownSkill::id)->level;
    const auto taken = GiveUp(r, [level](std::int32_t itemId) {
      const sample::Item* item = sample::FindItem(itemId);
      // Grades above S ask for no more skill than S does.
      return item && sample::CrystalCount(*item) > 0 && level >= int(std::min(item->grade, sample::Grade::S));
    });
    if (!taken) return;
    // The condition above has already found this item, so the pointer is not null.
    const sample::Item& item = *sample::FindItem(taken->itemId);
    // An item worth 10 crystals, taken twice, gives 20.
    bag.Give(r.player, sample::CrystalOf(item.grade), sample::CrystalCount(item) * taken->count);
  }

  Bag& bag;
  std::map<std::pair<std::int32_t, std::int32_t>, double> readyAt;  // by player and item
};

}  // namespace

void AddItemUses(World& world) { world.Add<ItemUses>(); }

}  // namespace orvessa::sandbox
