#pragma once

#include <map>
#include <random>
#include <string>

#include "runtime/clock.h"
#include "sandbox/world/actor.h"

namespace orvessa::sandbox {

// One open square on which everybody sees everybody. What happens here is told to the players at once. Its inhabitants
// come with the first player and go with the last.
class World {
 public:
  static constexpr double TickSeconds = 0.5;

  World(int inhabitants, Clock& clock) : inhabitants(inhabitants), clock(clock) {}

  int Players() const { return players; }
  int GameMinute() const;
  // With its position as it is now. Null for an id that is not here.
  Actor* Find(std::int32_t id);
  Actor* FindPlayer(std::string_view name);

  void Enter(Actor player);
  WorldEntity Leave(std::int32_t playerId);
  // Fights go on, and the inhabitants do what comes to their minds.
  void Tick();

  void TellAll(const Bytes& packet) const;
  // Both end a fight.
  void Walk(Actor& actor, WorldPosition destination);
  void Stop(Actor& actor);
  // It runs up to the foe and strikes until one of them falls.
  void Fight(Actor& actor, const Actor& foe);
  // At its home, with all its health.
  void Revive(Actor& actor);

 private:
  void Advance(Actor& actor) const;
  void SetOff(Actor& actor, WorldPosition destination) const;
  void EndFight(Actor& actor);
  void Pursue(Actor& actor);
  void Strike(Actor& actor, Actor& foe);
  void Fall(Actor& actor);
  void Idle(Actor& actor);
  const Actor* NearestFreeBeast(const Actor& guard) const;
  int Roll(int sides) { return static_cast<int>(dice() % sides); }

  const int inhabitants;
  Clock& clock;
  std::map<std::int32_t, Actor> actors;
  int players = 0;
  std::minstd_rand dice;  // never seeded: the same visit takes the same course
};

}  // namespace orvessa::sandbox
