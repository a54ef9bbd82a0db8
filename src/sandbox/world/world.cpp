/*
 * Keeps the actors of the sandbox and carries requests, links and commands to the handlers
 * registered for them. A request enters through Answer and is looked up by its opcode; what it
 * causes goes out as packets, to one player or to everybody in playerIds. Motion is computed, not
 * stepped: SetOff notes where and when a leg began, and Advance derives the position from that.
 * Tick brings positions up to date, then runs delayed actions, then the features. An id in
 * playerIds must also be in actors, because packets are sent through actors.at.
 */
#include "sandbox/world/world.h"

#include <algorithm>

#include "measure/run_step.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "runtime/text_scanner.h"
#include "sample_game/messages.h"
#include "sample_game/terrain.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/character_packets.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/handshake_packets.h"
#include "sandbox/packets/movement_packets.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/postures.h"
#include "sandbox/world/route.h"
#include "state/messages/message_opcodes.h"
#include "state/world/world_opcodes.h"
#include "state/world/world_state.h"

namespace orvessa::sandbox {
namespace {

using Role = Actor::Role;

constexpr int Ping = 0xB1;
constexpr int FirstGameMinute = 19 * 60;
constexpr double RebirthSeconds = 12;
constexpr double FallSeconds = 1.5;   // after this time a dead beast is nobody's target any more
constexpr double TargetReach = 1200;  // a teleport that leads farther away from the target deselects it
constexpr std::int64_t RestartInTown = 1;
constexpr StepArea SandboxArea{"[Sandbox]", "sandbox"};
// Actors approach closer than their reach, so that a target cannot escape with a single step.
constexpr double AimedShareOfReach = 0.7;

// A key that is taken already throws instead of replacing the first handler, so a clash shows as
// soon as the features are added.
void Take(auto& places, const auto& place, auto handler) {
  if (!places.emplace(place, std::move(handler)).second)
    throw InvalidOperationError(Concat("Two features of the sandbox answer ", place));
}

// Calls every feature. One that fails stops no other.
void TellEach(const auto& features, std::string_view event, auto call) {
  for (const auto& feature : features) RunStep(event, [&] { call(*feature); }, SandboxArea);
}

// Returns false when the first word of the line has no handler.
bool Dispatch(const auto& handlers, Actor& player, std::string_view line) {
  // The words are views into the line, so a handler that keeps one for later has to copy it.
  // Dropping empty words makes repeated spaces harmless.
  std::vector<std::string_view> words = Split(line, ' ');
  std::erase(words, "");
  const auto handler = words.empty() ? handlers.end() : handlers.find(words.front());
  if (handler == handlers.end()) return false;
  handler->second({player, {words.begin() + 1, words.end()}});
  return true;
}

// Returns the depth of a swimmer's feet.
int DraughtOf(const WorldEntity& body) {
  // The collision height is doubled to get the whole figure: a height of 25 gives 2 * 25 * 0.6 =
  // 30 below the surface.
  constexpr double ShareOfHeight = 0.6;
  return RoundTo<int>(2 * body.collisionHeight * ShareOfHeight);
}

// Returns the place of a swimming beast: clients show it exactly at the height that they receive.
WorldPosition Afloat(const WorldEntity& body, WorldPosition place) {
  return body.isNpc && IsSwimming(place) ? Footing(place, sample::WaterLevel - DraughtOf(body)) : place;
}

}  // namespace

// Leaves the reader just behind the opcode, where the handler starts to read its fields. An
// extended request has a second number after the first byte.
int ReadRequestOpcode(WireReader& request) {
  const int opcode = request.C();
  return opcode == WirePacket::ClientExtended ? Extended(request.H()) : opcode;
}

World::World(int inhabitants, Clock& clock) : inhabitants(inhabitants), clock(clock) {
  On(Ping, [](Request r) { r.player.Tell(packets::PingAnswer()); });
  On(WorldRequestOpcode::UseAction, std::bind_front(&World::AnswerAction, this));
  On(MessageRequestOpcode::Bypass,
     [this](Request r) { FollowLink(r.player, r.fields.S(WireWriter::MaxStringLength)); });
  OnCommand("link", [this](const Command& c) { FollowLink(c.player, c.Rest(0)); });
  OnCommand("lag", [this](const Command& c) { Lag(c.player, c.Number(0) / 1000.0); });
  // Comes last, so the world's own handlers are already in place and a feature that claims one of
  // their keys throws.
  AddFeatures(*this);
}

// The newcomer is put into playerIds only after Spawn, which therefore announces him to the others
// but not to himself. He learns of the actors already here from the loop before it. Features hear
// of him last, when he can be found and told like any other player.
void World::Enter(Actor arriving) {
  if (!std::exchange(isPopulated, true)) {
    TellEach(features, "Populate", [](Feature& feature) { feature.Populate(); });
  } else if (playerIds.empty()) {
    Tick();  // what has become due meanwhile does not fall on the player
  }
  // A returning player gets back his items, skills and stats from the copy that Leave stored. The
  // rest of him comes from the arriving actor.
  if (auto before = absent.extract(arriving.Id())) {
    arriving.items = std::move(before.mapped().items);
    arriving.learnedSkills = std::move(before.mapped().learnedSkills);
    arriving.skillSteps = std::move(before.mapped().skillSteps);
    arriving.body.characterStats = before.mapped().body.characterStats;
  }
  arriving.Tell(packets::UserInfo(arriving.body));
  for (auto& [id, actor] : actors) {
    // Brings the position up to date first, so that the newcomer sees a walker set off from where
    // he is now and not from the start of his leg.
    Advance(actor);
    arriving.Tell(InfoPacket(actor));
    if (actor.body.moving) arriving.Tell(packets::MoveToLocation(id, actor.body.destination, actor.body.position));
  }
  Actor& player = Spawn(std::move(arriving));
  playerIds.push_back(player.Id());
  TellEach(features, "Entered", [&](Feature& feature) { feature.Entered(player); });
}

// The player must be in the world. Features hear of it while he can still be told something; then
// his tell is cleared, so that the stored copy does not hold on to the connection. His id leaves
// playerIds before Remove, since Remove tells everybody in that list and actors.at would throw for
// an actor just erased.
WorldEntity World::Leave(std::int32_t playerId) {
  Actor& player = *Find(playerId);
  TellEach(features, "Leaving", [&](Feature& feature) { feature.Leaving(player); });
  player.tell = nullptr;
  const WorldEntity body = absent.insert_or_assign(playerId, player).first->second.body;
  std::erase(playerIds, playerId);
  Remove(playerId);
  // He may be back before the others notice that he has gone.
  std::erase_if(delayed, [playerId](const auto& entry) { return entry.second.actorId == playerId; });
  if (playerIds.empty()) lag.reset();
  return body;
}

// Delays the player's packets until he leaves. Delayed packets wait for a tick, which adds half a tick on average.
void World::Lag(Actor& player, double roundTrip) {
  // Each direction waits for a tick, half a tick on average, so both together add a whole one,
  // which is taken off before halving. With ticks of 0.1 seconds, a round trip of 0.5 would give
  // 0.2 each way. If a lag was set before, tell is already wrapped; wrapping it again would delay
  // packets twice, so only the value changes.
  if (std::exchange(lag, std::max(0.0, (roundTrip - TickSeconds) / 2))) return;
  player.tell = [this, id = player.Id(), send = player.tell](const Bytes& packet) {
    After(lag.value_or(0), actors.at(id), [send, packet](Actor&) { send(packet); });
  };
}

void World::Answer(Actor& player, ByteSpan request) {
  if (!lag) return AnswerNow(player, request);
  // The request is copied, because the span may be gone by the time the delayed action runs.
  After(*lag, player, [this, bytes = Bytes(request.begin(), request.end())](Actor& late) { AnswerNow(late, bytes); });
}

void World::AnswerNow(Actor& player, ByteSpan request) {
  WireReader fields(request);
  const int opcode = ReadRequestOpcode(fields);
  if (const auto handler = requests.find(opcode); handler != requests.end()) return handler->second({player, fields});
  LogInfo(Format(Culture::Invariant(), "[Sandbox] no answer to request 0x{0:x2}", opcode));
}

void World::AnswerAction(Request request) {
  const auto handler = actions.find(request.fields.D());
  handler == actions.end() ? request.Refuse() : handler->second(request);
}

// Runs a link in three steps: it selects the NPC named in the link, lends the player his partner
// as target if the present one is missing or attackable, and dispatches the remaining words. An
// unknown word and a handler's ArgumentError both end in ActionFailed.
void World::FollowLink(Actor& player, std::string_view command) {
  // "npc_ID_Chat 0" is addressed to that NPC, whatever the player has selected since.
  if (TextScanner link(command); link.Skip("npc_")) {
    // A number that does not parse or belongs to nobody leaves the command whole, prefix included,
    // and it is then looked up as it stands.
    const std::optional<std::int32_t> npc = ParseInteger<std::int32_t>(link.Digits());
    if (npc && link.Skip("_") && Find(*npc)) {
      player.targetId = *npc;
      command = link.Rest();
    }
  }
  // Links concern the target, but a hunt chooses beasts while the player reads a townsman's page.
  const std::int32_t chosen = player.targetId;
  const Actor* target = Find(chosen);
  if ((!target || target->body.attackable) && Find(player.partnerId)) player.targetId = player.partnerId;
  bool answered = false;
  try {
    answered = Dispatch(bypasses, player, command);
  } catch (const ArgumentError& error) {
    LogInfo("[Sandbox] a link was refused: ", error.Message());
  }
  // Gives back the player's own choice. If the handler has selected somebody else, that selection
  // stays.
  if (player.targetId == player.partnerId) player.targetId = chosen;
  if (!answered) player.Tell(packets::ActionFailed());
}

// Commands act for the player who has been here longest, the first in playerIds. An ArgumentError
// from a handler goes on to the caller, unlike in FollowLink.
void World::RunCommand(std::string_view line) {
  if (playerIds.empty()) throw InvalidOperationError("Nobody is in the world");
  if (Dispatch(commands, *Find(playerIds.front()), line)) return;
  std::string known;
  for (const auto& [name, run] : commands) Append(known, Concat(' ', name));
  throw ArgumentError(Concat("The sandbox knows these commands:", known));
}

// The order matters: delayed actions and features work with positions that are already current.
void World::Tick() {
  for (auto& [id, actor] : actors) Advance(actor);
  while (!delayed.empty() && delayed.begin()->first <= Now()) {
    // Taken out before it runs, so that the action may schedule others. One scheduled without
    // delay is due at once and runs in this same tick. An action whose actor has gone is dropped.
    const Delayed due = std::move(delayed.extract(delayed.begin()).mapped());
    if (Actor* actor = Find(due.actorId)) RunStep("After", [&] { due.action(*actor); }, SandboxArea);
  }
  TellEach(features, "Tick", [](Feature& feature) { feature.Tick(); });
}

void World::On(int opcode, std::function<void(Request)> answer) { Take(requests, opcode, std::move(answer)); }

void World::OnAction(int actionId, std::function<void(Request)> answer) { Take(actions, actionId, std::move(answer)); }

// Links and commands have separate tables, so the same word may stand in both.
void World::OnBypass(std::string name, std::function<void(const Command&)> answer) {
  Take(bypasses, name, std::move(answer));
}

void World::OnCommand(std::string name, std::function<void(const Command&)> run) {
  Take(commands, name, std::move(run));
}

// The clock's zero is 19:00, minute 1140. With 1440 minutes to a day, 400 game minutes later it is
// 1540 % 1440 = 100, or 1:40.
int World::GameMinute() const {
  const int passed = TruncateTo<int>(clock.Now() / WorldState::RealSecondsPerGameMinute);
  return (FirstGameMinute + passed) % WorldState::MinutesPerDay;
}

// Keeps the id and not the actor, who may have left before the time comes. The action runs in the
// first tick at or after that time.
void World::After(double seconds, const Actor& actor, std::function<void(Actor&)> action) {
  delayed.emplace(Now() + seconds, Delayed{actor.Id(), std::move(action)});
}

// Advances the actor as well, so the caller sees where he is now. Returns null for an unknown id.
Actor* World::Find(std::int32_t id) {
  const auto found = actors.find(id);
  if (found == actors.end()) return nullptr;
  Advance(found->second);
  return &found->second;
}

// Players who are connected come before other actors that are not NPCs.
Actor* World::FindPlayer(std::string_view name) {
  for (const std::int32_t id : playerIds) {
    if (Actor* player = Find(id); packets::IsNamed(name, player->body.name)) return player;
  }
  for (auto& [id, actor] : actors) {
    if (!actor.body.isNpc && packets::IsNamed(name, actor.body.name)) return &actor;
  }
  return nullptr;
}

// Part of a name is enough, in either case of letters. Among several matches the nearest wins, and
// at equal distance the one found first.
Actor& World::Named(std::string_view name, const Actor& near) {
  const auto distance = [&](const Actor& actor) { return SquaredDistance(actor.body.position, near.body.position); };
  Actor* nearest = nullptr;
  for (auto& [id, actor] : actors) {
    if (FindNoCase(actor.body.name, name) == name.npos && !packets::IsNamed(name, actor.body.name)) continue;
    Advance(actor);
    if (!nearest || distance(actor) < distance(*nearest)) nearest = &actor;
  }
  if (!nearest) throw ArgumentError(Concat("Nobody here is called ", name));
  return *nearest;
}

// Corrects the height and medium of a swimming beast before anyone is told, so that clients do not
// see it at the wrong depth first. An actor with the same id is replaced.
Actor& World::Spawn(Actor actor) {
  if (WorldEntity& body = actor.body; body.isNpc && IsSwimming(body.position)) {
    body.position = Afloat(body, body.position);
    body.movementMedium = WorldEntity::WaterMedium;
  }
  TellAll(InfoPacket(actor));
  const std::int32_t id = actor.Id();
  return actors.insert_or_assign(id, std::move(actor)).first->second;
}

void World::Remove(std::int32_t id) {
  if (actors.erase(id) > 0) TellAll(packets::DeleteObject(id));
}

// His own client gets the full description, the others only what they may see of him.
void World::Show(const Actor& actor) const {
  if (actor.tell) actor.Tell(packets::UserInfo(actor.body));
  for (const std::int32_t id : playerIds) {
    if (id != actor.Id()) actors.at(id).Tell(InfoPacket(actor));
  }
}

void World::TellAll(const Bytes& packet) const {
  for (const std::int32_t id : playerIds) actors.at(id).Tell(packet);
}

// Ending the fight also drops the errand, which would otherwise lead him away from the ordered
// way.
void World::Walk(Actor& actor, WorldPosition destination) {
  EndFight(actor);
  GoTowards(actor, destination);
  NextLeg(actor);
}

// Only plans. If the way has to pass some place first, that becomes the goal and the destination
// waits in onward until the goal is reached; otherwise the goal is as far as he can get. The goal
// is set afloat too, because arrival is recognised by comparing it exactly with the body's
// destination.
void World::GoTowards(Actor& actor, WorldPosition destination) const {
  const std::optional<WorldPosition> turn = PlaceToPass(actor.body.position, destination);
  actor.goal = turn.value_or(EndOfWay(actor.body.position, destination));
  actor.goal = Afloat(actor.body, *actor.goal);
  actor.onward = turn ? std::optional(destination) : std::nullopt;
}

void World::NextLeg(Actor& actor) {
  SetOff(actor);
  TellAll(packets::MoveToLocation(actor.Id(), actor.body.destination, actor.origin));
}

void World::Stop(Actor& actor) {
  EndFight(actor);
  Halt(actor);
}

// Unlike Stop, keeps foe and errand.
void World::Halt(Actor& actor) {
  actor.goal.reset();
  actor.body.moving = false;
  FollowElement(actor);
  TellAll(packets::StopMove(actor.Id(), actor.body.position, actor.body.heading));
}

void World::Teleport(Actor& actor, WorldPosition place) {
  // The store is closed first, because StandUp refuses an actor who keeps one.
  if (std::exchange(actor.body.operationType, StoreOperation::None) != StoreOperation::None) Show(actor);
  StandUp(*this, actor);
  EndFight(actor);
  Interrupt(actor);
  actor.goal.reset();
  actor.body.moving = false;
  // The place is corrected as well as the position, so that the packet and the distance to the
  // target below use the same height.
  actor.body.position = place = Afloat(actor.body, place);
  TellAll(packets::Teleport(actor.Id(), place, actor.body.heading));
  if (const Actor* target = Find(actor.targetId);
      target && HorizontalDistance(target->body.position, place) > TargetReach)
    DropTarget(actor);
  FollowElement(actor);
  TellEach(features, "Teleported", [&](Feature& feature) { feature.Teleported(actor); });
}

// Returns true only if the actor has just entered or left the water. A caller can then send his
// leg again. On a flying mount the medium stays untouched.
bool World::FollowElement(Actor& actor) const {
  const int medium = IsSwimming(actor.body.position) ? WorldEntity::WaterMedium : 0;
  if (actor.body.FlyingMounted() || std::exchange(actor.body.movementMedium, medium) == medium) return false;
  Show(actor);
  return true;
}

// Runs the action at once if the actor is in reach, and otherwise stores it as his errand and sets
// off. The distance counts to the place if one is given, else to the other actor.
void World::Approach(Actor& actor, Actor& other, double reach, std::function<void(Actor&, Actor&)> then,
                     std::optional<WorldPosition> place) {
  if (HorizontalDistance(actor.body.position, place.value_or(other.body.position)) <= reach) {
    if (actor.body.moving) Halt(actor);  // a way that the player has begun before would lead him away
    return then(actor, other);
  }
  if (!StandUp(*this, actor)) return actor.Tell(packets::ActionFailed());
  // Set before Chase: if no way leads there, Chase calls Stop, which clears the errand again. Set
  // afterwards, it would outlive the failed attempt.
  actor.errand = {other.Id(), place, reach, std::move(then)};
  Chase(actor, other, reach, place);
}

// Returns true once the actor is in reach, turned towards the place and halted. It can be called
// again and again while the other moves: a way that still ends within reach is kept, so no new
// packets go out.
bool World::Chase(Actor& actor, const Actor& other, double reach, std::optional<WorldPosition> place) {
  WorldEntity& body = actor.body;
  const WorldPosition there = place.value_or(other.body.position);
  const double distance = HorizontalDistance(body.position, there), aimed = reach * AimedShareOfReach;
  if (distance <= reach) {
    actor.goal.reset();
    body.heading = HeadingOfTravel(body.position, there, body.heading);
    if (std::exchange(body.moving, false)) TellAll(packets::StopMove(actor.Id(), body.position, body.heading));
    return true;
  }
  if (actor.goal && HorizontalDistance(actor.onward.value_or(*actor.goal), there) <= reach) return false;
  // With a reach of 100 he aims for 70 before the target: from 500 away he walks 430.
  const WorldPosition near = PointBetween(body.position, there, distance - aimed, distance);
  // Where an obstacle or water prevents a shorter way, go right up to the other actor.
  const bool suffices = HorizontalDistance(EndOfWay(body.position, near), there) <= reach;
  GoTowards(actor, suffices ? near : there);
  // The way ends where he already stands, so he cannot get nearer. Stopping also ends fight and
  // errand, or he would try again without end.
  if (HorizontalDistance(body.position, *actor.goal) < 1) {
    actor.Tell(sample::message::TooFar);
    Stop(actor);
    return false;
  }
  SetOff(actor);
  // Only if the way is free: a client would run all the way to the other actor, through any obstacle.
  const bool follows = !place && HorizontalDistance(body.destination, there) <= reach;
  TellAll(follows ? packets::MoveToTarget(actor.Id(), other.Id(), RoundTo<int>(aimed), body.position, there)
                  : packets::MoveToLocation(actor.Id(), body.destination, body.position));
  return false;
}

void World::Interrupt(Actor& actor) {
  // Clears the time in any case, but tells clients only if the cast was still running.
  if (std::exchange(actor.castingUntil, 0) > Now()) TellAll(packets::SkillCancel(actor.Id()));
}

void World::Fight(Actor& actor, const Actor& foe) {
  if (!StandUp(*this, actor)) return actor.Tell(packets::ActionFailed());
  actor.errand.reset();
  // A foe of 0 means none. Changing from one foe to another keeps the stance, so nothing is sent.
  if (std::exchange(actor.foeId, foe.Id()) == 0) TellAll(packets::AttackStance(actor.Id(), true));
}

void World::EndFight(Actor& actor) {
  actor.errand.reset();
  if (std::exchange(actor.foeId, 0) != 0) TellAll(packets::AttackStance(actor.Id(), false));
}

void World::Hurt(Actor& actor, double damage, Actor* by) {
  if (actor.body.dead) return;
  // One of two fighters can always be attacked: a beast, or the rival in a duel. Otherwise their duel has just ended.
  if (by && !by->body.attackable && !actor.body.attackable) return;
  const bool inDuel = by && !by->body.isNpc && !actor.body.isNpc;
  // A duel does not kill: at 30 hp, 50 damage leaves 1 there, but 0 from a beast or without an
  // attacker.
  actor.body.hp = std::max(inDuel ? 1.0 : 0.0, actor.body.hp - damage);
  TellAll(HealthPacket(actor.body));
  if (by && damage > 0) {
    const auto nameOf = [](const WorldEntity& body) -> SystemMessageArgument {
      if (!body.isNpc) return {.text = body.name};
      return {.type = SystemMessageArgument::Npc, .id = body.templateId};
    };
    by->Tell(sample::message::Dealt, {nameOf(actor.body), NumberArgument(RoundTo<int>(damage))});
    actor.Tell(sample::message::Suffered, {nameOf(by->body), NumberArgument(RoundTo<int>(damage))});
  }
  if (actor.body.hp > 0) {
    // A survivor that is no player turns on the attacker, unless it already has a foe. Players are
    // left to choose for themselves.
    if (!by || actor.role == Role::Player || actor.foeId != 0) return;
    actor.busyUntil = 0;
    return Fight(actor, *by);
  }
  Interrupt(actor);
  Stop(actor);
  actor.body.dead = true;
  actor.busyUntil = Now() + RebirthSeconds;
  // Read and cleared in one step, as the answer is needed twice more: in the packet, and to decide
  // whether the beast stays selected.
  const bool spoiled = std::exchange(actor.body.CombatVisuals().sweepable, false);
  TellAll(packets::Die(
      {.objectId = actor.Id(), .flags = actor.role == Role::Player ? RestartInTown : 0, .sweepable = spoiled}));
  TellEach(features, "Died", [&](Feature& feature) { feature.Died(actor, by); });
  // A spoiled beast has to be selected for sweeping, and a companion for its revival.
  if (actor.role != Role::Beast || spoiled) return;
  After(FallSeconds, actor, [this](const Actor& fallen) {
    for (auto& [id, other] : actors) {
      // Whether it is still dead is asked only now, since it may have been raised in the meantime.
      if (fallen.body.dead && other.role == Role::Player && other.targetId == fallen.Id()) DropTarget(other);
    }
  });
}

// Credits a pet's kill to its owner. Returns null if there is no killer, the owner has gone, or no
// player is behind it.
Actor* World::PlayerBehind(Actor* killer) {
  if (killer && killer->role == Role::Pet) killer = Find(killer->body.summonOwnerId);
  return killer && killer->role == Role::Player ? killer : nullptr;
}

void World::DropTarget(Actor& player) {
  player.targetId = 0;
  player.Tell(packets::TargetRemoved(player.Id(), player.body.position));
}

// Negative amounts take away, down to 0, but the actor does not die of it: the dead flag is set in
// Hurt.
void World::Heal(Actor& actor, double hp, double mp) {
  WorldEntity& body = actor.body;
  body.hp = Clamp(body.hp + hp, 0, body.maxHp);
  body.mp = Clamp(body.mp + mp, 0, body.maxMp);
  TellAll(HealthPacket(body));
}

// Does nothing for the living. The flag is cleared before the healing, and adding the maximum to
// what is left always fills hp, because Heal clamps it.
void World::Raise(Actor& actor) {
  if (!std::exchange(actor.body.dead, false)) return;
  actor.busyUntil = 0;  // he can fight at once
  TellAll(packets::Revive(actor.Id()));
  Heal(actor, actor.body.maxHp);
}

void World::Revive(Actor& actor) {
  Raise(actor);
  Teleport(actor, actor.home);
}

// Computes from the start of the leg and not from the last position, so extra calls do no harm. At
// speed 120, 2 seconds cover 240 of a leg of 600; after 5 seconds 600 is no longer less than 600,
// and he stands exactly at the destination. The present speed counts for the whole leg, so whoever
// changes it must stop the actor or begin a new leg. A leg of length 0 ends at once.
void World::Advance(Actor& actor) const {
  WorldEntity& body = actor.body;
  if (!body.moving) return;
  const double way = std::sqrt(SquaredDistance(actor.origin, body.destination));
  const double covered = (clock.Now() - actor.leftAt) * body.MovementSpeed();
  body.moving = covered < way;
  body.position = body.moving ? PointBetween(actor.origin, body.destination, covered, way) : body.destination;
}

// Needs a goal. The leg may end short of it; the next one is then started from there. Origin, time
// and destination belong together, since Advance reads all three.
void World::SetOff(Actor& actor) const {
  const WorldPosition destination = EndOfLeg(actor.body.position, *actor.goal);
  actor.origin = actor.body.position;
  actor.leftAt = clock.Now();
  actor.body.destination = destination;
  actor.body.heading = HeadingOfTravel(actor.origin, destination, actor.body.heading);
  actor.body.moving = true;
}

}  // namespace orvessa::sandbox
