/*
 * Drives the party window as a player would: the tests tap and type by selector or visible text,
 * then compare the packets that left the client with what the screen says. Commands to the sandbox
 * server set up a party, a crowd or an invitation beforehand, and muting an opcode leaves a
 * request without an answer. Time passes through Advance and Until, so waits and countdowns need
 * no real waiting. IdOf joins a member's name to the id that the selectors of his buttons end in.
 */
#include "community/party/party_panel.h"
#include "hud/actions/basic_actions.h"
#include "hud/hud_features.h"
#include "state/party/party_store.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct PartyWindow : testing::Test {
  PartyStore& Party() { return rig.client.stores.party; }
  // Returns 0 if nobody has the name, which would lead to a selector such as #party-kick-0.
  // Members() is dereferenced, so a party must exist by then.
  std::int32_t IdOf(std::string_view name) {
    for (const auto& [id, member] : *Party().Members()) {
      if (member.name == name) return id;
    }
    return 0;
  }

  WindowRig rig;
};

TEST_F(PartyWindow, GathersAPartyAndLeavesIt) {
  rig.Open(GameWindowKind::Party);
  EXPECT_FALSE(rig.Enabled("#party-invite-submit"));
  rig.Type("#party-invite-name", "Эйра");
  rig.Tap("#party-invite-submit");
  // Tapped a second time on purpose: one invitation may leave, however often the button is hit.
  rig.Tap("#party-invite-submit");
  EXPECT_THAT(rig.Sent("42"), ElementsAre(support::Wire("42 'Эйра' 00000000")));
  rig.Advance(2);
  EXPECT_TRUE(rig.Sees("Состав группы обновлён сервером") && rig.Sees("Участники · 2 / 9"));
  // A window in which nothing changes must be able to stand open without allocating memory.
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);

  // Leaving takes two steps. The first round cancels the question and must send nothing; the
  // second confirms it and sends the bare opcode 44.
  rig.Tap("#party-begin-leave");
  EXPECT_TRUE(rig.Sees("Покинуть группу?"));
  rig.Tap("#party-cancel-member");
  EXPECT_THAT(rig.Sent("44"), IsEmpty());
  rig.Tap("#party-begin-leave");
  rig.Tap("#party-confirm-member");
  EXPECT_THAT(rig.Sent("44"), ElementsAre("44"));
  EXPECT_TRUE(!Party().InParty() && rig.Sees("#party-invite-name") && !rig.Sees(".party-member"));
}

TEST_F(PartyWindow, KicksAtOnceAndAsksBeforeItHandsOverTheLead) {
  rig.Command("party 3");
  rig.Open(GameWindowKind::Party);
  // A kick has no question: this one tap already sends the packet.
  rig.Tap(Concat("#party-kick-", IdOf("Эйра")));
  EXPECT_THAT(rig.Sent("45"), ElementsAre(support::Wire("45 'Эйра'")));
  EXPECT_TRUE(rig.Sees("Участника больше нет в составе группы"));
  // Read after the kick, so the first entry is somebody who is still a member. The name is copied,
  // because the member map may change once the server answers.
  const std::int32_t next = Party().Members()->begin()->first;
  const std::string name = Party().Members()->begin()->second.name;
  rig.Tap(Concat("#party-transfer-", next));
  EXPECT_THAT(rig.Sent("d00c"), IsEmpty());
  rig.Tap("#party-confirm-member");
  // With the lead gone, the button that opens the invitation must be gone too.
  EXPECT_TRUE(rig.Sees("Сервер сообщил нового лидера: " + name) && !rig.Sees("#party-open-invite"));
}

TEST_F(PartyWindow, OffersNobodyWhoIsFarAway) {
  rig.Command("crowd 1");
  rig.Until([&] {
    // The window is opened anew in each round, until the neighbour has arrived and has a chip.
    rig.Open(GameWindowKind::Party);
    return rig.Sees(".party-chip");
  });
  // Moves the player in the client's store alone. The neighbour stays where he was, 10,000 units
  // off, and the reopened window must no longer offer him.
  rig.client.stores.world.Player()->position.x += 10'000;
  rig.Open(GameWindowKind::Party);
  EXPECT_TRUE(rig.Sees("Рядом нет других игроков"));
}

TEST_F(PartyWindow, AQuestionIsDroppedWhenThePartyHasChanged) {
  rig.Command("party 2");
  rig.Open(GameWindowKind::Party);
  rig.Tap("#party-begin-leave");
  // The question was asked about a party of two. When the party becomes one of three, the old
  // confirmation must not be left on the screen to be tapped.
  rig.Command("party 3");
  EXPECT_TRUE(rig.Sees("Подтверди новое действие") && !rig.Sees("#party-confirm-member"));
}

TEST_F(PartyWindow, SilenceLeavesTheOutcomeOpenAndNothingIsSentAgain) {
  rig.Command("party 2");
  rig.Open(GameWindowKind::Party);
  rig.Mute("44");
  rig.Tap("#party-begin-leave");
  rig.Tap("#party-confirm-member");
  // The way out of waiting appears between 14 and 16 seconds after the request. Until it is used,
  // the leave button stays disabled.
  rig.Advance(14);
  EXPECT_FALSE(rig.Sees("#party-abandon-waiting"));
  rig.Advance(2);
  EXPECT_FALSE(rig.Enabled("#party-begin-leave"));
  rig.Tap("#party-abandon-waiting");
  EXPECT_TRUE(rig.Enabled("#party-begin-leave"));
  // Giving up the wait frees the button but sends no second request, since the first may still
  // have taken effect.
  EXPECT_EQ(rig.Sent("44").size(), 1u);
}

TEST_F(PartyWindow, VotesOnTheLoot) {
  rig.Command("party 2");
  rig.Open(GameWindowKind::Party);
  rig.Tap("#party-loot-proposal-rule");
  rig.Tap("По очереди + спойл");
  rig.Tap("#party-loot-propose");
  rig.Tap("#party-loot-confirm");
  // The packet ends in 04000000, which is the number 4 in little-endian order.
  EXPECT_THAT(rig.Sent("d076"), ElementsAre("d0760004000000"));
  rig.Advance(2);
  EXPECT_TRUE(rig.Sees("Сервер завершил голосование. Текущая добыча: По очереди + спойл"));

  // From here he is on the other side: a guest in someone's party who votes on a proposal that he
  // did not make.
  rig.Command("party 0");
  rig.Command("invite-party");
  rig.Tap("#party-invitation-accept");
  rig.Command("party-vote 3");
  EXPECT_TRUE(rig.Sees("Осталось 30 сек."));
  rig.Advance(3);
  EXPECT_TRUE(rig.Sees("Осталось 27 сек."));
  rig.Tap("#party-loot-vote-no");
  EXPECT_TRUE(rig.Sees("Изменение не принято"));
}

// "Accept" closes the dialog, so it must not be dropped because another request is still waiting for its answer.
TEST_F(PartyWindow, AnInvitationIsAcceptedWhileAnotherRequestWaits) {
  // Keeps the invitation of Бруно without an answer while the other one is accepted.
  rig.Mute("42");
  rig.Open(GameWindowKind::Party);
  rig.Type("#party-invite-name", "Бруно");
  rig.Tap("#party-invite-submit");
  rig.Command("invite-party");
  rig.Tap("#party-invitation-accept");
  EXPECT_THAT(rig.Sent("43"), ElementsAre("4301000000"));
  EXPECT_TRUE(Party().InParty());
}

TEST(PartyAction, InvitesTheTargetInTheWindow) {
  constexpr int Invite = 7;
  WindowRig rig({}, SandboxOptions::AllInhabitants);
  rig.Command("target Эйра");
  // The comma operator lets a second pass before each look.
  rig.Until([&] { return rig.Advance(1), rig.Sees("#hud-target"); });
  // Detach leaves the action running; the loop at the end moves time on until its result is on the
  // screen.
  rig.features.hud->Actions().ExecuteBasicAction(Invite).Detach();
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Party);
  rig.Until([&] { return rig.Advance(1), rig.Sees("Состав группы обновлён сервером"); });
}

// Scrolling can bring any button of the list to its lower edge.
TEST(PartyOnAPhone, AQuestionIsAnsweredBelowTheList) {
  for (const auto& [width, height] : {std::pair(800, 360), std::pair(936, 432)}) {
    WindowRig rig({.width = width, .height = height}, 2);
    rig.Command("party 8");
    rig.Open(GameWindowKind::Party);
    const float lowest = rig.player.Get("#party-management-scroll")->PanelRect().MaxY();
    rig.Tap("#party-begin-leave");
    // Coordinates grow downwards, so the confirming button starts at or beneath the list's lower
    // edge. Otherwise a second tap on the same spot could answer the question unread.
    EXPECT_GE(rig.player.Get("#party-confirm-member")->PanelRect().y, lowest);
  }
}

}  // namespace
}  // namespace orvessa
