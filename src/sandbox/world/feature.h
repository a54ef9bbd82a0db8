#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "sandbox/world/actor.h"

namespace orvessa::sandbox {

class World;

// What a player in the world asks for. The reader stands behind the opcode.
struct Request {
  Actor& player;
  WireReader& fields;

  void Refuse() const;
};

// A line of words: a developer's command, or the command behind a link. `words` are those after its name.
struct Command {
  Actor& player;
  std::vector<std::string_view> words;

  // ArgumentError when the word is missing and there is no `otherwise`, or when it is no number.
  std::string_view Word(std::size_t index, std::optional<std::string_view> otherwise = {}) const;
  int Number(std::size_t index, std::optional<int> otherwise = {}) const;
  // The words from there on, as one text.
  std::string Rest(std::size_t index) const;
};

// One thing that the server can do, with its own state. Its constructor tells the world what it answers (World::On…);
// features.cpp lists them all. It lives as long as the servers, and is called under their lock only.
class Feature {
 public:
  explicit Feature(World& world) : world(world) {}
  Feature(const Feature&) = delete;
  virtual ~Feature() = default;

  // The first player is about to enter. All actors go with the last one.
  virtual void Populate() {}
  // The player knows himself and the actors around him.
  virtual void Entered(Actor& player) {}
  virtual void Leaving(Actor& player) {}
  virtual void Tick() {}
  // The player stands before an NPC whom he has chosen twice. True when the feature has answered.
  virtual bool Talk(Actor& player, Actor& npc) { return false; }
  // The player asks what there is to know about an NPC. True when the feature has answered.
  virtual bool Inspect(Actor& player, Actor& npc) { return false; }
  // The player has chosen something that is no actor. True when it is the feature's.
  virtual bool Chosen(Actor& player, std::int32_t objectId) { return false; }
  // The player has said yes to a question.
  virtual void Confirmed(Actor& player, std::int32_t messageId, std::int32_t requesterId) {}
  // Before a blow is told.
  virtual void Strikes(Actor& attacker, AttackHit& hit) {}
  // Before a spell that heals or does harm. How many times as strong it becomes.
  virtual int Empowers(Actor& caster) { return 1; }
  virtual void Died(Actor& victim, Actor* killer) {}

 protected:
  World& world;
};

void AddFeatures(World& world);

}  // namespace orvessa::sandbox
