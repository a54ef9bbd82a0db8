/*
 * Turns client requests into a selected target, a talk or a fight, and carries fights on from tick
 * to tick. Select decides what a click on an id means, and Attack checks the foe before it hands
 * over to the world. Tick then takes up what an actor has pending, an errand or a foe, and chases
 * the other one until it is in reach. A strike is announced at once, but its damage is scheduled
 * for the moment when it lands.
 */
#include "sample_game/items.h"
#include "sample_game/messages.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/movement_packets.h"
#include "sandbox/world/loot.h"
#include "sandbox/world/postures.h"
#include "sandbox/world/world.h"
#include "state/combat/combat_opcodes.h"
#include "state/combat/combat_presentation.h"
#include "state/world/world_opcodes.h"

namespace orvessa::sandbox {
namespace {

// Reach and BowReach are gaps between bodies: Pursue adds both collision radii to them.
constexpr int Reach = 25, BowReach = 400, TalkReach = 150;
constexpr double LongestChase = 1500;           // from the actor's home
// The miss is rolled first and the critical only for the rest: of 100 strikes about 10 miss and 90
// / 8, about 11, are critical.
constexpr int MissOdds = 10, CriticalOdds = 8;  // a chance of 1 in N

bool HasBow(const Actor& actor) {
  const auto& worn = actor.body.equipment;
  const sample::Item* weapon = worn ? sample::FindItem(worn->Display(int(sample::Slot::RightHand))) : nullptr;
  return weapon && weapon->family == "Bow";
}

// Selecting targets, talking to them, and fighting.
class Fighting final : public Feature {
 public:
  explicit Fighting(World& world) : Feature(world) {
    world.On(CombatRequestOpcode::Select, [this](Request r) { Select(r); });
    world.On(CombatRequestOpcode::SelectOnly, [this](Request r) { Target(r, this->world.Find(r.fields.D())); });
    world.On(CombatRequestOpcode::Attack, [this](Request r) { Attack(r, this->world.Find(r.fields.D())); });
    world.On(CombatRequestOpcode::CancelTarget, [this](Request r) { CancelTarget(r); });
    world.On(WorldRequestOpcode::RestartPoint, [&world](Request r) {
      if (r.player.body.dead) return world.Revive(r.player);
      // The client has missed the revival or its place.
      r.player.Tell(packets::Revive(r.player.Id()));
      r.player.Tell(HealthPacket(r.player.body));
      world.Teleport(r.player, r.player.body.position);
    });
    world.OnCommand("target", [&world](const Command& c) { Choose(c.player, world.Named(c.Rest(0), c.player)); });
    world.OnCommand("hurt", [&world](const Command& c) { world.Hurt(c.player, c.Number(0), nullptr); });
  }

  void Tick() override {
    for (auto& [id, actor] : world.Actors()) {
      // An errand goes before a foe, and casting holds back the pursuit but not an errand.
      if (actor.errand) {
        RunErrand(actor);
      } else if (actor.foeId != 0 && world.Now() >= actor.castingUntil) {
        Pursue(actor);
      }
    }
  }

 private:
  static void Choose(Actor& player, const Actor& target) {
    player.targetId = target.Id();
    player.Tell(packets::OwnTarget(target.Id(), player.body.level - target.body.level, target.body.dead));
    player.Tell(HealthPacket(target.body));
  }

  static void Target(Request r, const Actor* target) { target ? Choose(r.player, *target) : r.Refuse(); }

  // Selecting the target again attacks it, talks to it or follows it.
  void Select(Request r) {
    const std::int32_t id = r.fields.D();
    // The id may belong to an item on the ground, so loot is asked first and then the features;
    // the first to accept it ends the request.
    if (world.Get<Loot>().PickUp(r.player, id)) return;
    for (const auto& feature : world.Features()) {
      if (feature->Chosen(r.player, id)) return;
    }
    Actor* target = world.Find(id);
    // Fields are read in the order in which they arrive: the id, the position, then the shift
    // byte.
    r.fields.Skip(WorldPosition::WireSize);
    if (const bool shift = r.fields.C() != 0; shift && target && target->body.isNpc) {
      for (const auto& feature : world.Features()) {
        if (feature->Inspect(r.player, *target)) return;
      }
    }
    if (!target || id != r.player.targetId) return Target(r, target);
    r.Refuse();  // the actor stays the target: the client expects no other answer
    if (target->body.attackable) return Attack(r, target);
    if (target->body.dead || r.player.body.dead || target == &r.player) return;
    // An NPC is approached to 150, another actor to 2 * 25 = 50.
    world.Approach(r.player, *target, target->body.isNpc ? TalkReach : 2 * Reach,
                   [this](Actor& player, Actor& other) { Address(player, other); });
  }

  // Talks to the other actor, unless the player has selected another one on his way.
  void Address(Actor& player, Actor& other) {
    // Following somebody who is no NPC ends with ActionFailed below, as does a talk that no
    // feature takes up.
    for (const auto& feature : world.Features()) {
      if (player.targetId == other.Id() && other.body.isNpc && feature->Talk(player, other)) return;
    }
    player.Tell(packets::ActionFailed());
  }

  void Attack(Request r, const Actor* foe) {
    const WorldEntity& body = r.player.body;
    if (foe && !foe->body.attackable) r.player.Tell(packets::ScreenText({.systemMessageId = sample::message::NotAFoe}));
    // StandUp is last in the chain, so it is called only when nothing else forbids the attack.
    if (!foe || !foe->body.attackable || foe->body.dead || body.dead || !StandUp(world, r.player)) return r.Refuse();
    if (r.player.targetId != foe->Id()) Target(r, foe);
    world.Fight(r.player, *foe);
  }

  void CancelTarget(Request r) {
    const bool dropsTarget = r.fields.H() != 0;
    world.Interrupt(r.player);
    if (r.player.foeId != 0) world.Stop(r.player);
    if (dropsTarget) world.DropTarget(r.player);
  }

  void RunErrand(Actor& actor) {
    Actor* other = world.Find(actor.errand->targetId);
    if (!other) return world.Stop(actor);
    // The errand is cleared before its action runs, so that the action can set a new one without
    // losing it.
    if (world.Chase(actor, *other, actor.errand->reach, actor.errand->place))
      std::exchange(actor.errand, std::nullopt)->then(actor, *other);
  }

  void Pursue(Actor& actor) {
    Actor* foe = world.Find(actor.foeId);
    if (!foe || foe->body.dead) return world.Stop(actor);
    if (actor.role != Actor::Role::Player && HorizontalDistance(actor.body.position, actor.home) > LongestChase)
      return world.Walk(actor, actor.home);
    const double reach = (HasBow(actor) ? BowReach : Reach) + actor.body.collisionRadius + foe->body.collisionRadius;
    // Chase comes first and so runs even while the actor is busy: it keeps up with the foe between
    // strikes.
    if (world.Chase(actor, *foe, reach) && world.Now() >= actor.busyUntil) Strike(actor, *foe);
  }

  void Strike(Actor& actor, Actor& foe) {
    const double seconds = CombatPresentation::AttackSeconds(actor.body);
    actor.busyUntil = world.Now() + seconds;
    AttackHit hit(foe.Id(), static_cast<std::int32_t>(*actor.body.characterStats.physicalAttack));
    if (world.Roll(MissOdds) == 0) {
      hit = AttackHit(foe.Id(), 0, AttackHit::MissFlag);
    } else if (world.Roll(CriticalOdds) == 0) {
      hit = AttackHit(foe.Id(), 2 * hit.damage, AttackHit::CriticalFlag);
    }
    // Features may alter the hit here, after the dice and before it is announced; the delayed
    // damage is taken from the altered hit.
    for (const auto& feature : world.Features()) feature->Strikes(actor, hit);
    world.TellAll(packets::Attack({actor.Id(), actor.body.position, foe.body.position, {hit}}));
    const auto kind = HasBow(actor) ? AttackPresentationKind::Bow : AttackPresentationKind::Simple;
    const double lands = CombatPresentation::AttackHitSeconds(seconds, kind, 0);
    // Keeps the attacker's id, not a reference, because he may have left the world when the blow
    // lands. A miss comes here too, with the damage it has in the hit.
    world.After(lands, foe, [this, by = actor.Id(), damage = hit.damage](Actor& victim) {
      world.Hurt(victim, damage, world.Find(by));
    });
  }
};

}  // namespace

void AddFighting(World& world) { world.Add<Fighting>(); }

}  // namespace orvessa::sandbox
