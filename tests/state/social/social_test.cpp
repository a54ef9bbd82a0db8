/*
 * Feeds hand-written packets to one SocialStore and checks what it then reports about friends,
 * quests, clan units, looked-up clans and clan invitations. Packets are hex text with strings in
 * quotes and little-endian numbers; Take expects the store to accept them, and RefusalOf returns
 * the reason when it does not. Within a test the packets build on one another, so their order
 * matters. The bubble test adds a world and a party, which help decide whose chat is shown.
 */
#include <gmock/gmock.h>

#include "refusal.h"
#include "sandbox/packets/character_packets.h"
#include "state/friends/social_requests.h"
#include "state/friends/social_store.h"
#include "state/messages/chat.h"
#include "state/messages/overhead_chat.h"
#include "state/party/party_store.h"
#include "state/world/world_state.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using testing::ElementsAre;

// The fields of a clan, from the crest to the one after the war flag.
std::string Figures(std::string level, std::string ally = "Союз") {
  // The units test reads these back as 11, the level, 2, 3, 4, 1000 (e8030000), 9, the ally, 12
  // and the war flag; it does not look at the zeros between them.
  return "0b000000" + level + "02000000 00000000 03000000 00000000 04000000 e8030000 00000000 00000000 09000000 '" +
         ally + "' 0c000000 01000000 00000000";
}
std::string Person(std::string name) { return "'" + name + "' 28000000 0a000000 01000000 02000000 08000000"; }
// The type tells the main unit, 0, from others such as 64000000, which is 100. The 01000000 after
// the figures counts the one member that follows.
std::string Roster(std::string type, std::string name, std::string member, std::string id = "05000000") {
  return "5a 00000000" + id + "01000000" + type + "'" + name + "' 'Торвин'" + Figures("05000000") + "01000000" +
         Person(member) + "00000000 01";
}
const std::string MainUnit = Roster("00000000", "Фонарщики", "Эйра"), Elite = Roster("64000000", "Дозор", "Бруно");
const std::string Friends = "75 01000000 08000000 'Эйра' 01000000 08000000 29000000 12000000 0000";
const std::string Quests = "86 0100 2a000000 03000000 80" + std::string(254, '0');
const std::string ClanInvitation = "2c 08000000 'Торвин' 'Фонарщики' 00000000 ''";

struct Social : testing::Test {
  void Take(const std::string& hex) { ASSERT_TRUE(social.Apply(FromHex(hex))) << hex; }
  std::vector<std::string> Names(int type) const {
    std::vector<std::string> names;
    for (const ClanMember& member : *(*social.ClanUnits()->Find(type))->members) names.push_back(member.name);
    return names;
  }
  SocialStore social;
};

TEST(SocialRequests, AreTheseBytes) {
  using R = SocialRequests;
  const std::pair<Bytes, const char*> cases[] = {{R::InviteFriend("Эйра"), "77 'Эйра'"},
                                                 {R::AnswerFriend(true), "78 00 01000000"},
                                                 {R::Friends(), "79"},
                                                 {R::RemoveFriend("Эйра"), "7a 'Эйра'"},
                                                 {R::Quests(), "62"},
                                                 {R::Clan(), "4d"},
                                                 {R::PledgeInfo(1), "65 01000000"},
                                                 {R::AnswerClan(false), "27 00000000"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), Wire(hex));
  EXPECT_THROW(R::PledgeInfo(0), RangeError);
}

TEST_F(Social, FriendsComeAndGo) {
  const Friend eira{8, 8, 41, 18, "Эйра", true};
  Take("58 01000000 08000000 'Эйра' 01000000 08000000 12000000 29000000");  // the class comes first here
  EXPECT_EQ(*social.Friends()->Find(8), eira);
  Take(Friends);
  EXPECT_EQ(*social.Friends()->Find(8), eira);
  // World id 9 is not the 8 that Эйра has now, so this sign-off changes nothing; the next one
  // carries 8 and clears it. The lower-case name still finds her.
  Take("59 00000000 'эйра' 09000000");
  EXPECT_TRUE(social.Friends()->Find(8)->online);
  Take("59 00000000 'эйра' 08000000");
  EXPECT_EQ(social.Friends()->Find(8)->worldId, 0);
  Take("76 01000000 08000000 'Эйра' 01000000 08000000");
  EXPECT_EQ(*social.Friends()->Find(8), eira);
  EXPECT_EQ(RefusalOf(social, "76 01000000 08000000 'Лада' 00000000 00000000"), "Friend identity changed");

  Take("7d 'Лада'");
  EXPECT_EQ(social.FriendInviter(), "Лада");
  Take("55 01000000 0a000000 'Лада' 00000000 00000000 23000000 0a000000 0000");
  EXPECT_FALSE(social.FriendInviter());
  Take("76 03000000 00000000 'ЛАДА' 00000000 00000000");
  Take("57 01000000 'Эйра'");
  EXPECT_TRUE(social.Friends()->empty());
  Take(Quests);
  EXPECT_EQ(std::tuple(social.Quests()->at(0).id, social.Quests()->at(0).flags, social.CompletedQuestMask()[0]),
            std::tuple(42, 3, 0x80));
}

TEST_F(Social, UnitsFollowTheirMembersAndTheirClan) {
  // A subunit that arrives first stands in for the clan until the main unit, type 0, is there.
  Take(Elite);
  EXPECT_EQ(social.Clan()->name, "Дозор");
  Take(MainUnit);
  EXPECT_EQ(social.Clan()->name, "Фонарщики");
  EXPECT_EQ(social.ClanOverview(), (ClanOverview{5, 1, 11, 5, 2, 3, 4, 1000, 9, 12, "Союз", true}));
  Take("5b" + Person("Эйра") + "64000000 01000000 00");
  EXPECT_THAT(Names(100), ElementsAre("Бруно", "Эйра"));
  EXPECT_TRUE(social.Clan()->members->at(0).sponsored);
  // Бруно moves to the main unit and Эйра leaves under a name in capitals, so unit 100 stays
  // behind empty.
  Take("5c" + Person("Бруно") + "00000000");
  Take("5d 'ЭЙРА'");
  EXPECT_THAT(Names(0), ElementsAre("Бруно"));
  EXPECT_THAT(Names(100), ElementsAre());

  Take("89 01000000 05000000 'Маяк' 'Юг'");
  EXPECT_EQ(social.Clan()->name + (*social.ClanUnits()->Find(100))->name + social.ClanOverview()->allyName,
            "МаякДозорЮг");
  const std::string overview = "01000000" + Figures("06000000", "Север") + "00000000";
  Take("8e 05000000" + overview);
  EXPECT_EQ(std::tuple(social.Clan()->level, social.ClanIdentity()->allyName), std::tuple(6, "Север"));
  // The same figures again, or figures for clan 6 while the player is in 5, must not raise the
  // revision, or whoever watches it would see a change where there is none.
  const auto revision = social.Revision();
  Take("8e 05000000" + overview);
  Take("8e 06000000" + overview);
  EXPECT_EQ(social.Revision(), revision);

  // A roster with another clan id replaces the units of the old clan instead of joining them.
  Take(Roster("00000000", "Чужие", "Лада", "06000000"));
  EXPECT_EQ(social.ClanUnits()->size(), 1u);
  Take("88");
  EXPECT_TRUE(social.ClanMembershipKnown() && social.ClanId() == 0 && !social.Clan());
}

TEST_F(Social, TheOldestLookUpMakesRoom) {
  // One name more than fits goes in, so id 1, the oldest, drops out while 2 and 129 are still
  // there.
  for (Byte id = 1; id <= 129; ++id) Take("89 01000000" + Hex(Bytes{id, 0, 0, 0}) + "'Клан' ''");
  EXPECT_FALSE(social.PledgeName(1) || social.PledgeInfo(1, 1));
  EXPECT_TRUE(social.PledgeName(2) && social.PledgeInfo(1, 129));
}

TEST_F(Social, LeavesThePositionOfAShipToTheWorld) {
  // 5b also opens a member's record in the tests above, so the store has to tell the two apart by
  // the rest of the packet.
  EXPECT_EQ(RefusalOf(social, "5b 01000000 10000000 20000000 30000000 00000000"), "not its own");
}

TEST_F(Social, ALateAnswerDoesNotTouchANewInvitation) {
  ClanInvitationStore& store = social.clanInvitation;
  Take(ClanInvitation);
  // The value from Begin ties an answer to its invitation. While that answer is open a second
  // Begin throws; once a new invitation has arrived, Complete with the old value returns false.
  const auto first = store.Begin(store.Prompt(), true, 0);
  EXPECT_THROW(store.Begin(store.Prompt(), true, 0), InvalidOperationError);
  Take(ClanInvitation);
  EXPECT_FALSE(store.Complete(first, 1));
  // Failing ends the attempt, so the next Begin is allowed, and the message of 200 bytes is cut to
  // 160.
  EXPECT_TRUE(store.Failed(store.Begin(store.Prompt(), true, 1), std::string(200, 'x')));
  EXPECT_EQ(store.Status().size(), 160u);
  // A completed answer is not yet membership: the store waits until 2d names the clan.
  EXPECT_TRUE(store.Complete(store.Begin(store.Prompt(), true, 1), 2) && store.AwaitingMembership());
  Take("2d 05000000");
  EXPECT_FALSE(store.Visible());
  EXPECT_EQ(social.ClanId(), 5);
}

TEST_F(Social, SurvivesDamage) {
  std::vector<Bytes> valid;
  for (const std::string& hex :
       {Friends, Quests, ClanInvitation, Elite, MainUnit, "5b" + Person("Лада") + "64000000 00000000 01",
        "8e 05000000 01000000" + Figures("06000000") + "00000000", std::string("89 01000000 05000000 'Маяк' ''"),
        std::string("76 01000000 09000000 'Лада' 00000000 00000000"), std::string("2d 07000000")})
    valid.push_back(FromHex(hex));
  ExpectSurvivesDamage(social, valid);
}

TEST_F(Social, BubblesAreShortAndOnlyForThoseWhoMayHearThem) {
  EXPECT_EQ(OverheadChatStore::Shorten("  да \n\t нет "), "да нет");
  EXPECT_EQ(OverheadChatStore::Shorten(std::string(60, 'a')), std::string(60, 'a'));
  // The ellipsis counts as a character: 59 letters and it make the limit of 60.
  EXPECT_EQ(OverheadChatStore::Shorten(std::string(61, 'a')), std::string(59, 'a') + "…");

  WorldState world;
  WorldEntity own(7);
  own.name = "Мирта";
  own.level = 1;
  world.Apply(packets::UserInfo(own), 0);
  const PartyStore party;
  OverheadChatStore bubbles(world, party, social);
  const auto say = [&](int id, int channel, double age = 0) {
    // Received at 100 but spoken age seconds earlier, and the lifetime counts from then: with age
    // 2 the bubble is gone at 103, so it lasts five seconds, and one of age 6 does not show.
    bubbles.Receive({.objectId = id, .channel = channel, .text = "да", .playerSpeaker = true}, 100, age);
    return bubbles.TryGet(id, 100) != nullptr;
  };
  EXPECT_FALSE(say(8, ChatChannel::Whisper) || say(8, ChatChannel::Party) || say(8, ChatChannel::Say, 6));
  EXPECT_TRUE(say(8, ChatChannel::Say, 2) && bubbles.TryGet(8, 102.9) && !bubbles.TryGet(8, 103));
  EXPECT_TRUE(say(9, ChatChannel::Clan));
  social.ObserveClanMembership(5);
  EXPECT_FALSE(bubbles.TryGet(9, 100));
  EXPECT_TRUE(say(7, ChatChannel::Whisper, 4));
  // With the player's own bubble these are more than the store keeps. Speaker 150 is the oldest of
  // the loop and goes; the own bubble, older still with age 4, is spared.
  for (int id = 100; id < 228; ++id) say(id, ChatChannel::Say, id == 150 ? 1 : 0);
  EXPECT_TRUE(bubbles.TryGet(7, 100) && bubbles.TryGet(100, 100) && !bubbles.TryGet(150, 100));
}

}  // namespace
}  // namespace orvessa
