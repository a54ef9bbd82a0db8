/*
 * Checks two rules by tables, the colour band for a difference and what hides a nameplate, and
 * then plays a whole client through WindowRig. The window tests change the state by a command or a
 * raw packet, tap by selector, and compare what is on the screen with what was sent.
 */
#include "hud/combat/target_con_color.h"
#include "hud/nameplates/nameplate_rules.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(TargetColors, ChangeExactlyAtTheEdgesOfTheirBands) {
  using enum TargetConColor::Band;
  // Both sides of an edge stand in the table: -11 and -10, -6 and -5, -3 and -2, and the same
  // above zero.
  const std::pair<int, TargetConColor::Band> cases[] = {
      {-11, MuchWeaker},     {-10, Weaker}, {-6, Weaker},   {-5, SlightlyWeaker},
      {-3, SlightlyWeaker},  {-2, Even},    {2, Even},      {3, SlightlyStronger},
      {5, SlightlyStronger}, {6, Stronger}, {10, Stronger}, {11, MuchStronger}};
  for (const auto& [difference, band] : cases) EXPECT_EQ(TargetConColor::For(difference), band) << difference;
}

TEST(Nameplates, AreHiddenOnlyByAnotherBodyInBetween) {
  struct Case {
    const char* what;
    NameplateOccluder body;
    bool hides;
  };
  // The eye is at height 1 and z 0, the name at height 1 and z 4, and the name belongs to body 1.
  // So 0.9 stays under the line of sight, and z 4.1 lies past the name.
  const Case cases[] = {{"in between", {2, {0, 0, 2}, 2}, true},    {"his own", {1, {0, 0, 2}, 2}, false},
                        {"beside", {2, {0.3f, 0, 2}, 2}, false},    {"behind the name", {2, {0, 0, 4.1f}, 2}, false},
                        {"too short", {2, {0, 0, 2}, 0.9f}, false}, {"around the eye", {2, {0, 0, 0.2f}, 2}, false}};
  for (const Case& c : cases) EXPECT_EQ(NameplateBehindActor({&c.body, 1}, {0, 1, 0}, {0, 1, 4}, 1), c.hides) << c.what;
}

TEST(WorldActions, TheDeadRiseWhereTheServerAllowsAndMayAskAgainAfterSilence) {
  WindowRig rig;
  rig.Command("die");
  EXPECT_TRUE(rig.Sees("В ближайший город") && !rig.Sees("В замок"));

  // The request stays without an answer from here on, so the button is locked until ten seconds
  // have passed.
  rig.Mute("7d");
  rig.Tap("#world-restart-0");
  rig.Settle();
  EXPECT_THAT(rig.Sent("7d"), ElementsAre("7d000000000000000000000000"));
  EXPECT_FALSE(rig.Enabled("#world-restart-0"));
  rig.Advance(10);
  EXPECT_TRUE(rig.Enabled("#world-restart-0") && rig.Sees("Можно повторить запрос"));

  rig.Command("rise");
  EXPECT_FALSE(rig.Sees("Персонаж погиб"));
}

TEST(WorldActions, WhoeverHasMissedThatHeRoseHearsItWhenHeAsksAgain) {
  WindowRig rig;
  rig.expectsErrors = true;
  rig.Command("die");
  rig.Command("damage 3");
  rig.Tap("#world-restart-0");
  rig.Advance(10);
  // The first request and its ten seconds leave the window up; only the second closes it.
  EXPECT_TRUE(rig.Sees("Персонаж погиб"));
  rig.Tap("#world-restart-0");
  EXPECT_FALSE(rig.Sees("Персонаж погиб"));
}

TEST(WorldActions, AWindowWaitsBehindThem) {
  WindowRig rig;
  rig.Open(GameWindowKind::Chat);
  rig.Command("die");
  EXPECT_TRUE(rig.Sees("Персонаж погиб") && !rig.Sees("#window-close"));
  rig.Command("rise");
  EXPECT_TRUE(!rig.Sees("Персонаж погиб") && rig.Sees("#window-close"));
}

// Message 1510 without arguments, open for 15 s, asked by object 7.
constexpr std::string_view Question = "f3 e6050000 00000000 983a0000 07000000";

TEST(WorldActions, AQuestionIsAnsweredOrLapsesInSilence) {
  WindowRig rig;
  rig.Mute("c6");
  rig.Receive(Question);
  // 14 s lie within the 15 s of the question, and 1.5 more make 15.5.
  rig.Advance(14);
  EXPECT_TRUE(rig.Sees("#world-question-accept"));
  rig.Advance(1.5);
  EXPECT_FALSE(rig.Sees("#world-question-accept"));
  EXPECT_THAT(rig.Sent("c6"), IsEmpty());

  rig.Receive(Question);
  rig.Tap("#world-question-accept");
  rig.Settle();
  // The answer repeats message 1510 and object 7, with the acceptance between them.
  EXPECT_THAT(rig.Sent("c6"), ElementsAre("c6e60500000100000007000000"));
  EXPECT_FALSE(rig.Sees("#world-question-accept"));
}

}  // namespace
}  // namespace orvessa
