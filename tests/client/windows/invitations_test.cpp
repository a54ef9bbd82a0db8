/*
 * Covers the questions that other players put to this one: how they open, how they are answered
 * and what they leave behind. Commands of the rig play the other side, and Sent gives the packets
 * since it was last asked, which is how the tests show that an answer goes out once, or not at
 * all. Most questions take the place of the open window and must give it back, while the clan's
 * lies over it. The party's also runs against a clock of 15 s.
 */
#include "hud/actions/basic_actions.h"
#include "hud/hud_features.h"
#include "sandbox/packets/form_packets.h"
#include "state/friends/social_store.h"
#include "state/party/party_store.h"
#include "support/client/window_rig.h"
#include "trade/private_stores/private_stores_window.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Questions, OpenAtOnceAndGiveBackTheWindowThatTheyReplace) {
  const struct {
    // The way to dismiss a question is the window's cross unless a row names another. The clan's
    // question is not a window of its own, so the cross would close the one beneath it.
    const char *asks, *question, *leaves = "#window-close";
  } questions[] = {{"invite-party", "#party-invitation"},
                   {"invite-trade Торвин", "#trade-invitation"},
                   {"invite-friend Бруно", "#friends-invite-accept"},
                   {"invite-room", "#matching-invitation-accept"},
                   {"invite-channel", "#channel-invitation-accept"},
                   {"invite-clan", "#clan-invitation", "#clan-invitation-reject"}};
  WindowRig rig({}, 2);
  // Makes a friend first, because the friends' chat below can be opened only if there is someone
  // to talk to.
  rig.Command("invite-friend Торвин");
  rig.Tap("#friends-invite-accept");
  const struct {
    const char* field;
    std::function<void()> opens;
  } windows[] = {{"#mail-recipient",
                  [&] {
                    rig.Open(GameWindowKind::Mail);
                    rig.Tap("#mail-tab-compose");
                  }},
                 {"#private-store-sign",
                  [&] {
                    rig.features.hud->Actions().openPrivateStore(PrivateStoresWindow::SellAction).Detach();
                    rig.Settle();
                  }},
                 {"#friends-chat-text", [&] {
                    rig.Open(GameWindowKind::Friends);
                    rig.Tap(".friends-icon");
                  }}};
  for (const auto& [field, opens] : windows) {
    opens();
    rig.Type(field, "Лада");
    // Throws away what opening the window has sent.
    rig.Sent();
    // Text left in the field shows that the same state has come back and not a fresh window.
    const auto isBack = [&] { return rig.Sees(field) && rig.player.Get<TextField>(field)->Value() == "Лада"; };
    for (const auto& [asks, question, leaves] : questions) {
      SCOPED_TRACE(Concat(asks, " over ", field));
      // A tooltip left open must not stay on top of the question.
      rig.features.document.toolkit.ShowTooltip("Карточка", "", {});
      rig.Command(asks);
      EXPECT_TRUE(rig.Sees(question) && !rig.Sees("Карточка"));
      rig.Tap(leaves);
      // The next question needs this window beneath it, so there is no point in going on without
      // it.
      ASSERT_TRUE(isBack());
    }
    rig.Command("invite-channel");
    rig.Command("invite-room");  // before the other one is answered
    // One tap must lead straight back to the window. The second question replaced the first and
    // must not treat it as the window to give back.
    rig.Tap("#window-close");
    EXPECT_TRUE(isBack());
    EXPECT_THAT(rig.Sent("96"), IsEmpty()) << "the store is still being set up";
  }
}

TEST(Questions, GiveBackNoWindowThatHasEndedMeanwhile) {
  WindowRig rig({}, 2);
  const struct {
    const char* what;
    std::function<void()> begins, ends;
  } windows[] = {{"an NPC's page", [&] { rig.Visit("teleports"); }, [&] { rig.Command("teleport pasture"); }},
                 {"a shop", [&] { rig.Visit("shop"); }, [&] { rig.Receive("fe b900 02000000 00"); }},
                 {"a form", [&] { rig.Receive(packets::ServerForm({.opens = true, .id = "a"})); },
                  [&] { rig.Receive(packets::ServerFormClosed("a")); }}};
  // The window ends while the question has its place. It must not close the question, and once the
  // question is gone nothing may be opened again.
  for (const auto& [what, begins, ends] : windows) {
    SCOPED_TRACE(what);
    begins();
    rig.Command("invite-friend Бруно");
    ends();
    EXPECT_EQ(rig.windows.Window(), GameWindowKind::Friends);
    rig.Tap("#window-close");
    EXPECT_FALSE(rig.windows.IsOpen());
  }
}

TEST(PartyInvitation, IsAnsweredOnceByAButtonTheCrossOrTheTime) {
  WindowRig rig;
  // Both ways of refusing send the same packet, and exactly one of it.
  for (const char* refusal : {"#party-invitation-reject", "#window-close"}) {
    rig.Command("invite-party");
    rig.Tap(refusal);
    EXPECT_THAT(rig.Sent("43"), ElementsAre("4300000000"));
  }
  // The packet is applied as one that is 2 s old, so 13 of the 15 s are left.
  rig.windows.Apply({support::FromHex("39 'Эйра' 03000000"), 0, 2});
  rig.Settle();
  EXPECT_TRUE(rig.Sees("13 с") && rig.Sees("Добыча: По очереди") && !rig.Sees(".invitation-urgent"));
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
  // Takes the 13 s down to 5, where the countdown turns urgent.
  rig.Advance(8);
  EXPECT_TRUE(rig.Sees(".invitation-urgent"));
  rig.Open(GameWindowKind::Chat);
  // The time runs out while another window is open. The refusal must still go out, once, and leave
  // that window alone.
  rig.Advance(20);
  EXPECT_THAT(rig.Sent("43"), ElementsAre("4300000000"));
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Chat);

  rig.Command("invite-party");
  rig.Tap("#party-invitation-accept");
  EXPECT_THAT(rig.Sent("43"), ElementsAre("4301000000"));
  EXPECT_TRUE(rig.client.stores.party.InParty());
}

TEST(PartyInvitation, ALateAcceptanceIsARefusalAndJoiningDropsItUnanswered) {
  WindowRig rig;
  rig.Command("invite-party");
  rig.Advance(14);
  // Pressed with 1 s left and released 1.1 s later. Only the clock moves in between, so it is the
  // release itself that must notice the time is up.
  rig.player.Press("#party-invitation-accept");
  rig.clock.Advance(1.1);
  rig.player.Release();
  EXPECT_THAT(rig.Sent("43"), ElementsAre("4300000000"));
  rig.Command("invite-party");
  // Joins in another way while the question is open. It then goes without an answer, and 16 s
  // later the end of its time must not send a refusal either.
  rig.Command("party");
  rig.Advance(16);
  EXPECT_THAT(rig.Sent("43"), IsEmpty());
  EXPECT_FALSE(rig.Sees("#party-invitation"));
}

TEST(ClanInvitation, LiesOverAWindowAndWaitsForTheMembership) {
  WindowRig rig;
  rig.Open(GameWindowKind::Chat);
  rig.Command("invite-clan");
  EXPECT_TRUE(rig.features.ui.open.clanInvitation);
  rig.Tap("#clan-invitation-reject");
  EXPECT_THAT(rig.Sent("27"), ElementsAre("2700000000"));
  EXPECT_FALSE(rig.Sees("#clan-invitation") || rig.features.ui.open.clanInvitation);

  // The server now leaves the answer without a reply, so the membership is never confirmed.
  rig.Mute("27");
  rig.Command("invite-clan");
  rig.Tap("#clan-invitation-accept");
  rig.Advance(5.1);
  EXPECT_TRUE(rig.Sees("Сервер пока не подтвердил вступление"));
  rig.Tap("#clan-invitation-close");
  // Closing the question after accepting adds no refusal to the one acceptance.
  EXPECT_THAT(rig.Sent("27"), ElementsAre("2701000000"));

  rig.Mute("");
  rig.Command("invite-clan");
  rig.Tap("#clan-invitation-accept");
  // With the membership confirmed the question closes by itself, and the chat beneath it has
  // gained the clan's channel.
  EXPECT_TRUE(!rig.Sees("#clan-invitation") && rig.Sees("#chat-channel-4"));
  EXPECT_EQ(rig.client.stores.social.Clan()->name, "Фонарщики");
}

}  // namespace
}  // namespace orvessa
