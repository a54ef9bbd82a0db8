/*
 * Checks how skill enchanting is shown and requested. A list names the skills that can be
 * enchanted, a routes packet replaces it with the choices for one skill, and details give cost,
 * chance and required items for one choice. The enchant request is built from those details, and
 * the result stays until new details arrive.
 */
#include "state/skill_enchant/skill_enchant_requests.h"
#include "state/social/refusal.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

// Skill 7001 is at level 3 throughout; d107 is sublevel 2001 and e903 is 1001.
const std::string Skill = "59 1b0000";
const std::string List = "fe 2900 00000000 01000000" + Skill + "0300 d107";
// The two numbers before the route count are the availability and the route switching; the
// refusals below change them one at a time.
const std::string Routes = "fe 2a00" + Skill + "0300 0000 01000000 00000000 02000000 0300 e903 0300 d107";
const std::string Details =
    "fe 5f00 01000000" + Skill + "0300 e903 1400000000000000 32000000 01000000 cd240000 03000000";

struct SkillEnchant : testing::Test {
  void Take(const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex))) << hex; }
  SkillEnchantStore store;
};

TEST_F(SkillEnchant, RequestsAreTheseBytes) {
  using R = SkillEnchantRequests;
  const KnownSkill skill{.id = 7001, .level = 3, .subLevel = 2001, .enchantable = true};
  EXPECT_EQ(Hex(R::Info(skill)), Wire("d0 0e00 591b0000 0300 d107"));
  EXPECT_EQ(Hex(R::Detail({7001, 3, 1001}, 4)), Wire("d0 4300 04000000 591b0000 0300 e903"));
  Take(Details);
  EXPECT_EQ(Hex(R::Enchant(*store.Details())), Wire("d0 0f00 01000000 591b0000 0300 e903"));
  // A skill that is not marked enchantable is refused before any bytes are built. Operation 2, a
  // sublevel of 0, and details that hold only the skill's identity are refused as well.
  EXPECT_THROW(R::Info({.id = 7001, .level = 3}), ArgumentError);
  EXPECT_THROW(R::Detail({7001, 3, 1001}, 2), ArgumentError);
  EXPECT_THROW(R::Detail({7001, 3, 0}, 0), ArgumentError);
  EXPECT_THROW(R::Enchant({.skillId = 7001, .level = 3, .subLevel = 1001}), ArgumentError);
}

TEST_F(SkillEnchant, RoutesTakeThePlaceOfTheListAndDetailsThatOfTheOldResult) {
  Take(List);
  EXPECT_EQ(store.Targets(), (std::vector<SkillEnchantTarget>{{7001, 3, 2001}}));
  Take(Routes);
  EXPECT_EQ(store.Targets(), (std::vector<SkillEnchantTarget>{{7001, 3, 1001}, {7001, 3, 2001}}));
  Take("fe a800 01000000");
  const auto first = store.LastResult();
  // The same answer twice must give a result that differs from the first, so that a repeated
  // outcome can be noticed.
  Take("fe a800 01000000");
  EXPECT_NE(store.LastResult(), first);
  // New details clear the old result, which belonged to an earlier attempt.
  Take(Details);
  EXPECT_FALSE(store.LastResult());
  EXPECT_EQ(store.Details()->requirements, (std::vector<SkillEnchantRequirement>{{9421, 3}}));
  EXPECT_EQ(store.Details()->chance, 50);
}

TEST_F(SkillEnchant, RefusesWhatCannotBeAndSurvivesDamage) {
  // This is a details packet cut off after the cost, so that each case can add its own chance and
  // requirements.
  const std::string step = "fe 5f00 00000000" + Skill + "0300 e903 1400000000000000";
  // Some cases hang on a relation between fields: routes said to be available with a count of 0,
  // or a route at level 4 for a skill at level 3. The chance 65000000 is 101, one above the full
  // 100.
  const std::pair<std::string, const char*> cases[] = {
      {"fe 2900 01000000 00000000", "Unsupported NPC enchant list mode"},
      {"fe 2900 00000000 02000000" + Skill + "0300 d107" + Skill + "0300 d107", "Duplicate skill enchant target"},
      {"fe 2a00" + Skill + "0300 0000 01000000 01000000 00000000", "Skill route switching unavailable"},
      {"fe 2a00" + Skill + "0300 0000 01000000 00000000 00000000", "Enchant routes disagree with availability"},
      {"fe 2a00" + Skill + "0300 0000 01000000 00000000 01000000 0400 e903", "Invalid skill enchant route"},
      {"fe 5f00 02000000", "Unsupported skill enchant operation"},
      {step + "65000000 00000000", "Invalid skill enchant cost/chance"},
      {step + "32000000 02000000 cd240000 01000000 cd240000 01000000", "Duplicate skill enchant requirement"},
      {"fe a800 02000000", "Invalid skill enchant flag"},
      {"fe aa00", "not its own"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(store, hex), rule) << hex;
  ExpectSurvivesDamage(store, {FromHex(List), FromHex(Routes), FromHex(Details)});
}

}  // namespace
}  // namespace orvessa
