/*
 * Checks the bytes of the party requests and drives a PartyStore with packets written as hex,
 * comparing its state along the way. Take decodes the hex and applies it with an age, so the
 * manual clock and that age together place a packet in time. Order matters within a test: a roster
 * comes first where later stats, departures or votes refer to its members and leader. Refusals go
 * through RefusalOf, which works on a copy and leaves the fixture's store as it was.
 */
#include "refusal.h"
#include "state/party/party_requests.h"
#include "state/party/party_store.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

constexpr int Me = 7;

// Numbers are little-endian. The six numbers after the name run from 1 to 6 so that swapped fields
// show up; 28 is 40 and 0a00 is 10.
std::string Member(std::string id, std::string name, std::string form) {
  return id + " '" + name + "' 01000000 02000000 03000000 04000000 05000000 06000000 00000000 28 0a00 " + form;
}
// Endings of a member record: Full is used in rosters, Short when a single member joins, and Short
// is four bytes shorter.
const std::string Full = "01 0200 00000000 00000000", Short = "00 0200 00000000";
// A party that is led by 8, with the rule "by turn".
const std::string Roster = "4e 08000000 03 02" + Member("08000000", "Эйра", Full) + Member("09000000", "Бруно", Full);
// The vote request writes the leader's name in capitals, unlike the roster, so it opens a vote
// only if names are compared without regard to case.
const std::string VoteRequest = "fe c100 'ЭЙРА' 01000000", Invitation = "39 'Эйра' 02000000";

struct Party : testing::Test {
  Party() { party.ObserveActor(Me); }
  void Take(const std::string& hex, double age = 0) { ASSERT_TRUE(party.Apply(FromHex(hex), age)) << hex; }

  ManualClock clock;
  PartyStore party{clock};
};

TEST(PartyRequests, AreTheseBytes) {
  using R = PartyRequests;
  const std::pair<Bytes, const char*> cases[] = {{R::Invite("Эйра", 3), "42 'Эйра' 03000000"},
                                                 {R::Answer(true), "43 01000000"},
                                                 {R::Leave(), "44"},
                                                 {R::Kick("Эйра"), "45 'Эйра'"},
                                                 {R::Leader("Эйра"), "d0 0c00 'Эйра'"},
                                                 {R::LootRule(4), "d0 7600 04000000"},
                                                 {R::LootVote(false), "d0 7700 00000000"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), Wire(hex));
  EXPECT_THROW(R::LootRule(5), RangeError);
  for (const std::string& name : {std::string(33, 'a'), std::string("a\nb"), std::string(" ")})
    EXPECT_THROW(R::Kick(name), ArgumentError);
}

TEST_F(Party, FollowsItsRosterAndKeepsTheViewStillForStats) {
  Take(Roster);
  EXPECT_EQ(*party.Members()->Find(8), (PartyMember{8, 40, 10, 2, 1, 2, 3, 4, 5, 6, "Эйра"}));
  // The size is 3 for two listed members because the roster leaves out the own actor.
  EXPECT_EQ(std::tuple(party.LeaderId(), party.LootRule(), party.PartySize(Me)), std::tuple(8, 3, 3));
  const auto before = party.Members();
  const auto view = party.ViewRevision();
  // c403 is the mask 0x03c4 with five bits set, so five values follow: 63 sets hp to 99, 29 is 41
  // and 0b00 is 11. Fields without a bit keep their roster values.
  Take("52 09000000 c403 63000000 29 0b00 00 00000000");
  Take("ba 02000000 09000000 01000000 02000000 fdffffff 07000000 00000000 00000000 00000000");
  EXPECT_EQ(*party.Members()->Find(9), (PartyMember{9, 41, 11, 2, 1, 2, 99, 4, 5, 6, "Бруно", {1, 2, -3}, true}));
  // The list taken before the updates must still show hp 3, since a reader may be holding it.
  EXPECT_EQ(before->Find(9)->hp, 3);
  EXPECT_EQ(party.ViewRevision(), view);

  Take("4f 07000000 01000000" + Member("0a000000", "Лада", Short));
  // Captured while 8 leads; once 8 has left, the action is no longer current, although its target
  // 10 was not removed.
  const PartyMemberAction kick = party.CaptureAction(PartyMemberActionKind::Kick, Me, 10);
  EXPECT_TRUE(party.IsCurrent(kick) && party.CanInvite(Me, "Торвин") && !party.CanInvite(Me, "лада"));
  Take("51 08000000 'Эйра'");
  EXPECT_FALSE(party.Members()->Contains(8) || party.IsCurrent(kick));
  Take("3a 01000000 00000000");
  EXPECT_EQ(party.LastJoinResponse(), 1);
  Take("50");
  EXPECT_FALSE(party.InParty());
}

TEST_F(Party, RefusesWhatCannotBe) {
  // The first roster lists the own actor 7, and the second names 9 as leader but lists only 8.
  // 0004 is the mask 0x0400, and ffffffff reads as -1.
  const std::pair<std::string, const char*> cases[] = {
      {"4e 07000000 00 01" + Member("07000000", "Я", Full), "Invalid party roster"},
      {"4e 09000000 00 01" + Member("08000000", "Эйра", Full), "Invalid party roster"},
      {"4e 07000000 00 02" + Member("08000000", "Эйра", Full) + Member("09000000", "ЭЙРА", Full),
       "Duplicate party member name"},
      {"4e 07000000 00 02" + Member("08000000", "Эйра", Full) + Member("08000000", "Лада", Full),
       "Duplicate party member"},
      {"4e 07000000 05 00", "Unknown party loot rule"},
      {"52 08000000 0004", "Unsupported party stat mask"},
      {"52 08000000 0100 ffffffff", "Invalid party member stats"},
      {"fe c3", "not its own"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(party, hex), rule) << hex;
}

TEST_F(Party, AnInvitationLapsesFifteenSecondsAfterItWasSent) {
  Take(Invitation, 10);
  // Of the fifteen seconds, ten had passed when the packet was applied.
  EXPECT_EQ(party.InvitationSecondsRemaining(), 5);
  EXPECT_TRUE(party.CanAnswerInvitation(Me, 1) && !party.CanAnswerInvitation(Me, 2));
  clock.Advance(5);
  EXPECT_FALSE(party.CanAnswerInvitation(Me, 1));
  EXPECT_TRUE(party.ObserveInvitation() && party.InvitationExpired());
  // Apply takes a packet that is already too old, but no inviter is kept.
  Take(Invitation, 15);
  EXPECT_FALSE(party.Inviter());
}

TEST_F(Party, OnlyTheLeadersFirstFreshRequestOpensAVote) {
  Take(Roster);
  Take("fe c100 'Бруно' 01000000");
  EXPECT_FALSE(party.LootVote());
  Take(VoteRequest);
  Take(VoteRequest);
  // The repeated request does not start a second generation, so one answer covers both.
  EXPECT_EQ(party.LootVote()->generation, 1);
  EXPECT_TRUE(party.MarkLootVoteAnswered(Me, 1) && !party.MarkLootVoteAnswered(Me, 1));
  Take("fe c200 00000000 04000000");
  EXPECT_EQ(std::tuple(party.LootRule(), party.LastLootResult()), std::tuple(4, 0));
  // The clock has not moved, so the age of one second alone dates this request before the result.
  Take(VoteRequest, 1);  // older than the result
  EXPECT_FALSE(party.LootVote());
  Take(VoteRequest);
  party.ObserveActor(Me + 100);
  EXPECT_FALSE(party.LootVote() || party.InParty());
}

TEST_F(Party, SurvivesDamage) {
  ExpectSurvivesDamage(
      party,
      {FromHex(Invitation), FromHex(Roster), FromHex(VoteRequest), FromHex("fe c200 01000000 01000000"),
       FromHex("4f 08000000 01000000" + Member("0a000000", "Лада", Short)), FromHex("52 09000000 4400 63000000 29"),
       FromHex("ba 01000000 09000000 01000000 02000000 03000000"), FromHex("51 09000000 'Бруно'"), FromHex("50")});
}

}  // namespace
}  // namespace orvessa
