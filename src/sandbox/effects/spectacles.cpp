/*
 * Turns commands into effects that can be seen: a practice target, casts, shots, companions, dice
 * and changes of weapon. Two pieces of state outlive a command: dummyId names the current dummy,
 * which Tick keeps still, and charged holds the players whose next blow Strikes will mark with a
 * soulshot. Changes to a player's looks are stored in the body first and then shown from there.
 */
#include <set>

#include "runtime/text.h"
#include "sample_game/cast.h"
#include "sample_game/items.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/world/population.h"
#include "sandbox/world/skills.h"
#include "sandbox/world/world.h"
#include "state/world/actor_events.h"

namespace orvessa::sandbox {
namespace {

constexpr double DummyHealth = 1'000'000, LongStill = 3600;
constexpr int DieItem = 4625, DieThrow = 45;

// Commands that cause each effect:
//   dummy [DISTANCE]   a boar to the east that survives all blows, already selected
//   perform SKILL      casts the skill at once, whatever it costs and whether or not the player knows it
//   attack, halt       starts and ends his attack on the target
//   shot [SKILL]       charges the weapon for the next blow
//   enchant LEVEL, cubics ID..., agathion [NPC], hero [0], level, dice NUMBER
//   spoil              kills the dummy, which can then be swept
//   cycleweapons COUNT SECONDS   changes the weapon repeatedly
class Spectacles final : public Feature {
 public:
  explicit Spectacles(World& world) : Feature(world) {
    world.OnCommand("dummy", [this](const Command& c) { PutUpDummy(c.player, c.Number(0, 60)); });
    world.OnCommand("perform", [&world](const Command& c) { world.Get<Skills>().Perform(c.player, c.Number(0)); });
    // The constructor's parameter hides the member of the same name, so a lambda that captures
    // only this has to write this->world.
    world.OnCommand("attack", [this](const Command& c) { this->world.Fight(c.player, Target(c.player)); });
    world.OnCommand("halt", [&world](const Command& c) { world.Stop(c.player); });
    world.OnCommand("shot", [this](const Command& c) { Charge(c.player, c.Number(0, sample::skill::Soulshot)); });
    world.OnCommand("enchant", [&world](const Command& c) {
      // A level out of range moves to the nearest bound: 200 becomes 127 and -5 becomes 0.
      c.player.body.weaponEnchant = std::clamp(c.Number(0), 0, 127);
      world.Show(c.player);
    });
    world.OnCommand("cubics", [this](const Command& c) { SetCubics(c); });
    world.OnCommand("agathion", [this](const Command& c) {
      Accompany(c.player.body, *c.player.body.cubics, c.Number(0, sample::npcs::TameGull));
    });
    world.OnCommand("hero", [&world](const Command& c) {
      c.player.body.hero = c.Number(0, 1) != 0;
      world.Show(c.player);
    });
    world.OnCommand("level",
                    [&world](const Command& c) { world.TellAll(packets::SocialAction(c.player.Id(), LevelUpAction)); });
    world.OnCommand("dice", [&world](const Command& c) {
      const WorldPosition at = c.player.body.position;
      world.TellAll(
          packets::Dice(c.player.Id(), DieItem, std::clamp(c.Number(0), 1, 6), {at.x - DieThrow, at.y, at.z}));
    });
    world.OnCommand("spoil", [this](const Command& c) { Spoil(Target(c.player)); });
    world.OnCommand("cycleweapons", [this](const Command& c) {
      const std::optional<double> seconds = ParseDouble(c.Word(1));
      if (!seconds || *seconds <= 0) throw ArgumentError("It is written as: cycleweapons COUNT SECONDS");
      TakeNextWeapon(c.player, c.Number(0), *seconds);
    });
  }

  void Tick() override {
    if (Actor* dummy = world.Find(dummyId)) KeepStill(*dummy);
  }

  void Strikes(Actor& attacker, AttackHit& hit) override {
    // The erase comes first in the condition, so a miss uses up the charge too, though only a blow
    // that lands gets the flag.
    if (charged.erase(attacker.Id()) > 0 && !hit.Miss()) hit.flags |= AttackHit::SoulshotFlag;
  }

 private:
  Actor& Target(const Actor& player) {
    Actor* target = world.Find(player.targetId);
    if (!target || !target->body.attackable) throw ArgumentError("No foe is chosen");
    return *target;
  }

  // Ends the dummy's fight and moves both times an hour ahead. Tick repeats this, since a fight
  // may begin between two ticks and the hour would otherwise run out.
  void KeepStill(Actor& dummy) {
    world.EndFight(dummy);
    dummy.busyUntil = dummy.castingUntil = world.Now() + LongStill;
  }

  void PutUpDummy(Actor& player, int distance) {
    // Removes the former dummy first, so that no more than one stands at a time.
    world.Remove(dummyId);
    const WorldPosition at = player.body.position;
    Actor dummy = Npc(dummyId = world.NewObjectId(), *sample::FindNpc(sample::npcs::Boar),
                      {{at.x + distance, at.y, at.z}, sample::West});
    dummy.role = Actor::Role::Townsman;  // a beast would call the guards
    dummy.body.hp = dummy.body.maxHp = DummyHealth;
    // The local dummy is moved from here, so KeepStill has to work on the actor that Spawn
    // returns.
    KeepStill(world.Spawn(std::move(dummy)));
    player.targetId = dummyId;
    player.Tell(packets::OwnTarget(dummyId, 0));
  }

  // The skill decides only what is flashed. The charge is the same for each, and charging twice
  // before a blow still gives one.
  void Charge(const Actor& player, int skillId) {
    charged.insert(player.Id());
    world.Get<Skills>().Flash(player, skillId);
  }

  void SetCubics(const Command& c) {
    // The set sorts the ids and drops duplicates: 3 1 3 becomes 1 3. Without words it stays empty,
    // which takes all cubics away.
    std::set<std::uint16_t> ids;
    for (std::size_t word = 0; word < c.words.size(); ++word) ids.insert(std::uint16_t(c.Number(word)));
    Accompany(c.player.body, IdList(ids.begin(), ids.end()), c.player.body.agathionId);
  }

  void Accompany(WorldEntity& body, const IdList& cubics, int agathion) {
    body.ObserveCubics(cubics, agathion);
    world.TellAll(packets::Cubics(body.objectId, *body.cubics, body.agathionId));
  }

  void Spoil(Actor& victim) {
    // Marked before the damage, so the victim is already sweepable when Hurt takes the last of its
    // health. The damage has no attacker.
    victim.body.CombatVisuals().sweepable = true;
    world.Hurt(victim, victim.body.hp, nullptr);
  }

  // Wears one weapon and schedules itself with a count lower by one, until the count is zero. With
  // five weapons a count of 7 gives the indexes 2, 1, 0, 4, 3, 2, 1. The callback gets the actor
  // from After, so no reference to the player is kept between changes.
  void TakeNextWeapon(const Actor& player, int left, double seconds) {
    if (left <= 0) return;
    std::vector<int> weapons;
    for (const sample::Item& item : sample::Items()) {
      if (item.slot == sample::Slot::RightHand && item.attack > 0) weapons.push_back(item.id);
    }
    world.RunCommand(Concat("wear ", weapons[left % weapons.size()]));
    world.After(seconds, player, [this, left, seconds](Actor& later) { TakeNextWeapon(later, left - 1, seconds); });
  }

  std::int32_t dummyId = 0;
  std::set<std::int32_t> charged;
};

}  // namespace

void AddSpectacles(World& world) { world.Add<Spectacles>(); }

}  // namespace orvessa::sandbox
