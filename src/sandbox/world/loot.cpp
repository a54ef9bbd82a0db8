/*
 * Keeps dropped items on the ground until somebody takes them or their time runs out, and rewards
 * the player behind a beast's death with experience and drops. PickUp hands nothing over: it notes
 * who claims the item and sends him walking. Tick finds the claimant within reach, gives him the
 * content and removes the entry, so both must agree on PickUpReach.
 */
#include "sandbox/world/loot.h"

#include "runtime/numbers.h"
#include "sample_game/loot.h"
#include "sample_game/messages.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/world/postures.h"
#include "sandbox/world/route.h"
#include "sandbox/world/world.h"

namespace orvessa::sandbox {
namespace {

using Argument = SystemMessageArgument;

constexpr double LyingSeconds = 90, PickUpReach = 40;
// Divided in integers for each gain separately: 95 experience gives 9 points, and a gain of 9
// gives none.
constexpr int ExperienceForASkillPoint = 10;
constexpr int Scatter = 30, ExperiencePerLevel = 30, LevelUpGesture = 2122, HighestLevel = 99;

}  // namespace

Loot::Loot(World& world) : Feature(world) {
  world.OnCommand("drop", [this](const Command& c) { Drop(c.player, Bag::Record(0, c.Number(0), c.Number(1, 1))); });
  world.OnCommand("experience", [this](const Command& c) { GainExperience(c.player, c.Number(0)); });
}

void Loot::Entered(Actor& player) {
  // Iterates over copies: clearing sourceId changes what the newcomer is told, not the stored
  // item.
  for (auto [id, thing] : lying) {
    thing.item.sourceId = 0;
    player.Tell(packets::ItemOnGround(thing.item));
  }
}

void Loot::Drop(const Actor& source, const InventoryItem& item, std::int32_t discardedBy) {
  const WorldPosition at = source.body.position;
  // Around 1000 this gives 970 to 1029.
  const auto near = [this](int middle) { return middle + world.Roll(2 * Scatter) - Scatter; };
  const GroundItem dropped{.objectId = world.NewObjectId(),
                           .itemId = item.itemId,
                           .sourceId = source.Id(),
                           .enchant = item.enchant,
                           .count = item.count,
                           .stackable = item.count > 1,
                           .augmented = item.augmentation1 != 0,
                           .position = EndOfWay(at, {near(at.x), near(at.y), at.z})};
  lying[dropped.objectId] = {dropped, item, world.Now() + LyingSeconds, discardedBy};
  world.TellAll(packets::ItemOnGround(dropped));
}

// Returns false, for example, for a swimmer and something on the quay.
bool Loot::CanReach(const Actor& player, const GroundItem& thing) {
  return HorizontalDistance(EndOfWalk(player.body.position, thing.position), thing.position) <= PickUpReach;
}

bool Loot::PickUp(Actor& player, std::int32_t objectId) {
  const auto found = lying.find(objectId);
  // False lets the caller try the id as something else. Once the item is found the answer is true,
  // even if the player cannot get there, because the request has been dealt with.
  if (found == lying.end() || player.body.dead) return false;
  const bool near = HorizontalDistance(player.body.position, found->second.item.position) <= PickUpReach;
  const bool reached = near || CanReach(player, found->second.item);
  if (!reached) player.Tell(sample::message::TooFar);
  // Standing up matters only when he has to walk.
  if (!reached || (!near && !StandUp(world, player))) {
    player.Tell(packets::ActionFailed());
    return true;
  }
  found->second.claimedBy = player.Id();
  // Asking for his own discarded item makes it ordinary loot again for PickUpNearest.
  if (found->second.discardedBy == player.Id()) found->second.discardedBy = 0;
  if (!near) world.Walk(player, found->second.item.position);
  return true;
}

bool Loot::PickUpNearest(Actor& player, double reach) {
  const auto distance = [&](const auto& entry) {
    const Lying& thing = entry.second;
    return thing.discardedBy == player.Id() ? INFINITY : HorizontalDistance(player.body.position, thing.item.position);
  };
  const auto nearest = std::ranges::min_element(lying, {}, distance);
  // Items that the player threw away count as infinitely far, so they fail this test even when
  // nothing else is lying about.
  if (nearest == lying.end() || distance(*nearest) > reach) return false;
  // A claim he already holds counts as success without starting the walk again.
  return nearest->second.claimedBy == player.Id() ||
         (CanReach(player, nearest->second.item) && PickUp(player, nearest->first));
}

void Loot::Tick() {
  for (auto at = lying.begin(); at != lying.end();) {
    auto& [thing, content, until, discardedBy, claimedBy] = at->second;
    Actor* taker = world.Find(claimedBy);
    const bool taken = taker && HorizontalDistance(taker->body.position, thing.position) <= PickUpReach;
    // Must come before the erase below, since Take reads the entry. An item reached in the tick in
    // which it expires is still taken.
    if (taken) Take(*taker, at->second);
    if (taken || world.Now() >= until) {
      world.TellAll(packets::DeleteObject(thing.objectId));
      at = lying.erase(at);
      continue;
    }
    // A claimant who no longer has a goal gave up on the way. Without this he would collect the
    // item by merely passing it later.
    if (taker && !taker->goal) claimedBy = 0;
    ++at;
  }
}

void Loot::Take(Actor& taker, const Lying& thing) {
  const GroundItem& item = thing.item;
  if (taker.body.moving) world.Stop(taker);
  world.TellAll(packets::PickUp(taker.Id(), item.objectId, item.position));
  world.Get<Bag>().Receive(taker, thing.content);
  const Argument what{.type = Argument::Item, .id = item.itemId};
  item.count == 1 ? taker.Tell(sample::message::Obtained, {what})
                  : taker.Tell(sample::message::ObtainedSeveral, {what, NumberArgument(item.count)});
}

void Loot::Died(Actor& victim, Actor* killer) {
  Actor* player = world.PlayerBehind(killer);
  if (!player || victim.role != Actor::Role::Beast) return;
  GainExperience(*player, ExperiencePerLevel * victim.body.level);
  for (const sample::Drop& drop : sample::DropsOf(victim.body.templateId)) {
    // A percent of 30 wins on rolls 0 to 29. With least 2 and most 5 the count is 2 + Roll(4),
    // that is 2 to 5.
    if (world.Roll(100) < drop.percent)
      Drop(victim, Bag::Record(0, drop.itemId, drop.least + world.Roll(drop.most - drop.least + 1)));
  }
}

void Loot::GainExperience(Actor& player, std::int64_t amount) {
  WorldEntity& body = player.body;
  CharacterStatsState& stats = body.characterStats;
  stats.experience = stats.experience.value_or(0) + amount;
  stats.skillPoints = stats.skillPoints.value_or(0) + amount / ExperienceForASkillPoint;
  player.Tell(sample::message::Earned, {NumberArgument(amount)});
  // Works in points within the level. At level 3, half way, 300 of 600 plus 1000 make 1300: one
  // level costs 600, and the remaining 700 of 800 leave a fraction of 0.875 at level 4.
  double within = stats.experienceFraction.value_or(0) * double(ExperienceOfLevel(body.level)) + double(amount);
  while (within >= double(ExperienceOfLevel(body.level)) && body.level < HighestLevel) {
    within -= double(ExperienceOfLevel(body.level++));
    world.TellAll(packets::SocialAction(player.Id(), LevelUpGesture));
    player.Tell(sample::message::LevelGained, {NumberArgument(body.level)});
    GrowWithLevel(player);
    // Follows GrowWithLevel so that the healing uses the maxima as they stand after it.
    if (!body.dead) world.Heal(player, body.maxHp, body.maxMp);
  }
  // At the highest level the surplus stays in the sum, and the clamp shows a full bar.
  stats.experienceFraction = Clamp(within / double(ExperienceOfLevel(body.level)), 0, 1);
  world.Show(player);
}

void AddLoot(World& world) { world.Add<Loot>(); }

}  // namespace orvessa::sandbox
