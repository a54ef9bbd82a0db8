/*
 * Drives the client through a window rig that feeds it packets, taps its elements and then
 * compares what is shown with what is sent. The first tests inject raw server packets to see how
 * an invitation takes, waits for or gives back a window. The later ones follow the fight card, its
 * place on the screen and the sandbox's refusals. Sent hands a packet over once, so a check covers
 * what has left since the previous one.
 */
#include "community/duel/duel_senders.h"
#include "session/senders/action_senders.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const std::string Challenge = "fe 4d00 'Эйра' 00000000";

TEST(Duel, AChallengeIsAnsweredOnceAndLateAcceptanceIsARefusal) {
  WindowRig rig;
  // The packet is applied as one that is already 4 seconds old. An invitation lasts 15 seconds, so
  // 15 - 4 = 11 are left on the countdown.
  rig.windows.Apply({support::FromHex(Challenge), 0, 4});
  rig.Settle();
  EXPECT_TRUE(rig.Sees("11 с"));
  rig.Tap("#duel-invitation-accept");
  // After d0 1c00 come three little-endian integers. The last is the answer: 1 accepts, 0 refuses.
  EXPECT_THAT(rig.Sent("d01c"), ElementsAre("d01c00000000000000000001000000"));

  // Two refusals by different routes: closing the window refuses at once, while the second
  // challenge is left behind for Chat and is refused when its 15 seconds run out. The late refusal
  // must not disturb Chat.
  rig.Receive(Challenge);
  rig.Tap("#window-close");
  rig.Receive(Challenge);
  rig.Open(GameWindowKind::Chat);  // is no answer
  rig.Advance(16);
  const std::string refusal = "d01c00000000000000000000000000";
  EXPECT_THAT(rig.Sent("d01c"), ElementsAre(refusal, refusal));
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Chat);
}

TEST(Duel, AChallengeWaitsBehindAWindowThatItMayNotReplace) {
  WindowRig rig;
  rig.Visit("shop");
  rig.Receive(Challenge);
  EXPECT_FALSE(rig.Sees("#duel-invitation"));
  rig.Tap("#window-close");
  // The tap needs the invitation on screen, so it also proves that closing the shop let the
  // waiting challenge through.
  rig.Tap("#duel-invitation-reject");

  rig.Open(GameWindowKind::Chat);
  rig.Command("invite-party");
  rig.Receive(Challenge);
  EXPECT_FALSE(rig.Sees("#duel-invitation"));
  // The duel invitation waits behind the party invitation, which itself took the place of Chat.
  // Chat must still be remembered after both have been answered.
  rig.Tap("#party-invitation-reject");
  rig.Tap("#duel-invitation-reject");
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Chat);

  // An invitation that the player has not seen is not refused in his name.
  rig.Open(GameWindowKind::Mail);
  rig.Receive(Challenge);
  // Empties the record, so that the last check sees only what the lapse and the closing of Mail
  // might send.
  rig.Sent();
  rig.Advance(16);
  rig.Tap("#window-close");
  EXPECT_FALSE(rig.Sees("#duel-invitation"));
  EXPECT_THAT(rig.Sent("d01c"), IsEmpty());
}

TEST(Duel, OnlyARefusedChallengeGivesBackTheWindowThatItHasReplaced) {
  WindowRig rig;
  for (const char* answer : {"reject", "accept"}) {
    rig.Open(GameWindowKind::Chat);
    rig.Receive(Challenge);
    rig.Tap(Concat("#duel-invitation-", answer));
    // std::string makes this a comparison of text; two const char pointers would be compared by
    // address.
    EXPECT_EQ(rig.Sees("#chat-message"), answer == std::string("reject"));
  }
}

TEST(Duel, TheCardFollowsTheFightAndAsksBeforeItGivesUp) {
  WindowRig rig;
  EXPECT_FALSE(rig.Sees("#hud-duel"));
  rig.Receive("fe 4e00 00000000");
  EXPECT_TRUE(rig.Sees("Подготовка к дуэли") && rig.Sees("Ждём соперника"));
  // The card takes its health from this packet: 32000000 is 50 and 64000000 is 100, shown as "50 /
  // 100".
  rig.Receive("fe 5100 'Эйра' 09000000 0a000000 28000000 32000000 64000000 01000000 02000000 ffffffff 05000000");
  rig.Receive("fe 4f00 00000000");
  EXPECT_TRUE(rig.Sees("1:54") && rig.Sees("50 / 100"));
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
  rig.Tap("#hud-duel-surrender");
  // Four seconds are enough for the question to lapse, so the second tap asks again instead of
  // confirming. The third comes one second after that and does surrender, which is why just one
  // d042 is sent.
  rig.Advance(4);
  rig.Tap("#hud-duel-surrender");
  EXPECT_THAT(rig.Sent("d042"), IsEmpty());
  rig.Advance(1);  // time to read the question
  rig.Tap("#hud-duel-surrender");
  EXPECT_THAT(rig.Sent("d042"), ElementsAre("d04200"));
  rig.Receive("fe 5000 00000000");
  EXPECT_FALSE(rig.Sees("#hud-duel"));
}

TEST(Duel, TheCardStandsBelowTheTarget) {
  WindowRig rig;
  // Measures anew on each call, because the card moves once the target appears.
  const auto card = [&] { return rig.player.Get("#hud-duel")->PanelRect(); };
  rig.Receive("fe 4e00 00000000");
  rig.Advance(1);
  EXPECT_LT(card().y, 10);
  rig.Command("mobs 1");
  rig.Command("target Серый волк");
  // The comma operator lets a second pass before each look at the screen.
  rig.Until([&] { return rig.Advance(1), rig.Sees("#hud-target"); });
  EXPECT_GE(card().y, rig.player.Get("#hud-target")->PanelRect().MaxY());
}

TEST(Duel, OnAPhoneTheCardNeverCoversTheSkills) {
  WindowRig rig({.width = 800, .height = 360}, 2);
  rig.Receive("fe 4e00 00000000");
  rig.Command("target Торвин");
  rig.Until([&] { return rig.Advance(1), rig.Sees("#hud-target"); });
  EXPECT_TRUE(rig.Sees("#hud-duel-surrender"));
  // The open menu takes more room in the target's panel, so the overlap is checked in that state.
  rig.Tap("#hud-target-menu");
  rig.Advance(1);
  const Ref<Element> skills = rig.player.Get(".shortcut-stack"), card = rig.player.Get("#hud-duel");
  // Pick returns the element that a touch in the middle of the skills would hit. It must not lie
  // inside the card.
  EXPECT_FALSE(card->Contains(card->GetPanel()->Pick(skills->PanelRect().Center())));
}

TEST(Duel, TheSandboxSaysHowADuelEndsAndWhyItRefusesAnAttackOrAJourney) {
  WindowRig rig({}, 2);
  GameSession& session = *rig.client.session;
  rig.Command("target Торвин");
  rig.Settle();
  senders::AttackTarget(session, rig.client.stores.TargetId(), rig.client.stores.world.Player()->position).Detach();
  rig.Settle();
  EXPECT_TRUE(rig.Sees("а на игроков — в дуэли"));
  senders::ChallengeDuel(session, "Торвин", false).Detach();
  rig.Until([&] { return rig.Advance(1), rig.Sees("#hud-duel"); });
  senders::SurrenderDuel(session).Detach();
  rig.Settle();
  EXPECT_TRUE(rig.Sees("Дуэль окончена: ты уступаешь."));

  rig.Command("teleport pier");
  // The next challenge has to wait until the character is back in the world after the teleport.
  rig.Until([&] { return rig.Advance(0.1), rig.client.InWorld(); });
  senders::ChallengeDuel(session, "Торвин", false).Detach();
  rig.Settle();
  EXPECT_TRUE(rig.Sees("Торвин слишком далеко: дуэли не будет"));

  for (const char* journey : {"depart 1", "observation"}) {
    // Gives the previous refusal time to vanish. Otherwise the second journey could pass on the
    // message left by the first.
    rig.Advance(10);
    EXPECT_FALSE(rig.Sees("Сначала закончи бой"));
    rig.Command("foe 60005");
    rig.Visit(journey);
    EXPECT_TRUE(rig.Sees("Сначала закончи бой")) << journey;
  }
}

}  // namespace
}  // namespace orvessa
