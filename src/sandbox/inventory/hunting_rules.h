#pragma once

#include <map>

#include "sandbox/world/feature.h"

namespace orvessa::sandbox {

// The conditions under which auto-hunt may use a skill. The keys are those of the commands.
struct HuntingRule {
  bool enabled = false, party = false;
  std::map<std::string, int, std::less<>> values{
      {"targetmin", 0},  {"targetmax", 100}, {"hpmin", 0},  {"hpmax", 100}, {"mpmin", 0},   {"mpmax", 100},
      {"targetmp", 100}, {"interval", 0},    {"combat", 0}, {"effect", 0},  {"priority", 3}};

  // `gauge` is "target", "hp" or "mp".
  bool Admits(const std::string& gauge, double value, double maximum) const;
};

// The area in which auto-hunt looks for targets, around the place where it was started.
struct HuntingZone {
  int radius = 900;
  std::string shape = "CIRCLE";

  bool Contains(WorldPosition middle, WorldPosition place) const;
};

// Answers the commands "autofarm cfg CLASS …" with pages of the board.
class HuntingRules final : public Feature {
 public:
  explicit HuntingRules(World& world);

  HuntingRule& RuleOf(const Actor& player, int skillId) { return rules[{player.Id(), skillId}]; }
  HuntingZone& ZoneOf(const Actor& player) { return zones[player.Id()]; }

 private:
  void Answer(const Command& command);

  std::map<std::pair<std::int32_t, int>, HuntingRule> rules;
  std::map<std::int32_t, HuntingZone> zones;
};

}  // namespace orvessa::sandbox
