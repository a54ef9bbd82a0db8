#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "sandbox/world/actor.h"

namespace orvessa::sandbox {

class World;

// A player's request in the world. `fields` is expected right after the opcode.
struct Request {
  Actor& player;
  WireReader& fields;

  void Refuse() const;
};

// A line of words: a developer's command, or the command behind a link. `words` are those after its name.
struct Command {
  Actor& player;
  std::vector<std::string_view> words;

  // Both throw ArgumentError when the word is missing and there is no `otherwise`, or when it is not a number.
  std::string_view Word(std::size_t index, std::optional<std::string_view> otherwise = {}) const;
  int Number(std::size_t index, std::optional<int> otherwise = {}) const;
  // Returns the words from `index` on, as one text.
  std::string Rest(std::size_t index) const;
};

// One ability of the server, with its own state. Its constructor registers everything that it answers (World::On…);
// features.cpp lists all features. It lives as long as the servers, and is only called under their lock.
class Feature {
 public:
  explicit Feature(World& world) : world(world) {}
  Feature(const Feature&) = delete;
  virtual ~Feature() = default;

  // Called once, before the first player enters. Nothing ticks while nobody is in the world.
  virtual void Populate() {}
  // Called when the player has received himself and the actors around him.
  virtual void Entered(Actor& player) {}
  virtual void Leaving(Actor& player) {}
  virtual void Tick() {}
  // Called when the player stands before an NPC that he has selected twice. Returns true when the feature has answered.
  virtual bool Talk(Actor& player, Actor& npc) { return false; }
  // Called when the player inspects an NPC. Returns true when the feature has answered.
  virtual bool Inspect(Actor& player, Actor& npc) { return false; }
  // Called when the player selects an object, actor or not. Returns true when the feature handles it.
  virtual bool Chosen(Actor& player, std::int32_t objectId) { return false; }
  // Called when the player has answered a question with yes.
  virtual void Confirmed(Actor& player, std::int32_t messageId, std::int32_t requesterId) {}
  // Called before a blow is sent, and may change it.
  virtual void Strikes(Actor& attacker, AttackHit& hit) {}
  // Called before a spell that heals or does harm. Returns the factor for its strength.
  virtual int Empowers(Actor& caster) { return 1; }
  virtual void Died(Actor& victim, Actor* killer) {}
  virtual void Teleported(Actor& actor) {}

 protected:
  World& world;
};

void AddFeatures(World& world);

}  // namespace orvessa::sandbox
