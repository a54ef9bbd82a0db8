#include "sample_game/footing.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/population.h"
#include "sandbox/world/skills.h"
#include "sandbox/world/world.h"

namespace orvessa::sandbox {
namespace {

using Role = Actor::Role;

constexpr int StrollRadius = 160, GuardStrollRadius = 50;
constexpr int GuardedRadius = 900;  // around a guard's post
constexpr int ShortestRestSeconds = 3, RestSpreadSeconds = 8;
constexpr int TalkOdds = 6, GestureOdds = 5, HuntOdds = 2;  // one in so many
constexpr int PlayerGestures[] = {2, 6, 7, 10, 11}, NpcGesture = 1;
constexpr int LargestCrowd = 1000;
constexpr double CastSeconds = 2.5;
constexpr int CrowdSkills[] = {sample::skill::Bolt, sample::skill::Heal, sample::skill::Arrow, sample::skill::Whirl};

constexpr const char* SmallTalk[] = {
    "Вечер добрый! Паром сегодня будет?",
    "Говорят, у маяка опять видели волков.",
    "Куплю верёвку и фонарь, недорого.",
    "К ночи будет туман, держитесь ближе к огням.",
    "Кто со мной на крабов?",
};

// Townspeople and those who keep a store stay where they are, players stroll and talk, beasts roam and come back after
// their death, and guards see to those that come too near. "crowd N [CASTERS]" keeps so many more players walking about
// the square; the casters among them stand, and some of their skills fly at what the player has chosen. "foe
// [TEMPLATE]" begins a fight with a beast where the player stands.
class Inhabitants final : public Feature {
 public:
  explicit Inhabitants(World& world) : Feature(world) {
    world.OnCommand("crowd", [this](const Command& c) {
      SetCrowd(std::clamp(c.Number(0), 0, LargestCrowd));
      casters = c.Number(1, 0);
      castersTargetId = c.player.targetId;
    });
    world.OnCommand("foe", [this](const Command& c) { SetUpon(c.player, c.Number(0, sample::npcs::Wolf)); });
  }

  void Populate() override {
    crowd.clear();
    for (int number = 0; number < world.inhabitants; ++number) world.Spawn(Inhabitant(number));
  }

  void Tick() override {
    for (auto& [id, actor] : world.Actors()) {
      if (actor.role == Role::Player || actor.role == Role::Pet || actor.body.HasStoreSign()) continue;
      if (actor.foeId != 0) SetRunning(actor, true);
      if (actor.foeId != 0 || actor.body.moving || world.Now() < actor.busyUntil) continue;
      if (actor.body.dead)
        world.Revive(actor);
      else if (const auto member = std::ranges::lower_bound(crowd, id); member != crowd.end() && *member == id)
        member - crowd.begin() < casters ? Cast(actor) : Stroll(actor, StrollRadius);
      else
        Idle(actor);
    }
  }

 private:
  void SetCrowd(int size) {
    for (; std::ssize(crowd) > size; crowd.pop_back()) world.Remove(crowd.back());
    while (std::ssize(crowd) < size) crowd.push_back(world.Spawn(CrowdMember(int(crowd.size()))).Id());
  }

  void Cast(Actor& actor) {
    actor.busyUntil = world.Now() + CastSeconds;
    actor.targetId = castersTargetId;
    world.Get<Skills>().Perform(actor, CrowdSkills[world.Roll(std::size(CrowdSkills))]);
  }

  void Idle(Actor& actor) {
    if (actor.role == Role::Guard && world.Roll(HuntOdds) == 0) {
      if (const Actor* beast = Intruder(actor)) return world.Fight(actor, *beast);
    }
    actor.busyUntil = world.Now() + ShortestRestSeconds + world.Roll(RestSpreadSeconds);
    if (actor.role != Role::Townsman)
      return Stroll(actor, actor.role == Role::Guard ? GuardStrollRadius : StrollRadius);
    if (world.Roll(GestureOdds) == 0) {
      const int gesture = actor.body.isNpc ? NpcGesture : PlayerGestures[world.Roll(std::size(PlayerGestures))];
      return world.TellAll(packets::SocialAction(actor.Id(), gesture));
    }
    if (actor.body.isNpc) return;
    if (world.Roll(TalkOdds) != 0) return Stroll(actor, StrollRadius);
    world.TellAll(packets::Chat({.objectId = actor.Id(),
                                 .name = actor.body.name,
                                 .text = packets::Spoken(SmallTalk[world.Roll(std::size(SmallTalk))]),
                                 .playerSpeaker = true}));
  }

  // To somewhere near its home. Who has been lured far away runs back.
  void Stroll(Actor& actor, int radius) {
    const auto near = [&](int middle) { return middle + world.Roll(2 * radius) - radius; };
    const sample::Point goal =
        sample::WalkTowards({actor.home.x, actor.home.y, actor.home.z}, near(actor.home.x), near(actor.home.y));
    const bool drops = std::abs(goal.z - actor.home.z) > sample::HighestStep;  // as off the quay
    SetRunning(actor, HorizontalDistance(actor.body.position, actor.home) > 2 * radius);
    world.Walk(actor, drops ? actor.home : WorldPosition{goal.x, goal.y, goal.z});
  }

  void SetUpon(Actor& player, int templateId) {
    constexpr int Apart = 120;
    const sample::NpcTemplate* kind = sample::FindNpc(templateId);
    if (!kind || (kind->kind != sample::NpcKind::Beast && kind->kind != sample::NpcKind::RaidBoss))
      throw ArgumentError("That is no beast");
    const WorldPosition here = player.body.position;
    Actor& beast = world.Spawn(Npc(world.NewObjectId(), *kind, {{here.x + Apart, here.y + Apart, here.z}}));
    world.Fight(beast, player);
    world.Fight(player, beast);
  }

  void SetRunning(Actor& actor, bool running) {
    if (std::exchange(actor.body.running, running) != running) world.TellAll(packets::MoveType(actor.Id(), running));
  }

  const Actor* Intruder(const Actor& guard) const {
    for (const auto& [id, actor] : world.Actors()) {
      if (actor.role == Role::Beast && !actor.body.dead && actor.foeId == 0 &&
          HorizontalDistance(actor.body.position, guard.home) < GuardedRadius)
        return &actor;
    }
    return nullptr;
  }

  std::vector<std::int32_t> crowd;  // in the order of their ids
  int casters = 0;                  // the first of them
  std::int32_t castersTargetId = 0;
};

}  // namespace

void AddInhabitants(World& world) { world.Add<Inhabitants>(); }

}  // namespace orvessa::sandbox
