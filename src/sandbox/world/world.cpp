#include "sandbox/world/world.h"

#include <algorithm>

#include "runtime/numbers.h"
#include "runtime/text.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/character_packets.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/movement_packets.h"
#include "state/world/world_state.h"

namespace orvessa::sandbox {
namespace {

using Role = Actor::Role;

constexpr int FirstGameMinute = 19 * 60;
constexpr int Reach = 40;
constexpr int StrollRadius = 200;
constexpr double BlowSeconds = 1.5, RebirthSeconds = 12;
constexpr int ShortestRestSeconds = 3, RestSpreadSeconds = 5;
// One in so many.
constexpr int MissOdds = 10, CriticalOdds = 8, TalkOdds = 3, HuntOdds = 2;
constexpr std::int64_t RestartInTown = 1;

constexpr const char* SmallTalk[] = {
    "Вечер добрый! Паром сегодня будет?",
    "Говорят, у маяка опять видели волков.",
    "Куплю верёвку и фонарь, недорого.",
    "К ночи будет туман, держитесь ближе к огням.",
    "Кто со мной на крабов?",
};

Bytes HealthPacket(const WorldEntity& body) {
  return packets::StatusUpdate(body.objectId, {{StatusAttribute::Hp, TruncateTo<std::int64_t>(body.hp)},
                                               {StatusAttribute::MaxHp, TruncateTo<std::int64_t>(body.maxHp)}});
}

}  // namespace

int World::GameMinute() const {
  const int passed = TruncateTo<int>(clock.Now() / WorldState::RealSecondsPerGameMinute);
  return (FirstGameMinute + passed) % WorldState::MinutesPerDay;
}

Actor* World::Find(std::int32_t id) {
  const auto found = actors.find(id);
  if (found == actors.end()) return nullptr;
  Advance(found->second);
  return &found->second;
}

Actor* World::FindPlayer(std::string_view name) {
  for (auto& [id, actor] : actors) {
    if (actor.role == Role::Player && EqualsNoCase(actor.body.name, name)) return &actor;
  }
  return nullptr;
}

void World::Enter(Actor player) {
  for (int number = 0; players == 0 && number < inhabitants; ++number) {
    Actor inhabitant = Inhabitant(number);
    actors.emplace(inhabitant.Id(), std::move(inhabitant));
  }
  player.Tell(packets::UserInfo(player.body));
  for (const Bytes& packet : InventoryPackets(player)) player.Tell(packet);
  for (auto& [id, actor] : actors) {
    Advance(actor);
    player.Tell(InfoPacket(actor));
    if (actor.body.moving) player.Tell(packets::MoveToLocation(id, actor.body.destination, actor.body.position));
  }
  TellAll(InfoPacket(player));
  actors.emplace(player.Id(), std::move(player));
  ++players;
}

WorldEntity World::Leave(std::int32_t playerId) {
  WorldEntity body = std::move(Find(playerId)->body);
  actors.erase(playerId);
  TellAll(packets::DeleteObject(playerId));
  if (--players == 0) actors.clear();
  return body;
}

void World::Tick() {
  for (auto& [id, actor] : actors) Advance(actor);
  for (auto& [id, actor] : actors) {
    if (actor.foeId != 0) {
      Pursue(actor);
    } else if (actor.role != Role::Player && clock.Now() >= actor.busyUntil) {
      actor.body.dead ? Revive(actor) : Idle(actor);
    }
  }
}

void World::TellAll(const Bytes& packet) const {
  for (const auto& [id, actor] : actors) actor.Tell(packet);
}

void World::Walk(Actor& actor, WorldPosition destination) {
  EndFight(actor);
  SetOff(actor, destination);
  TellAll(packets::MoveToLocation(actor.Id(), destination, actor.origin));
}

void World::Stop(Actor& actor) {
  EndFight(actor);
  actor.body.moving = false;
  TellAll(packets::StopMove(actor.Id(), actor.body.position, actor.body.heading));
}

void World::Fight(Actor& actor, const Actor& foe) {
  if (std::exchange(actor.foeId, foe.Id()) == 0) TellAll(packets::AttackStance(actor.Id(), true));
}

void World::Revive(Actor& actor) {
  actor.body.dead = false;
  actor.body.hp = actor.body.maxHp;
  actor.body.position = actor.home;
  TellAll(packets::Revive(actor.Id()));
  TellAll(HealthPacket(actor.body));
  TellAll(packets::Teleport(actor.Id(), actor.home, actor.body.heading));
}

void World::Advance(Actor& actor) const {
  WorldEntity& body = actor.body;
  if (!body.moving) return;
  const double way = HorizontalDistance(actor.origin, body.destination);
  const double covered = (clock.Now() - actor.leftAt) * body.MovementSpeed();
  body.moving = covered < way;
  body.position = body.moving ? PointBetween(actor.origin, body.destination, covered, way) : body.destination;
}

void World::SetOff(Actor& actor, WorldPosition destination) const {
  actor.origin = actor.body.position;
  actor.leftAt = clock.Now();
  actor.body.destination = destination;
  actor.body.heading = HeadingOfTravel(actor.origin, destination, actor.body.heading);
  actor.body.moving = true;
}

void World::EndFight(Actor& actor) {
  if (std::exchange(actor.foeId, 0) != 0) TellAll(packets::AttackStance(actor.Id(), false));
}

void World::Pursue(Actor& actor) {
  Actor* foe = Find(actor.foeId);
  if (!foe || foe->body.dead) return Stop(actor);
  WorldEntity& body = actor.body;
  const double distance = HorizontalDistance(body.position, foe->body.position);
  // It aims for less than it can reach, so that a foe who takes a step does not get away.
  if (distance > 2 * Reach) {
    SetOff(actor, PointBetween(body.position, foe->body.position, distance - Reach, distance));
    return TellAll(packets::MoveToTarget(actor.Id(), foe->Id(), Reach, body.position, foe->body.position));
  }
  if (std::exchange(body.moving, false)) TellAll(packets::StopMove(actor.Id(), body.position, body.heading));
  if (clock.Now() >= actor.busyUntil) Strike(actor, *foe);
}

void World::Strike(Actor& actor, Actor& foe) {
  actor.busyUntil = clock.Now() + BlowSeconds;
  AttackHit hit(foe.Id(), static_cast<std::int32_t>(*actor.body.characterStats.physicalAttack));
  if (Roll(MissOdds) == 0) {
    hit = AttackHit(foe.Id(), 0, AttackHit::MissFlag);
  } else if (Roll(CriticalOdds) == 0) {
    hit = AttackHit(foe.Id(), 2 * hit.damage, AttackHit::CriticalFlag);
  }
  TellAll(packets::Attack({actor.Id(), actor.body.position, foe.body.position, {hit}}));
  foe.body.hp = std::max(0.0, foe.body.hp - hit.damage);
  TellAll(HealthPacket(foe.body));
  if (foe.body.hp == 0) return Fall(foe);
  if (foe.role == Role::Player || foe.foeId != 0) return;
  foe.busyUntil = 0;
  Fight(foe, actor);
}

void World::Fall(Actor& actor) {
  Stop(actor);
  actor.body.dead = true;
  actor.busyUntil = clock.Now() + RebirthSeconds;
  TellAll(packets::Die({.objectId = actor.Id(), .flags = actor.role == Role::Player ? RestartInTown : 0}));
}

void World::Idle(Actor& actor) {
  if (actor.role == Role::Guard && Roll(HuntOdds) == 0) {
    if (const Actor* beast = NearestFreeBeast(actor)) return Fight(actor, *beast);
  }
  actor.busyUntil = clock.Now() + ShortestRestSeconds + Roll(RestSpreadSeconds);
  if (actor.role == Role::Townsman && Roll(TalkOdds) == 0) {
    return TellAll(packets::Chat({.objectId = actor.Id(),
                                  .name = actor.body.name,
                                  .text = SmallTalk[Roll(std::size(SmallTalk))],
                                  .playerSpeaker = true}));
  }
  const auto near = [this](int middle) { return middle + Roll(2 * StrollRadius) - StrollRadius; };
  Walk(actor, {near(actor.home.x), near(actor.home.y), actor.home.z});
}

const Actor* World::NearestFreeBeast(const Actor& guard) const {
  const auto distance = [&guard](const Actor& other) {
    return SquaredDistance(guard.body.position, other.body.position);
  };
  const Actor* nearest = nullptr;
  for (const auto& [id, actor] : actors) {
    if (actor.role != Role::Beast || actor.body.dead || actor.foeId != 0) continue;
    if (!nearest || distance(actor) < distance(*nearest)) nearest = &actor;
  }
  return nearest;
}

}  // namespace orvessa::sandbox
