#pragma once

#include <map>
#include <memory>
#include <random>
#include <string>

#include "runtime/clock.h"
#include "sandbox/world/feature.h"

namespace orvessa::sandbox {

// The opcode of a request; the reader then stands at its fields.
int ReadRequestOpcode(WireReader& request);

// The land, on which everybody sees everybody: its actors, and the features that make things happen to them. What
// happens is told to the players at once.
class World {
 public:
  static constexpr double TickSeconds = 0.1;

  World(int inhabitants, Clock& clock);
  World(const World&) = delete;

  // ---- For the servers
  // A player who has been here before gets back what he had.
  void Enter(Actor player);
  WorldEntity Leave(std::int32_t playerId);
  // A request that no feature knows is logged, and has no answer.
  void Answer(Actor& player, ByteSpan request);
  // For the player who has been here longest. ArgumentError for a line that nobody understands.
  void RunCommand(std::string_view line);
  void Tick();

  // ---- Features
  template <class F>
  void Add() {
    features.push_back(std::make_unique<F>(*this));
  }
  // Not from a constructor.
  template <class F>
  F& Get() const {
    for (const auto& feature : features) {
      if (F* found = dynamic_cast<F*>(feature.get())) return *found;
    }
    throw KeyNotFoundError("The sandbox has no such feature");
  }
  const std::vector<std::unique_ptr<Feature>>& Features() const { return features; }

  // A place that is taken is refused: InvalidOperationError.
  void On(int opcode, std::function<void(Request)> answer);
  // The reader stands behind the action's id.
  void OnAction(int actionId, std::function<void(Request)> answer);
  // By the first word of a link's command.
  void OnBypass(std::string name, std::function<void(const Command&)> answer);
  void OnCommand(std::string name, std::function<void(const Command&)> run);
  bool HasBypass(std::string_view name) const { return bypasses.contains(name); }
  // As if the player had chosen a link with this command. The command "link" does that too.
  void FollowLink(Actor& player, std::string_view command);

  // ---- Time and chance
  double Now() const { return clock.Now(); }
  UtcTicks Utc() const { return clock.Utc(); }
  int GameMinute() const;
  // At the first tick that is so much later, if the actor is still here.
  void After(double seconds, const Actor& actor, std::function<void(Actor&)> action);
  int Roll(int sides) { return static_cast<int>(dice() % sides); }

  // ---- Actors
  // How many may walk, fight and talk; with 0 the land is empty.
  const int inhabitants;
  int Players() const { return static_cast<int>(playerIds.size()); }
  // With its position as it is now. Null for an id that is not here.
  Actor* Find(std::int32_t id);
  // A real player, or an inhabitant who looks like one.
  Actor* FindPlayer(std::string_view name);
  // The one of that name who is nearest to `near`. ArgumentError when there is none.
  Actor& Named(std::string_view name, const Actor& near);
  // Spawn and Remove are not called while they are walked through.
  std::map<std::int32_t, Actor>& Actors() { return actors; }
  std::int32_t NewObjectId() { return nextObjectId++; }
  Actor& Spawn(Actor actor);
  void Remove(std::int32_t id);
  // After its looks or its figures have changed.
  void Show(const Actor& actor) const;
  void TellAll(const Bytes& packet) const;

  // ---- Moving. All of these end a fight.
  // Straight and along the ground, round what is thin, as far as the land lets it.
  void Walk(Actor& actor, WorldPosition destination);
  void Stop(Actor& actor);
  void Teleport(Actor& actor, WorldPosition place);

  // At once when it is within reach of the other, or of the place; otherwise it runs there first.
  void Approach(Actor& actor, Actor& other, double reach, std::function<void(Actor& self, Actor& other)> then,
                std::optional<WorldPosition> place = {});

  // ---- Steps of a way, for the features that walk and fight
  // True, and it stands, when it is within reach. Where it can come no nearer it gives up.
  bool Chase(Actor& actor, const Actor& other, double reach, std::optional<WorldPosition> place = {});
  void NextLeg(Actor& actor);
  // Chooses its goal, and whether it goes on from there. It has not set off yet.
  void GoTowards(Actor& actor, WorldPosition destination) const;
  // True when it has just begun or ceased to swim.
  bool FollowElement(Actor& actor) const;

  // ---- Fighting
  // It runs up to the foe and strikes until one of them falls.
  void Fight(Actor& actor, const Actor& foe);
  void EndFight(Actor& actor);
  // Breaks off its cast.
  void Interrupt(Actor& actor);
  // With no health left it falls; an inhabitant who still stands strikes back.
  void Hurt(Actor& actor, double damage, Actor* by);
  void Heal(Actor& actor, double hp, double mp = 0);
  // With all its health. Nothing for one that lives.
  void Raise(Actor& actor);
  // The same, at its home.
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
  std::int32_t nextObjectId = 20'000'000;
  std::multimap<double, Delayed> delayed;
  std::optional<double> lag;  // each way
  std::minstd_rand dice;      // never seeded: the same visit takes the same course

  std::map<int, std::function<void(Request)>> requests, actions;
  std::map<std::string, std::function<void(const Command&)>, std::less<>> bypasses, commands;
  std::vector<std::unique_ptr<Feature>> features;
};

}  // namespace orvessa::sandbox
