/*
 * Covers the two ways of gathering players beyond an ordinary party: rooms in party matching and
 * the command channel. The tests tap through the windows while the sandbox plays the server and
 * the other players. Steps that commit to something are checked twice, once to see that asking
 * sends nothing and once for the packet or the result after the confirmation.
 */
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using support::Wire;
using testing::ElementsAre;
using testing::IsEmpty;

TEST(PartyMatching, ARoomIsMadeFilledAndClosed) {
  WindowRig rig;
  rig.Open(GameWindowKind::PartyMatching);
  EXPECT_THAT(rig.Sent("7f"), ElementsAre(Wire("7f 00000000 ffffffff 00000000")));
  rig.Tap("#matching-create-room");
  rig.Tap("#matching-review-settings");
  // The title is still empty, so the review stops in the form and names what to correct.
  EXPECT_TRUE(rig.Sees("Проверь название, 2–9 мест"));
  rig.Type("#matching-settings-title", "К маяку");
  rig.Tap("#matching-review-settings");
  // The review is a local step. The room is requested by the save button that follows.
  EXPECT_THAT(rig.Sent("80"), IsEmpty());
  rig.Tap("#matching-save-settings");
  EXPECT_TRUE(rig.Sees("#matching-current-title") && rig.Sees("владелец комнаты"));
  rig.Tap("#matching-view-2");
  rig.Tap("#matching-refresh-waiting");
  rig.Tap("#matching-invite-waiter-Лада");
  // Lets the invited player answer before the room's members are looked at.
  rig.Advance(2);
  rig.Tap("#matching-view-1");
  EXPECT_TRUE(rig.Sees("Лада"));
  rig.Tap("#matching-dismiss-room");
  EXPECT_THAT(rig.Sent("d00a"), IsEmpty());
  rig.Tap("#matching-confirm-action");
  EXPECT_TRUE(rig.Sees("Сервер закрыл текущую комнату"));
}

TEST(PartyMatching, AnAcceptanceFirstPutsTheCharacterOnTheWaitingList) {
  WindowRig rig;
  rig.Command("invite-room");
  rig.Tap("#matching-invitation-accept");
  // Order matters here: the search request with 1 in its last field comes first, then the
  // acceptance. Simply opening the window sends 0 in that field.
  EXPECT_THAT(rig.Sent(), ElementsAre(Wire("7f 00000000 ffffffff 01000000"), Wire("d0 3000 01000000")));
  EXPECT_TRUE(rig.Sees("Состав и параметры комнаты подтверждены сервером"));
}

TEST(PartyMatching, AMemberOfTheOwnersPartyCannotLeaveTheRoom) {
  WindowRig rig;
  rig.Command("invite-room");
  rig.Tap("#matching-invitation-accept");
  rig.Tap("#matching-to-room");
  EXPECT_TRUE(rig.Enabled("#matching-leave-room"));
  // Joining the party while already in the room takes away the way out, so the button has to react
  // to the change.
  rig.Command("party");
  EXPECT_FALSE(rig.Enabled("#matching-leave-room"));
}

TEST(PartyMatching, SilenceLeavesTheOutcomeOpenAndClosingEndsTheSearch) {
  WindowRig rig;
  rig.Open(GameWindowKind::PartyMatching);
  rig.Mute("7f");
  rig.Tap("#matching-refresh-rooms");
  // After this much silence the window offers to stop waiting, which frees the refresh button
  // without claiming a result.
  rig.Advance(16);
  rig.Tap("#matching-abandon-wait");
  EXPECT_TRUE(rig.Enabled("#matching-refresh-rooms"));
  // Clears the record, so that ending the search is the only packet expected from the closing.
  rig.Sent();
  rig.Tap("#window-close");
  EXPECT_THAT(rig.Sent(), ElementsAre("d02500"));
}

TEST(CommandChannel, IsFormedLookedIntoAndDissolvedWithTwoPresses) {
  WindowRig rig;
  rig.Command("party 2");
  rig.Open(GameWindowKind::CommandChannel);
  rig.Type("#channel-invite-name", "Лада");
  rig.Tap("#channel-invite-submit");
  rig.Advance(2);
  EXPECT_TRUE(rig.Sees("Групп: 2 · игроков: 6"));
  rig.Tap("Лада");
  EXPECT_TRUE(rig.Sees("Лада · "));
  rig.Sent();
  rig.Tap("#channel-dismiss");
  EXPECT_THAT(rig.Sent("b3"), IsEmpty());
  rig.Advance(1);  // time to read the question
  rig.Tap("#channel-dismiss");
  EXPECT_THAT(rig.Sent("b3"), ElementsAre("b35d000000"));
  EXPECT_TRUE(rig.Sees("Ваша группа не в командном канале"));
}

TEST(CommandChannel, AnInvitationCountsFromWhenItWasSentAndIsDeclinedOnce) {
  WindowRig rig;
  // Five seconds old on arrival, so 15 - 5 = 10 remain. The 11 seconds below pass the deadline,
  // and exactly one refusal is sent.
  rig.windows.Apply({support::FromHex("fe 1a00 'Лада' 00000000"), 0, 5});
  rig.Settle();
  EXPECT_TRUE(rig.Sees("10 с"));
  rig.Advance(11);
  EXPECT_THAT(rig.Sent("d007"), ElementsAre("d0070000000000"));
}

}  // namespace
}  // namespace orvessa
