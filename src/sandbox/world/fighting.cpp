#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/movement_packets.h"
#include "sandbox/world/world.h"
#include "state/opcodes.h"

namespace orvessa::sandbox {
namespace {

constexpr int Reach = 40;
constexpr double BlowSeconds = 1.5;
constexpr int MissOdds = 10, CriticalOdds = 8;  // one in so many

class Fighting final : public Feature {
 public:
  explicit Fighting(World& world) : Feature(world) {
    world.On(ClientOpcode::Select, [this](Request r) { Select(r); });
    world.On(ClientOpcode::SelectOnly, [this](Request r) { Target(r, this->world.Find(r.fields.D())); });
    world.On(ClientOpcode::Attack, [this](Request r) { Attack(r, this->world.Find(r.fields.D())); });
    world.On(ClientOpcode::CancelTarget, [this](Request r) { CancelTarget(r); });
    world.On(ClientOpcode::RestartPoint,
             [&world](Request r) { r.player.body.dead ? world.Revive(r.player) : r.Refuse(); });
  }

  void Tick() override {
    for (auto& [id, actor] : world.Actors()) {
      if (actor.foeId != 0) Pursue(actor);
    }
  }

 private:
  static void Target(Request r, const Actor* target) {
    if (!target) return r.Refuse();
    r.player.targetId = target->Id();
    r.player.Tell(packets::OwnTarget(target->Id(), r.player.body.level - target->body.level, target->body.dead));
  }

  // Choosing the target again attacks it, or speaks to it.
  void Select(Request r) {
    Actor* target = world.Find(r.fields.D());
    r.fields.Skip(WorldPosition::WireSize);
    if (const bool shift = r.fields.C() != 0; shift && target && target->body.isNpc) {
      for (const auto& feature : world.Features()) {
        if (feature->Inspect(r.player, *target)) return;
      }
    }
    if (!target || target->Id() != r.player.targetId) return Target(r, target);
    if (target->body.attackable) return Attack(r, target);
    for (const auto& feature : world.Features()) {
      if (target->body.isNpc && feature->Talk(r.player, *target)) return;
    }
    r.Refuse();
  }

  void Attack(Request r, const Actor* foe) {
    if (!foe || !foe->body.attackable || foe->body.dead || r.player.body.dead) return r.Refuse();
    if (r.player.targetId != foe->Id()) Target(r, foe);
    world.Fight(r.player, *foe);
  }

  void CancelTarget(Request r) {
    const bool dropsTarget = r.fields.H() != 0;
    if (r.player.foeId != 0) world.Stop(r.player);
    if (!dropsTarget) return;
    r.player.targetId = 0;
    r.player.Tell(packets::TargetRemoved(r.player.Id(), r.player.body.position));
  }

  void Pursue(Actor& actor) {
    Actor* foe = world.Find(actor.foeId);
    if (!foe || foe->body.dead) return world.Stop(actor);
    WorldEntity& body = actor.body;
    const double distance = HorizontalDistance(body.position, foe->body.position);
    // It aims for less than it can reach, so that a foe who takes a step does not get away.
    if (distance > 2 * Reach) {
      if (body.moving && HorizontalDistance(body.destination, foe->body.position) <= 2 * Reach) return;
      world.SetOff(actor, PointBetween(body.position, foe->body.position, distance - Reach, distance));
      return world.TellAll(packets::MoveToTarget(actor.Id(), foe->Id(), Reach, body.position, foe->body.position));
    }
    if (std::exchange(body.moving, false)) world.TellAll(packets::StopMove(actor.Id(), body.position, body.heading));
    if (world.Now() >= actor.busyUntil) Strike(actor, *foe);
  }

  void Strike(Actor& actor, Actor& foe) {
    actor.busyUntil = world.Now() + BlowSeconds;
    AttackHit hit(foe.Id(), static_cast<std::int32_t>(*actor.body.characterStats.physicalAttack));
    if (world.Roll(MissOdds) == 0) {
      hit = AttackHit(foe.Id(), 0, AttackHit::MissFlag);
    } else if (world.Roll(CriticalOdds) == 0) {
      hit = AttackHit(foe.Id(), 2 * hit.damage, AttackHit::CriticalFlag);
    }
    world.TellAll(packets::Attack({actor.Id(), actor.body.position, foe.body.position, {hit}}));
    world.Hurt(foe, hit.damage, &actor);
  }
};

}  // namespace

void AddFighting(World& world) { world.Add<Fighting>(); }

}  // namespace orvessa::sandbox
