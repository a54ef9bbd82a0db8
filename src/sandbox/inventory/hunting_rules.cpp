/*
 * Keeps each player's auto-hunt settings and lets him edit them through links on board pages.
 * Answer parses a command, changes a zone or a rule, and after a rule command sends the page with
 * its new state. Zone changes and resets get no page. Rules are kept by player and skill, zones by
 * player, and both start with defaults when first asked for. Admits and Contains test values and
 * places against these settings.
 */
#include "sandbox/inventory/hunting_rules.h"

#include <cmath>

#include "runtime/text.h"
#include "sample_game/skills.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/world/world.h"

namespace orvessa::sandbox {
namespace {

constexpr int CombatStates = 3;

// Returns false, and changes nothing, for a value that the rule cannot have.
bool SetValue(HuntingRule& rule, std::string_view key, int value) {
  // The keys come from the command, so an unknown one is refused here instead of being added.
  const auto entry = rule.values.find(key);
  const int most = key == "interval"   ? 3600
                   : key == "combat"   ? CombatStates - 1
                   : key == "effect"   ? 1
                   : key == "priority" ? 5
                                       : 100;
  // The comparison counts as 1 for "priority" and 0 otherwise, so priority runs from 1 to 5 and
  // the other values start at 0.
  if (entry == rule.values.end() || value < (key == "priority") || value > most) return false;
  // Turns "hpmax" into "hp". Known keys have more than three letters, so the subtraction cannot
  // wrap around.
  const std::string gauge(key.substr(0, key.size() - 3));
  // A lower bound may equal the upper one but not pass it: with hpmax at 70, hpmin 80 is refused.
  if (key.ends_with("min") && value > rule.values.at(gauge + "max")) return false;
  if (key.ends_with("max") && value < rule.values.at(gauge + "min")) return false;
  entry->second = value;
  return true;
}

// Returns the page of a rule. Each link sets the opposite of the current state.
std::string Page(int classId, const sample::Skill& skill, const HuntingRule& rule, bool saved) {
  // The words must stand where Answer looks for them: the skill at 5, and the value, which may be
  // two words such as "combat 2", from 7 on.
  const auto link = [&](std::string_view verb, const std::string& value, std::string_view text) {
    return Concat("<a action=\"bypass -h autofarm cfg ", classId, ' ', verb, " GENERAL 0 ", skill.id, " 0 ", value,
                  "\">", text, "</a>");
  };
  std::string page = Concat("<html><body>", saved ? "" : "Not saved: out of range<br>",
                            link("p_enabled", rule.enabled ? "0" : "1", "Use"), "<table>");
  // These names must be keys of HuntingRule::values, as at() throws for others.
  for (const char* key : {"targetmin", "targetmax", "hpmin", "hpmax", "mpmin", "mpmax", "targetmp", "interval"})
    page += Concat("<tr><td><font>", key, " (", rule.values.at(key), ")</font></td><td width=55><edit var=v_", key,
                   " width=50></td></tr>");
  page += Concat("</table><font color=8BDD9B>[", rule.values.at("priority"), "]</font>");
  for (int state = 0; state < CombatStates; ++state)
    page +=
        link("p_value", Concat("combat ", state), Concat(state)) + (state == rule.values.at("combat") ? " * " : " ");
  // 1 - effect flips the state, since SetValue admits only 0 and 1.
  page += link("p_value", Concat("effect ", 1 - rule.values.at("effect")), "Effect");
  if (skill.target == sample::SkillTarget::Friend) page += link("p_target", rule.party ? "SELF" : "PARTY", "Target");
  return page + "</body></html>";
}

}  // namespace

bool HuntingRule::Admits(const std::string& gauge, double value, double maximum) const {
  // Multiplies instead of dividing, so a maximum of 0 does no harm. With bounds of 30 and 70, 350
  // of 1000 passes: 35,000 lies between 30,000 and 70,000. Both bounds are included.
  return value * 100 >= values.at(gauge + "min") * maximum && value * 100 <= values.at(gauge + "max") * maximum;
}

bool HuntingZone::Contains(WorldPosition middle, WorldPosition place) const {
  if (shape == "CIRCLE") return HorizontalDistance(middle, place) <= radius;
  // Any shape but "CIRCLE" and "SQUARE" is a rectangle of half the height: a radius of 900 reaches
  // 900 along x and 450 along y.
  return std::abs(place.x - middle.x) <= radius &&
         std::abs(place.y - middle.y) <= (shape == "SQUARE" ? radius : radius / 2);
}

HuntingRules::HuntingRules(World& world) : Feature(world) {
  world.OnBypass("autofarm", [this](const Command& c) { Answer(c); });
}

// Answers commands like "cfg CLASS status_radius 900" and "cfg CLASS p_value GENERAL 0 SKILL 0 hpmax 70".
void HuntingRules::Answer(const Command& c) {
  // Positions in the command, where "cfg" is word 0. Verb is 2, Argument 3 and Second 8.
  enum Word { Class = 1, Verb, Argument, Skill = 5, First = 7, Second };
  const std::string_view verb = c.Word(Verb);
  if (verb == "status_radius") return void(ZoneOf(c.player).radius = c.Number(Argument));
  if (verb == "simple_shape") return void(ZoneOf(c.player).shape = c.Word(Argument));
  // The next RuleOf creates the rule again with its defaults.
  if (verb == "reset") return void(rules.erase({c.player.Id(), c.Number(Argument)}));
  const sample::Skill* skill = sample::FindSkill(c.Number(Skill));
  // Leaves before RuleOf, which would store a rule for the skill.
  if (!skill || skill->use == sample::SkillUse::Passive) return;
  HuntingRule& rule = RuleOf(c.player, skill->id);
  if (verb == "p_enabled") rule.enabled = c.Number(First) != 0;
  if (verb == "p_target") rule.party = c.Word(First) == "PARTY";
  // SetValue runs for "p_value" alone; the other verbs count as saved.
  const bool saved = verb != "p_value" || SetValue(rule, c.Word(First), c.Number(Second));
  for (const Bytes& piece : packets::BoardPage(Page(c.Number(Class), *skill, rule, saved))) c.player.Tell(piece);
}

void AddHuntingRules(World& world) { world.Add<HuntingRules>(); }

}  // namespace orvessa::sandbox
