/*
 * Tests what a player may do with his clan and how the answers of the server are matched to
 * questions. A fixture sets up a world, a roster and the player's rights, and binds the management
 * store to them. An action is first reviewed, which can refuse it with a text for the player, and
 * its bytes come from confirming that review while the facts behind it still hold. The last part
 * covers wars and the alliance, whose store keeps its data for one clan at a time.
 */
#include <gmock/gmock.h>

#include "refusal.h"
#include "sandbox/packets/character_packets.h"
#include "state/clan/clan_management_requests.h"
#include "state/clan/clan_relation_requests.h"
#include "state/clan/clan_relations_store.h"
#include "state/world/world_state.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using Requests = ClanManagementRequests;
using Query = ClanQueryKind;
using testing::ElementsAre;

// The packets below repeat these numbers in hex: 100 is the 64 in the player's roster row, 200 is
// the c8 in the invitation, and 5 is the clan in the roster. Change them together.
constexpr std::int32_t Me = 100, Guest = 200, Clan = 5;

// The id is two hex digits, filled up to four bytes by the zeros behind it, so it goes up to ff.
// The level is 28, which is 40.
std::string Row(std::string name, std::string id) {
  return "'" + name + "' 28000000 00000000 00000000 00000000 " + id + "000000 00000000 01";
}
// The count has to match the rows in members, since nothing here works it out. The type "00000000"
// is the main unit.
std::string Roster(std::string type, std::string name, std::string count, const std::string& members) {
  return "5a 00000000 05000000 01000000 " + type + "'" + name + "' 'Торвин'" + "00000000 05000000" +
         std::string(8 * 8, '0') + " 00000000 '' 00000000 00000000 00000000" + count + members;
}
const std::string Main =
    Roster("00000000", "Фонарщики", "03000000", Row("Торвин", "07") + Row("Лада", "08") + Row("Я", "64"));
const std::string Details = "fe 3f00 00000000 'Лада' 'Смотрящая' 06000000 'Фонарщики' ''";

// The player is a member of the clan of Main, with certain rights. Guest stands beside him.
struct ClanRights : testing::Test {
  // The order matters: the player must be in the world and the roster in the social store before
  // Become gives him rights and binds the management store.
  ClanRights() {
    WorldEntity me(Me);
    me.name = "Я";
    me.level = 40;
    WireReader selected;
    const Bytes packet = packets::CharacterSelected(me, 0);
    // The packet starts with its opcode, which Selected does not expect, so the first byte is
    // skipped. The bytes are a named local because the reader looks into them and does not own
    // them.
    world.Selected(selected.Reset(ByteSpan(packet).subspan(1)));
    world.Entity(Guest).name = "Эйра";
    EXPECT_TRUE(social.Apply(FromHex(Main)));
    Become(ClanPrivilege::All & ~ClanPrivilege::War, false);
  }
  // The authority is shared and constant, so new rights mean a new object, not a change to the old
  // one. Bind then lets the store notice it, which also drops its open question and the member's
  // details.
  void Become(std::int32_t privileges, bool leader) {
    WorldEntity& me = *world.Player();
    me.clanId = Clan;
    me.clanMembershipKnown = true;
    me.clanAuthority = std::make_shared<const ClanAuthority>(Me, Clan, 0, privileges, leader);
    store.Bind();
  }
  void Take(const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex))) << hex; }
  // Cancelling first leaves the new question as the one that is out. It begins at time 0, so the
  // times given to ObserveTimeout are also its age.
  void Ask(Query kind, std::string name = {}, int rank = 0) {
    store.Cancel(store.Pending());
    store.Begin(kind, name, rank, 0);
  }
  template <class F>
  static std::string Refused(F review) {
    try {
      review();
      return "allowed";
    } catch (const InvalidOperationError& refusal) {
      return refusal.Message();
    }
  }

  // The order of the members matters: store refers to world and social, so it is built after them
  // and destroyed before them.
  WorldState world;
  SocialStore social;
  ClanManagementStore store{world, social};
};

TEST_F(ClanRights, AnswersCountOnlyForTheQuestionThatIsOut) {
  const std::pair<Query, const char*> questions[] = {{Query::Grades, "d0 1300"},
                                                     {Query::Member, "d0 1600 00000000 'Лада'"},
                                                     {Query::MemberPower, "d0 1400 00000000 'Лада'"},
                                                     {Query::RankPower, "cc 06000000 00000000"}};
  for (const auto& [kind, hex] : questions) {
    // The same name and rank are given for all four kinds, and a kind uses what it needs: Grades
    // sends neither, RankPower the rank alone. The last question, for rank 6, stays open for the
    // checks below.
    Ask(kind, "Лада", 6);
    EXPECT_EQ(Hex(store.QueryBytes(store.Pending())), Wire(hex));
  }
  // This answer is for rank 5, and the next one has action 1 in place of 0. Both are taken as
  // packets but neither settles the question for rank 6.
  Take("2a 05000000 00000000 02000000");
  Take("2a 06000000 01000000 02000000");
  EXPECT_TRUE(store.Pending() && store.RankPrivileges().empty());
  Take("2a 06000000 00000000 02000000");
  EXPECT_EQ(store.RankPrivileges().at(6), 2);
  // No question about a member is out, so valid details are taken and then ignored.
  Take(Details);
  EXPECT_FALSE(store.Member());

  Ask(Query::Member, "Лада");
  // The limit is 15: at 14.9 the question is still open and its answer counts, at 15 it is given
  // up.
  EXPECT_FALSE(store.ObserveTimeout(14.9));
  Take(Details);
  EXPECT_EQ(*store.Member(), (ClanMemberDetails{0, 6, "Лада", "Смотрящая", "Фонарщики", ""}));
  Ask(Query::Grades);
  EXPECT_TRUE(store.ObserveTimeout(15) && !store.Pending());
  Ask(Query::MemberPower, "Лада");
  ExpectSurvivesDamage(store, {FromHex("fe 3e00 06000000 'Лада' 10000000")});
  // A change of rights makes both the open question and the known details void.
  Become(ClanPrivilege::All, false);
  EXPECT_FALSE(store.Pending() || store.Member());
}

TEST_F(ClanRights, RefusesWhatCannotBe) {
  std::string rows;
  for (const char* rank : {"01", "02", "03", "04", "05", "06", "07", "08"})
    rows += std::string(rank) + "000000 02000000";
  // No question is out in this test, so the rules are checked before an answer is matched to one.
  // The grades must be nine rows with different ranks: a ninth row that repeats rank 8 is refused,
  // and so is a ninth row with dd05, which is 1501. The unit 2c01 is 300.
  const std::pair<std::string, const char*> cases[] = {
      {"fe 3f00 2c010000 'Лада' '' 06000000 '' ''", "Clan member unit"},
      {"fe 3f00 00000000 'Лада' '' 0a000000 '' ''", "Clan rank"},
      {"fe 3f00 00000000 ' ' '' 01000000 '' ''", "Clan member name"},
      {"fe 3d00 08000000" + rows, "Clan grade count"},
      {"fe 3d00 09000000" + rows + "08000000 02000000", "Clan grade row"},
      {"fe 3d00 09000000" + rows + "09000000 dd050000", "Clan grade row"},
      {"2a 06000000 02000000 00000000", "Clan rank query action"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(store, hex), rule) << hex;
}

TEST_F(ClanRights, WhatTheRightsDoNotAllowIsRefused) {
  // The player has nearly all rights here, but changing the rights of a rank takes the leader
  // himself.
  EXPECT_EQ(Refused([&] { Requests::RankPrivileges(store, 6, 2); }), "Права рангов меняет только лидер клана.");
  EXPECT_EQ(Refused([&] { Requests::Expel(store, "Торвин"); }), "Это действие недоступно для лидера клана.");
  // The name is given in lower case and still matches the player's own, so names are compared
  // without regard to case, in Cyrillic too.
  EXPECT_EQ(Refused([&] { Requests::Expel(store, "я"); }), "Нельзя исключить себя. Используй выход из клана.");
  // A member's rank can be changed only after his details have been asked for and received.
  EXPECT_EQ(Refused([&] { Requests::MemberRank(store, "Лада", 5); }),
            "Сначала получи сведения об участнике. Ранг академии этим действием не меняется.");
  Become(0, false);
  for (const auto& review : std::vector<std::function<void()>>{[&] { Requests::Invite(store, Guest, 0); },
                                                               [&] { Requests::Expel(store, "Лада"); },
                                                               [&] { Requests::MemberRank(store, "Лада", 5); }})
    EXPECT_EQ(Refused(review), "Нет права на это действие с кланом.");

  // Being the leader is separate from the rights: with rights of 0 he may still change those of a
  // rank, yet may not leave.
  Become(0, true);
  EXPECT_EQ(Refused([&] { Requests::Leave(store); }), "Лидер не может выйти из клана.");
  Ask(Query::RankPower, {}, 9);
  Take("2a 09000000 00000000 00000000");
  EXPECT_EQ(Refused([&] { Requests::RankPrivileges(store, 9, ClanPrivilege::War); }),
            "Для академии доступны только разрешённые сервером права.");
  // The 2 in the middle tells a change from a question, which sends 0 there. HallEntry is 0x400,
  // hence 00040000.
  EXPECT_EQ(Hex(Requests::Confirm(store, Requests::RankPrivileges(store, 9, ClanPrivilege::HallEntry))),
            Wire("cc 09000000 02000000 00040000"));
}

TEST_F(ClanRights, AChangeIsSentOnlyAsItWasReviewed) {
  // The three reviews are made from the same state and confirmed one after another, so confirming
  // one does not void the others.
  const ClanReview invite = Requests::Invite(store, Guest, 0), leave = Requests::Leave(store),
                   expel = Requests::Expel(store, "Лада");
  EXPECT_EQ(Hex(Requests::Confirm(store, invite)), Wire("26 c8000000 00000000"));
  EXPECT_EQ(Hex(Requests::Confirm(store, leave)), "28");
  EXPECT_EQ(Hex(Requests::Confirm(store, expel)), Wire("29 'Лада'"));
  Ask(Query::Member, "Лада");
  Take(Details);
  const ClanReview promote = Requests::MemberRank(store, "Лада", 5);
  EXPECT_EQ(Hex(Requests::Confirm(store, promote)), Wire("d0 1500 'Лада' 05000000"));

  // The invitation was reviewed for another name. The id is unchanged, so comparing ids alone
  // would let it through.
  world.Entity(Guest).name = "Другая";
  EXPECT_EQ(Refused([&] { Requests::Confirm(store, invite); }), "Цель приглашения изменилась.");
  ASSERT_TRUE(social.Apply(FromHex(Main)));  // she may have another rank in this roster
  EXPECT_NE(Refused([&] { Requests::Confirm(store, promote); }), "allowed");
  // Leaving names nobody, but its review is still tied to the clan data and ends with them.
  store.ResetData();
  EXPECT_EQ(Refused([&] { Requests::Confirm(store, leave); }), "Сведения клана изменились. Проверь действие заново.");
}

// ---- Wars and the alliance

std::string Wars(std::string tab, std::string count, std::vector<std::string> names) {
  // The 40 zeros are 20 bytes that follow the name in a row. The count is passed apart from the
  // names and must agree with them.
  std::string hex = "fe 4000 " + tab + count;
  for (const std::string& name : names) hex += "'" + name + "'" + std::string(40, '0');
  return hex;
}
const std::string Alliance =
    "b5 'Союз' 0a000000 04000000 'Фонарщики' 'Торвин' 02000000"
    "'Фонарщики' 05000000 05000000 'Торвин' 06000000 03000000"
    "'Дозор' 06000000 04000000 'Прохор' 04000000 01000000";

TEST(ClanRelationRequests, AreTheseBytes) {
  using R = ClanRelationRequests;
  // Names are trimmed before they are sent. An empty title is allowed, while a title of 17 letters
  // is refused below.
  const std::pair<Bytes, const char*> cases[] = {{R::WarList(1), "d0 1700 00000000 01000000"},
                                                 {R::DeclareWar("  Гребцы "), "03 'Гребцы'"},
                                                 {R::StopWar("Гребцы"), "05 'Гребцы'"},
                                                 {R::SurrenderWar("Гребцы"), "07 'Гребцы'"},
                                                 {R::AllyInfo(), "2e"},
                                                 {R::JoinAlly(7), "8c 07000000"},
                                                 {R::AnswerAlly(true), "8d 01000000"},
                                                 {R::LeaveAlly(), "8e"},
                                                 {R::DismissAllyClan("Гребцы"), "8f 'Гребцы'"},
                                                 {R::DissolveAlly(), "90"},
                                                 {R::GiveTitle("Лада", ""), "0b 'Лада' ''"},
                                                 {R::AcademySponsor(true, "Лада", "Я"), "d0 1200 01000000 'Лада' 'Я'"},
                                                 {R::MoveToUnit("Лада", 100), "d0 2c00 00000000 'Лада' 64000000 ''"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), Wire(hex));
  EXPECT_THROW(R::DeclareWar("  "), ArgumentError);
  EXPECT_THROW(R::GiveTitle("Лада", std::string(17, 'a')), ArgumentError);
  EXPECT_THROW(R::MoveToUnit("Лада", -1), RangeError);
}

TEST(ClanRelations, TwoListsMakeTheWarsOfOneClan) {
  ClanRelationsStore relations;
  const auto take = [&](const std::string& hex, std::int32_t clan = Clan) {
    ASSERT_TRUE(relations.Apply(FromHex(hex), clan)) << hex;
  };
  // Tab 0 holds the wars this clan declared, tab 1 those declared on it. The wars count as known
  // once both have come.
  take(Wars("00000000", "02000000", {"Яр", "Гребцы"}));
  EXPECT_FALSE(relations.WarsKnown());
  take(Wars("01000000", "02000000", {"ГРЕБЦЫ", "Алый"}));
  using Side = ClanWarSide;
  // The clan that is in both lists becomes one mutual war. It is matched without regard to case
  // and keeps the spelling of the first list. Mutual wars come first, then declared ones, then
  // attackers.
  EXPECT_THAT(relations.Wars(), ElementsAre(ClanWar{"Гребцы", Side::Mutual}, ClanWar{"Яр", Side::Declared},
                                            ClanWar{"Алый", Side::Attacker}));
  EXPECT_EQ(relations.MutualCount(), 1);
  // A list for another clan makes the lists of the old one void, so one tab is missing again.
  take(Wars("00000000", "00000000", {}), Clan + 1);
  EXPECT_FALSE(relations.WarsKnown());

  take(Alliance);
  // The second row of the packet comes out first, so the order of the store is not that of the
  // packet.
  EXPECT_EQ(relations.Alliance()->clans.at(0), (AllianceClan{"Дозор", "Прохор", 4, 4, 1}));
  relations.NoAlliance(Clan);
  const std::int64_t revision = relations.Revision();
  // Saying the same thing twice is no change and must not move the revision.
  relations.NoAlliance(Clan);
  EXPECT_EQ(relations.Revision(), revision);
  relations.ObserveClan(Clan + 1);
  EXPECT_FALSE(relations.AllianceKnown());
  // The bare number is not an invitation: Apply returns false for it, while an invitation with the
  // id 0 is refused with an error in the next test.
  EXPECT_FALSE(relations.Apply(FromHex("bb 01000000"), Clan));
  take("bb 07000000 'Союз' '' 'Бруно'");
  EXPECT_EQ(*relations.Invitation(), (AllyInvitation{7, "Союз", "Бруно"}));
}

TEST(ClanRelations, MalformedPacketsChangeNothing) {
  // The wrapper fixes the clan, so that Apply takes a packet alone like the other stores here. The
  // defaulted comparison includes the base, so two stores are equal when their relations are.
  struct Store : ClanRelationsStore {
    bool Apply(ByteSpan packet) { return ClanRelationsStore::Apply(packet, Clan); }
    bool operator==(const Store&) const = default;
  };
  // "Бета" and "бета" are one clan twice, since names are compared without regard to case. In the
  // last row ffffffff is a total of -1.
  const std::pair<std::string, const char*> cases[] = {
      {Wars("02000000", "00000000", {}), "Clan war list tab"},
      {Wars("00000000", "02000000", {"Бета", "бета"}), "Clan war row"},
      {"bb 00000000 'Союз' '' 'Бруно'", "Invalid alliance invitation"},
      {"b5 'Союз' ffffffff 00000000 '' '' 00000000", "Alliance totals"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(Store(), hex), rule) << hex;
  ExpectSurvivesDamage(Store(), {FromHex(Alliance), FromHex(Wars("00000000", "01000000", {"Яр"})),
                                 FromHex("bb 07000000 'Союз' '' 'Бруно'")});
}

}  // namespace
}  // namespace orvessa
