/*
 * Melts life stones into items in two steps, and takes the result out again. Roll checks the item,
 * the stone and the price, charges the player and remembers the random option in rolled. Apply
 * then writes that option into the item if the client sends back the same item and the same
 * option, so the client never chooses its own. Remove needs no earlier roll: it charges money and
 * overwrites the option with an empty one. Apply and Remove both change the item through Change.
 */
#include <algorithm>
#include <map>

#include "sample_game/items.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/services/luck.h"
#include "sandbox/world/world.h"
#include "state/augmentation/augment_requests.h"

namespace orvessa::sandbox {
namespace {

using packets::Words;

constexpr int WholeFee = 100;
// Layout of the option tables: the number of options from one level to the next and from one block to the next, the
// number of single stats, and the range of skills.
constexpr int OptionsOfALevel = 91, OptionsOfABlock = 40 * OptionsOfALevel, Stats = 13, LevelsOfAStone = 5,
              FirstSkillOption = 14'561, SkillOptions = 3;

// Life stones are melted into items, and taken out again.
class Melting final : public Feature {
 public:
  explicit Melting(World& world) : Feature(world), bag(world.Get<Bag>()) {
    world.OnBypass("augment", [](const Command& c) {
      c.player.Tell(packets::Begin(AugmentOpcode::MakeOpened).C(0).D(WholeFee).D(WholeFee).Bytes());
    });
    world.OnBypass("augment_remove",
                   [](const Command& c) { c.player.Tell(packets::Begin(AugmentOpcode::RemoveOpened).Bytes()); });
    world.On(AugmentRequest::Roll, [this](Request r) { Roll(r); });
    world.On(AugmentRequest::Apply, [this](Request r) { Apply(r); });
    world.On(AugmentRequest::Remove, [this](Request r) { Remove(r); });
    // Closing the window drops the pending roll. What the roll cost was taken in Roll and is not
    // returned here.
    world.On(AugmentRequest::Close, [this](Request r) { rolled.erase(r.player.Id()); });
  }

 private:
  struct Rolled {
    std::int32_t objectId = 0;
    AugmentOption option;
  };

  // Finds an item that can be augmented. Returns null when the player does not hold it, when its
  // kind is unknown, or when its grade has no melting fee in ostra. The pointer leads into
  // player.items, so it must not be used after the bag has changed.
  static const InventoryItem* Target(const Actor& player, std::int32_t objectId) {
    const auto found = std::ranges::find(player.items, objectId, &InventoryItem::objectId);
    const sample::Item* known = found == player.items.end() ? nullptr : sample::FindItem(found->itemId);
    return known && sample::MeltingFeeOf(known->grade).ostra > 0 ? &*found : nullptr;
  }

  static void TellRolled(const Actor& player, const AugmentOption& option, bool success) {
    player.Tell(
        packets::Begin(AugmentOpcode::Rolled).D(option.first).D(option.second).D(0).Q(0).Q(0).D(success).Bytes());
  }

  // Reads the item's object id first and the stone's second. Each refusal gives the same answer,
  // an empty option without success, and takes nothing.
  void Roll(Request r) {
    const InventoryItem* item = Target(r.player, r.fields.D());
    const std::int32_t stoneId = r.fields.D();
    const auto stone = std::ranges::find(r.player.items, stoneId, &InventoryItem::objectId);
    // A stone that the player does not hold and an item that is no life stone both end up as the
    // end of the table, so one comparison below covers them.
    const auto kind = stone == r.player.items.end()
                          ? std::end(sample::LifeStoneKinds)
                          : std::ranges::find(sample::LifeStoneKinds, stone->itemId, &sample::LifeStoneKind::itemId);
    if (!item || AugmentStore::Augmented(item) || kind == std::end(sample::LifeStoneKinds))
      return TellRolled(r.player, {}, false);
    const sample::Grade grade = sample::FindItem(item->itemId)->grade;
    const sample::MeltingFee fee = sample::MeltingFeeOf(grade);
    // Both prices are checked before either is taken, so the player cannot lose crystals for want
    // of money.
    const bool pays =
        Bag::Count(r.player, sample::CrystalOf(grade)) >= fee.crystals && Bag::Count(r.player, Bag::Money) >= fee.ostra;
    // Luck is asked only once the player can pay, and bad luck costs nothing, because the taking
    // comes later.
    if (!pays || !world.Get<Luck>().Smiles(Luck::Certain)) return TellRolled(r.player, {}, false);

    // Stored before the bag changes, since item points into the player's items. A new roll
    // replaces one that was not applied.
    rolled[r.player.Id()] = {item->objectId, OptionOf(kind->grade)};
    bag.Take(r.player, sample::CrystalOf(grade), fee.crystals);
    bag.Take(r.player, Bag::Money, fee.ostra);
    bag.TakeFrom(r.player, stoneId, 1);
    TellRolled(r.player, rolled[r.player.Id()].option, true);
  }

  // Returns a random option: one stat, together with another stat or a skill.
  AugmentOption OptionOf(int stoneGrade) {
    // Each stone grade covers five levels in a row: grade 2 with a roll of 3 gives level 2 * 5 + 3
    // = 13.
    const int level = stoneGrade * LevelsOfAStone + world.Roll(LevelsOfAStone), stat = world.Roll(Stats);
    // Option numbers start at 1. Block 0, level 13 and stat 4 give 1 + 0 + 13 * 91 + 4 = 1188; the
    // same stat in block 1 lies 3640 higher, at 4828.
    const auto option = [&](int block, int which) {
      return 1 + block * OptionsOfABlock + level * OptionsOfALevel + which % Stats;
    };
    const bool skill = world.Roll(2) == 0;
    // The second stat starts one past the first and wraps at 13, so a roll from 0 to 11 can reach
    // each stat but the first. With stat 4 and a roll of 8, 4 + 1 + 8 = 13 wraps to stat 0.
    return {option(0, stat),
            skill ? FirstSkillOption + world.Roll(SkillOptions) : option(1, stat + 1 + world.Roll(Stats - 1))};
  }

  void Apply(Request r) {
    const std::int32_t objectId = r.fields.D();
    // The braces guarantee that the three fields are read from left to right.
    const AugmentOption option{r.fields.D(), r.fields.D(), r.fields.D()};
    // A copy, because the entry is erased below. Without a roll this creates an empty entry, which
    // the erasing removes too.
    const Rolled offered = rolled[r.player.Id()];
    const bool fits = offered.objectId == objectId && offered.option == option && Target(r.player, objectId);
    // Erased whether or not the request fits, so a roll can be applied once and a wrong request
    // forfeits it.
    rolled.erase(r.player.Id());
    if (fits) Change(r.player, objectId, option);
    r.player.Tell(packets::Begin(AugmentOpcode::Applied)
                      .C(fits)
                      .D(objectId)
                      .D(option.first)
                      .D(option.second)
                      .D(option.third)
                      .Bytes());
  }

  void Remove(Request r) {
    const std::int32_t objectId = r.fields.D();
    const InventoryItem* item = Target(r.player, objectId);
    // Taking the money comes last in the chain, so an item without an augmentation costs nothing.
    const bool removes =
        item && AugmentStore::Augmented(item) &&
        bag.Take(r.player, Bag::Money, sample::MeltingFeeOf(sample::FindItem(item->itemId)->grade).ostra);
    if (removes) Change(r.player, objectId, {});
    r.player.Tell(Words(AugmentOpcode::Removed, {removes}));
  }

  void Change(Actor& player, std::int32_t objectId, const AugmentOption& option) {
    bag.Rework(player, objectId, [&](InventoryItem& item) {
      item.augmentation1 = option.first;
      item.augmentation2 = option.second;
      item.augmentation3 = option.third;
    });
  }

  Bag& bag;
  // An entry lasts from a paid roll until Apply or Close.
  std::map<std::int32_t, Rolled> rolled;  // by player
};

}  // namespace

void AddMelting(World& world) { world.Add<Melting>(); }

}  // namespace orvessa::sandbox
