#pragma once

#include <map>
#include <memory>
#include <random>
#include <string>

#include "runtime/clock.h"
#include "sandbox/world/feature.h"

namespace orvessa::sandbox {

// Reads the opcode of a request. The reader then stands at its fields.
int ReadRequestOpcode(WireReader& request);

// The game world, in which everybody sees everybody: its actors, and the features that act on them. Events are sent to
// the players at once.
class World {
 public:
  static constexpr double TickSeconds = 0.1;

  World(int inhabitants, Clock& clock);
  World(const World&) = delete;

  // ---- For the servers
  // Adds a player. One who has been here before gets back what he had.
  void Enter(Actor player);
  WorldEntity Leave(std::int32_t playerId);
  // Passes a request to its feature. A request that no feature handles is logged, and not answered.
  void Answer(Actor& player, ByteSpan request);
  // Runs a command for the player who has been here longest. Throws ArgumentError for an unknown one.
  void RunCommand(std::string_view line);
  void Tick();

  // ---- Features
  template <class F>
  void Add() {
    features.push_back(std::make_unique<F>(*this));
  }
  // Must not be called from a constructor.
  template <class F>
  F& Get() const {
    for (const auto& feature : features) {
      if (F* found = dynamic_cast<F*>(feature.get())) return *found;
    }
    throw KeyNotFoundError("The sandbox has no such feature");
  }
  const std::vector<std::unique_ptr<Feature>>& Features() const { return features; }

  // Registers the answer to a request. Throws InvalidOperationError when another feature answers it.
  void On(int opcode, std::function<void(Request)> answer);
  // `fields` of the request then stands behind the action's id.
  void OnAction(int actionId, std::function<void(Request)> answer);
  // `name` is the first word of a link's command.
  void OnBypass(std::string name, std::function<void(const Command&)> answer);
  void OnCommand(std::string name, std::function<void(const Command&)> run);
  bool HasBypass(std::string_view name) const { return bypasses.contains(name); }
  // Does what choosing a link with this command does. The command "link" calls this, too.
  void FollowLink(Actor& player, std::string_view command);

  // ---- Time and chance
  double Now() const { return clock.Now(); }
  UtcTicks Utc() const { return clock.Utc(); }
  int GameMinute() const;
  // Runs the action at the first tick after this time, if the actor is still here.
  void After(double seconds, const Actor& actor, std::function<void(Actor&)> action);
  int Roll(int sides) { return static_cast<int>(dice() % sides); }

  // ---- Actors
  // Number of actors that may walk, fight and talk; with 0 the world is empty.
  const int inhabitants;
  int Players() const { return static_cast<int>(playerIds.size()); }
  // Returns the actor with its current position, or null for an unknown id.
  Actor* Find(std::int32_t id);
  // Finds a real player, or an inhabitant who looks like one.
  Actor* FindPlayer(std::string_view name);
  // Returns the actor of that name who is nearest to `near`. Throws ArgumentError when there is none.
  Actor& Named(std::string_view name, const Actor& near);
  // Spawn and Remove must not be called while iterating.
  std::map<std::int32_t, Actor>& Actors() { return actors; }
  std::int32_t NewObjectId() { return nextObjectId++; }
  Actor& Spawn(Actor actor);
  void Remove(std::int32_t id);
  // Sends the actor's description to everybody. To be called after a change of its look or stats.
  void Show(const Actor& actor) const;
  void TellAll(const Bytes& packet) const;

  // ---- Moving. All of these end a fight, except Halt.
  // Walks straight and along the ground, around small obstacles, as far as the land allows.
  void Walk(Actor& actor, WorldPosition destination);
  void Stop(Actor& actor);
  void Halt(Actor& actor);  // for a moment: who fights goes on afterwards
  void Teleport(Actor& actor, WorldPosition place);

  // Calls `then` at once when the actor is within reach of the other, or of the place; otherwise it runs there first.
  void Approach(Actor& actor, Actor& other, double reach, std::function<void(Actor& self, Actor& other)> then,
                std::optional<WorldPosition> place = {});

  // ---- Steps of a way, for the features that walk and fight
  // Returns true, and stops the actor, when it is within reach. The actor gives up when it cannot get closer.
  bool Chase(Actor& actor, const Actor& other, double reach, std::optional<WorldPosition> place = {});
  void NextLeg(Actor& actor);
  // Sets the actor's goal, and where it goes from there. The actor does not move yet.
  void GoTowards(Actor& actor, WorldPosition destination) const;
  // Returns true when the actor has just begun or ceased to swim.
  bool FollowElement(Actor& actor) const;

  // ---- Fighting
  // The actor runs up to the foe and strikes until one of them dies.
  void Fight(Actor& actor, const Actor& foe);
  void EndFight(Actor& actor);
  // Interrupts the actor's cast.
  void Interrupt(Actor& actor);
  // Takes health from the victim, which dies when none is left, except in a duel. A surviving inhabitant strikes back.
  // A blow that lands after the end of a duel does nothing.
  void Hurt(Actor& actor, double damage, Actor* by);
  // Returns the player for whom a kill counts: the killer himself, or the owner of a pet. Returns null for all others.
  Actor* PlayerBehind(Actor* killer);
  void DropTarget(Actor& player);
  void Heal(Actor& actor, double hp, double mp = 0);
  // Revives the actor with full health. Does nothing for a living one.
  void Raise(Actor& actor);
  // Revives the actor at its home.
  void Revive(Actor& actor);

 private:
  struct Delayed {
    std::int32_t actorId;
    std::function<void(Actor&)> action;
  };

  void Advance(Actor& actor) const;
  void SetOff(Actor& actor) const;
  void AnswerNow(Actor& player, ByteSpan request);
  void Lag(Actor& player, double roundTrip);
  void AnswerAction(Request request);

  Clock& clock;
  std::map<std::int32_t, Actor> actors, absent;
  std::vector<std::int32_t> playerIds;
  bool isPopulated = false;
  std::int32_t nextObjectId = 20'000'000;
  std::multimap<double, Delayed> delayed;
  std::optional<double> lag;  // seconds, in each direction
  std::minstd_rand dice;      // not seeded, so that the same visit always takes the same course

  std::map<int, std::function<void(Request)>> requests, actions;
  std::map<std::string, std::function<void(const Command&)>, std::less<>> bypasses, commands;
  std::vector<std::unique_ptr<Feature>> features;
};

}  // namespace orvessa::sandbox
