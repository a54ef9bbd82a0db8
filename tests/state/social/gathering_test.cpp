#include "refusal.h"
#include "runtime/clock.h"
#include "state/command_channel/command_channel_requests.h"
#include "state/command_channel/command_channel_store.h"
#include "state/matching/matching_requests.h"
#include "state/matching/matching_store.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

constexpr int Me = 7;
const std::string Rooms =
    "9c 01000000 01000000 05000000 'К маяку' 00000000 0a000000 32000000 09000000 'Эйра'"
    "01000000 0a000000 'Эйра' 00000000 00000000";
const std::string Room = "9d 05000000 09000000 0a000000 32000000 01000000 00000000 'К маяку'";
std::string Member(std::string id, std::string name, std::string status) {
  return id + " '" + name + "' 0a000000 28000000 00000000 " + status;
}
const std::string Roster = "fe 0800 00000000 02000000" + Member("08000000", "Эйра", "01000000") + " 00000000" +
                           Member("07000000", "Мирта", "00000000") + " 00000000";
const std::string RoomInvitation = "fe 3500 'Эйра' 'К маяку'";
const std::string Waiters = "fe 3600 01000000 01000000 'Лада' 0a000000 28000000 ffffffff 00000000";

TEST(MatchingRequests, AreTheseBytes) {
  using R = PartyMatchingRequests;
  const std::pair<Bytes, const char*> cases[] = {
      {R::List(R::AllRegions, R::OwnLevel), "7f 00000000 ffffffff 00000000"},
      {R::Manage(0, {"К маяку", 9, 1, 80, 2}), "80 00000000 09000000 01000000 50000000 02000000 'К маяку'"},
      {R::Join(5), "81 05000000 ffffffff 00000000"},
      {R::Kick(8), "d0 0900 08000000"},
      {R::Dismiss(5), "d0 0a00 05000000 00000000"},
      {R::Leave(5), "d0 0b00 05000000"},
      {R::ExitWaiting(), "d0 2500"},
      {R::Invite("Лада"), "d0 2f00 'Лада'"},
      {R::Answer(true), "d0 3000 01000000"},
      {R::Waiting(1, 80), "d0 3100 01000000 01000000 50000000 00000000 ''"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), Wire(hex));
  EXPECT_THROW(R::Waiting(5, 4), RangeError);
  EXPECT_THROW(MatchingRoomSettings(" ", 9, 1, 80, 0), ArgumentError);
  EXPECT_THROW(MatchingRoomSettings("К маяку", 10, 1, 80, 0), ArgumentError);
}

struct Matching : testing::Test {
  Matching() { store.ObserveActor(Me); }
  void Take(const std::string& hex, double age = 0) { ASSERT_TRUE(store.Apply(FromHex(hex), age)) << hex; }

  ManualClock clock;
  PartyMatchingStore store{clock};
};

TEST_F(Matching, ARoomIsTheOwnOnceItsRosterListsTheCharacter) {
  Take(Rooms);
  EXPECT_TRUE(store.WaitingEnrollmentKnown());
  EXPECT_EQ(store.Rooms().front().members.front(), (MatchingListedMember{"Эйра", 10}));
  Take(Room);
  EXPECT_FALSE(store.MembershipConfirmed() || store.WaitingEnrollmentKnown());
  Take(Roster);
  EXPECT_TRUE(store.MembershipConfirmed() && !store.CanOwnRoom());
  Take("fe 0a00 02000000" + Member("08000000", "Эйра", "01000000"));
  EXPECT_EQ(std::tuple(store.OwnerId(), store.Members().size()), std::tuple(0, 1u));
  Take("fe 0900");
  EXPECT_FALSE(store.Room());
}

TEST_F(Matching, AnInvitationLapsesFifteenSecondsAfterItWasSent) {
  Take(RoomInvitation, 14);
  EXPECT_EQ(store.InvitationSecondsRemaining(), 1);
  clock.Advance(1);
  EXPECT_TRUE(!store.CanAnswerInvitation(1) && store.ObserveInvitation());
  Take(RoomInvitation, 15);
  EXPECT_FALSE(store.Invitation());
}

TEST_F(Matching, RefusesWhatCannotBeAndSurvivesDamage) {
  Take(Room);
  const std::pair<std::string, const char*> cases[] = {
      {"9c 01000000 02000000", "Inconsistent matching room counts"},
      {"9d 05000000 41000000 0a000000 32000000 01000000 00000000 ''", "Invalid matching room"},
      {"fe 0800 00000000 00000000", "Matching owner missing"},
      {"fe 0a00 00000000" + Member("08000000", "Эйра", "03000000"), "Invalid matching member"},
      {"fe 0801", "not its own"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(store, hex), rule) << hex;
  ExpectSurvivesDamage(store,
                       {FromHex(Rooms), FromHex(Room), FromHex(Roster), FromHex(RoomInvitation), FromHex(Waiters),
                        FromHex("fe 0a00 00000000" + Member("09000000", "Лада", "00000000")), FromHex("fe 0900")});
}

const std::string ChannelInfo =
    "fe 3100 'Эйра' 00000000 05000000 02000000 'Эйра' 08000000 03000000 'Мирта' 07000000 02000000";
const std::string PartyMembers = "fe 4c00 01000000 'Эйра' 08000000 0a000000";

TEST(CommandChannelRequests, AreTheseBytes) {
  using R = CommandChannelRequests;
  const std::pair<Bytes, const char*> cases[] = {{R::Invite(" Эйра "), "d0 0600 'Эйра'"},
                                                 {R::Answer(true), "d0 0700 01000000"},
                                                 {R::Oust("Эйра"), "d0 0800 'Эйра'"},
                                                 {R::PartyMembers(8), "d0 2d00 08000000"},
                                                 {R::UserCommand(R::InfoCommand), "b3 61000000"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), Wire(hex));
}

TEST(CommandChannel, KnowsItsPartiesAndTheirMembers) {
  CommandChannelStore channel;
  channel.Apply(FromHex(ChannelInfo));
  EXPECT_TRUE(channel.InChannel() && channel.MemberCount() == 5);
  channel.Apply(FromHex(PartyMembers));
  EXPECT_EQ(channel.MembersOf(8)->front(), (CommandChannelMember{"Эйра", 8, 10}));
  channel.Apply(FromHex("fe 5c00 'Эйра' 08000000 03000000 00000000"));
  EXPECT_TRUE(channel.Parties().size() == 1 && channel.MemberCount() == 2 && !channel.MembersOf(8));
  channel.Apply(FromHex("fe 1a00 'Лада' 00000000"), 100, 4);
  EXPECT_EQ(channel.InvitationDeadline(), 111);
  EXPECT_TRUE(!channel.TakeInvitation(0) && channel.TakeInvitation(1));
  EXPECT_EQ(RefusalOf(channel, "fe 3100 '' 00000000 ffffffff 00000000"), "Invalid command channel size");
  channel.Apply(FromHex("fe 1300"));
  EXPECT_FALSE(channel.InChannel());
}

TEST(CommandChannel, SurvivesDamage) {
  ExpectSurvivesDamage(CommandChannelStore(),
                       {FromHex("fe 1200"), FromHex(ChannelInfo), FromHex(PartyMembers),
                        FromHex("fe 1a00 'Лада' 00000000"), FromHex("fe 5c00 'Лада' 09000000 03000000 01000000")});
}

}  // namespace
}  // namespace orvessa
