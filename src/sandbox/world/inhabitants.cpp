#include "runtime/text.h"
#include "sample_game/footing.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/population.h"
#include "sandbox/world/route.h"
#include "sandbox/world/skills.h"
#include "sandbox/world/world.h"

namespace orvessa::sandbox {
namespace {

using Role = Actor::Role;

constexpr int StrollRadius = 160, GuardStrollRadius = 50;
constexpr int GuardedRadius = 900;  // around a guard's post
constexpr int ShortestRestSeconds = 3, RestSpreadSeconds = 8;
constexpr int TalkOdds = 24, GestureOdds = 5, HuntOdds = 2;  // a chance of 1 in N
constexpr int PlayerGestures[] = {2, 6, 7, 10, 11}, NpcGesture = 1;
constexpr int LargestCrowd = 1000, PackRadius = 600;
constexpr double CastSeconds = 2.5;
constexpr int CrowdSkills[] = {sample::skill::Bolt, sample::skill::Heal, sample::skill::Arrow, sample::skill::Whirl};

constexpr const char* SmallTalk[] = {
    "Вечер добрый! Паром сегодня будет?",
    "Говорят, у маяка опять видели волков.",
    "Куплю верёвку и фонарь, недорого.",
    "К ночи будет туман, держитесь ближе к огням.",
    "Кто со мной на крабов?",
    "Тильда опять торгуется за каждый клык.",
    "С пирса видно весь остров. Сходите, не пожалеете.",
    "Брам говорит, горн остынет только к зиме.",
    "Никто не видел мою шляпу? Её унесла чайка.",
    "На выпасе сегодня больше волков, чем овец.",
    "Селёдка у Зоряна свежая, проверено.",
    "Кто выиграл вчера на арене?",
    "Вода у ступеней тёплая, купайтесь!",
    "Колокол звонил или мне показалось?",
    "В Сером лесу снова кто-то жёг костёр.",
    "Ищу попутчиков до пограничного камня.",
    "Мила научила чайку воровать пирожки.",
};
constexpr int Remarks = std::size(SmallTalk);

// Townspeople and those who keep a store stay where they are, players stroll and talk, beasts roam and return after
// their death, and guards attack those that come too close. "crowd N [CASTERS]" keeps N more players walking about the
// square; the casters among them stand, and some of their skills are aimed at the player's target. "wander off" makes
// them stand, and "clear" removes them. "mobs N [RADIUS]" keeps N beasts around the player's place, none after "mobs
// clear"; with "fight on" the crowd fights them, each its own or, after "targets one", all the same; "shots on" charges
// its weapons. "foe [TEMPLATE]" begins a fight with a beast where the player stands.
class Inhabitants final : public Feature {
 public:
  explicit Inhabitants(World& world) : Feature(world) {
    world.OnCommand("crowd", [this](const Command& c) {
      SetCrowd(std::clamp(c.Number(0), 0, LargestCrowd));
      casters = c.Number(1, 0);
      castersTargetId = c.player.targetId;
    });
    world.OnCommand("clear", [this](const Command&) { SetCrowd(0); });
    world.OnCommand("wander", [this](const Command& c) { wanders = IsOn(c); });
    world.OnCommand("fight", [this](const Command& c) { SetFighting(IsOn(c)); });
    world.OnCommand("shots", [this](const Command& c) { charged = IsOn(c); });
    world.OnCommand("targets", [this](const Command& c) { sharesFoe = Choice(c, "one", "all"); });
    world.OnCommand("mobs", [this](const Command& c) {
      SetPack(c.player, c.Word(0) == "clear" ? 0 : std::clamp(c.Number(0), 0, LargestCrowd), c.Number(1, PackRadius));
    });
    world.OnCommand("foe", [this](const Command& c) { SetUpon(c.player, c.Number(0, sample::npcs::Wolf)); });
  }

  void Populate() override {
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
        LiveInCrowd(actor, int(member - crowd.begin()));
      else
        Idle(actor);
    }
  }

  void Strikes(Actor& attacker, AttackHit& hit) override {
    if (!charged || hit.Miss() || !std::ranges::binary_search(crowd, attacker.Id())) return;
    world.Get<Skills>().Flash(attacker, sample::skill::Soulshot);
    hit.flags |= AttackHit::SoulshotFlag;
  }

 private:
  static bool Choice(const Command& c, std::string_view yes, std::string_view no) {
    if (c.Word(0) != yes && c.Word(0) != no) throw ArgumentError(Concat("It is either ", yes, " or ", no));
    return c.Word(0) == yes;
  }
  static bool IsOn(const Command& c) { return Choice(c, "on", "off"); }

  void LiveInCrowd(Actor& actor, int number) {
    if (const Actor* foe = fights ? FoeOf(number) : nullptr) return world.Fight(actor, *foe);
    if (number < casters) return Cast(actor);
    if (wanders) Stroll(actor, StrollRadius);
  }

  // Returns the foe of a crowd member: the next of the pack that is still alive.
  const Actor* FoeOf(int number) {
    const int size = int(pack.size()), first = sharesFoe ? 0 : number;
    for (int i = 0; i < size; ++i) {
      if (const Actor* beast = world.Find(pack[(first + i) % size]); beast && !beast->body.dead) return beast;
    }
    return nullptr;
  }

  void SetFighting(bool value) {
    fights = value;
    for (const std::int32_t id : crowd) {
      if (Actor* member = world.Find(id); !fights && member && member->foeId != 0) world.Stop(*member);
    }
  }

  void SetPack(const Actor& player, int size, int radius) {
    for (const std::int32_t id : pack) world.Remove(id);
    pack.clear();
    const WorldPosition middle = player.body.position;
    const auto near = [&](int at) { return at + world.Roll(2 * std::max(radius, 1)) - radius; };
    while (std::ssize(pack) < size) {
      const sample::NpcTemplate& kind = *sample::FindNpc(pack.size() % 2 ? sample::npcs::Boar : sample::npcs::Wolf);
      const sample::Point place =
          sample::WalkTowards({middle.x, middle.y, middle.z}, {near(middle.x), near(middle.y), middle.z});
      pack.push_back(world.Spawn(Npc(world.NewObjectId(), kind, {place})).Id());
    }
  }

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
    lastRemark = (lastRemark + 1 + world.Roll(Remarks - 1)) % Remarks;  // any but the last one
    world.TellAll(packets::Chat({.objectId = actor.Id(),
                                 .name = actor.body.name,
                                 .text = packets::Spoken(SmallTalk[lastRemark]),
                                 .playerSpeaker = true}));
  }

  // Walks to a random place near the actor's home. An actor that was lured far away runs back.
  void Stroll(Actor& actor, int radius) {
    const auto near = [&](int middle) { return middle + world.Roll(2 * radius) - radius; };
    SetRunning(actor, HorizontalDistance(actor.body.position, actor.home) > 2 * radius);
    world.Walk(actor, EndOfWay(actor.home, {near(actor.home.x), near(actor.home.y), actor.home.z}));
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
  int casters = 0;                  // the first of the crowd are casters
  std::int32_t castersTargetId = 0;
  std::vector<std::int32_t> pack;  // beasts for it to fight
  int lastRemark = 0;
  bool wanders = true, fights = false, sharesFoe = false, charged = false;
};

}  // namespace

void AddInhabitants(World& world) { world.Add<Inhabitants>(); }

}  // namespace orvessa::sandbox
