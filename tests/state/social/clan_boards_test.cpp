// The stores behind the development of the clan, the search for one, and residences.
#include <gmock/gmock.h>

#include "refusal.h"
#include "state/clan_development/clan_development_requests.h"
#include "state/clan_development/clan_development_store.h"
#include "state/clan_development/clan_progression_catalog.h"
#include "state/clan_search/clan_recruit_requests.h"
#include "state/clan_search/clan_recruit_store.h"
#include "state/residences/residence_requests.h"
#include "state/residences/residence_store.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using Cases = std::vector<std::pair<Bytes, std::string>>;

void ExpectBytes(const Cases& cases) {
  // Wire brings the spaced notation with its quoted texts into the form that Hex gives, so a table
  // can be laid out field by field.
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), Wire(hex));
}

// Returns the length of a text, followed by its 16-bit units.
std::string Sized(std::string_view ascii) {
  // The length counts characters, not bytes, and is written as one byte and a zero, so a text must
  // stay below 256 characters. "hi" becomes 0200 6800 6900.
  std::string hex = Concat(Hex(Bytes{Byte(ascii.size()), 0}));
  // The zero high byte is right for ASCII only. Cyrillic names are written in quotes in the
  // packets instead.
  for (const char c : ascii) hex += Hex(Bytes{Byte(c), 0});
  return hex;
}

// ---- Development

// A product for clans from level 3 on: ten of item 57, for 5000 ostra and some fame.
std::string Product(std::string fame) {
  // The item is 39 (57) with a count of 0a (10), and 8813 is the price of 5000. The fame is passed
  // as four bytes, low byte first, so that a test can also pass a negative one: "2c010000" is 300,
  // "ffffffff" is -1. The 50 zeros are digits, so 25 bytes.
  return "0000 00000000 39000000 00 0a00000000000000 00 00 0000 0000000000000000 0000 00000000 00 00000000 01 0000"
         "02 8813000000000000" +
         fame + "03" + std::string(50, '0');
}

TEST(ClanDevelopmentRequests, AreTheseBytes) {
  using R = ClanDevelopmentRequests;
  // Mission 1101 is 0x44d, hence 4d04. SkillInfo sends a fixed 1 behind the skill, which
  // SkillActivate does not. EnemyRegister trims the name first, so " ab " goes out with the length
  // 2.
  ExpectBytes({{R::ContributionRank(true), "d0 3e01 01"},
               {R::ContributionInfo(false), "d0 3f01 00"},
               {R::ContributionReward(), "d0 4001"},
               {R::LevelUp(), "d0 4101"},
               {R::MissionInfo(), "d0 4201"},
               {R::MissionReward(1101), "d0 4301 4d040000"},
               {R::MasteryInfo(), "d0 4401"},
               {R::MasteryLearn(4), "d0 4501 04000000"},
               {R::MasteryReset(), "d0 4601"},
               {R::SkillInfo(5), "d0 4701 05000000 01000000"},
               {R::SkillActivate(5), "d0 4801 05000000"},
               {R::ItemList(), "d0 4901"},
               {R::ItemBuy(57, 10000), "d0 4f01 39000000 10270000"},
               {R::V3Info(), "d0 c801 00"},
               {R::EnemyList(7), "d0 c901 07000000"},
               {R::EnemyRegister(" ab "), "d0 ca01 0200 61006200"},
               {R::EnemyDelete(7), "d0 cb01 07000000"},
               {R::SetNotice("", true), "d0 cd01 0000 01"},
               {R::RankingMyInfo(), "d0 f601"},
               {R::RankingList(0), "d0 f701 00"}});
  // The row above shows that 10000 pieces are still allowed. A number out of range throws
  // RangeError, a bad text ArgumentError.
  EXPECT_THROW(R::ItemBuy(57, 10001), RangeError);
  // Nothing is left of this name once it is trimmed, so it counts as empty.
  EXPECT_THROW(R::EnemyRegister("  "), ArgumentError);
  EXPECT_THROW(R::EnemyRegister(std::string(17, 'a')), ArgumentError);
  // These three bytes would encode half of a surrogate pair, which is not valid UTF-8 and has no
  // text to send.
  EXPECT_THROW(R::SetNotice("\xED\xA0\x80", true), ArgumentError);
}

TEST(ClanDevelopment, ReadsWhatTheServerSends) {
  ClanDevelopmentStore store;
  // The second argument of Apply is the time of arrival. It is 10 for the packets taken here, and
  // the remaining time of a skill is worked out from it.
  const auto take = [&](const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex), 10)) << hex; };
  // A reference, not a copy, so it shows the state after each packet without being fetched again.
  const ClanDevelopmentRecords& now = store.Records();
  // The space behind the name is in the packet on purpose: the store trims it, and the contributor
  // is compared without it.
  const std::string contributors = "fe da01 01 01000000 01000000 'Лада ' 00000000 05000000 07000000";
  take(contributors);
  EXPECT_THAT(*now.contributors, ElementsAre(ClanContributor{1, 5, 7, "Лада"}));
  take("fe db01 01000000 02000000 03000000 00000000 00000000 04000000");
  EXPECT_EQ(*now.contribution, (ClanContribution{1, 2, 3, 4}));
  take("fe e001 05000000 01000000 02000000 03000000");
  EXPECT_EQ(*now.info, (ClanLevelInfo{1, 2, 3}));
  take("fe e101 02000000 4d040000 02000000 02 50040000 03000000 03");
  // A mission list is merged by id. This one names mission 1101 alone, which goes from {2, 2} to
  // {5, 0}, while 1104 keeps its {3, 3}.
  take("fe e101 01000000 4d040000 05000000 00");
  EXPECT_EQ(*now.missions, (std::map<std::int32_t, ClanMissionProgress>{{1101, {5, 0}}, {1104, {3, 3}}}));
  take("fe e201 01000000 03000000");
  EXPECT_EQ(*now.missionCount, (ClanMissionCount{1, 3}));
  take("fe e301 01000000 03000000 01000000 04000000 00000000 02");
  EXPECT_TRUE(now.masteries->used == 1 && now.masteries->total == 3 && now.masteries->StateOf(4) == 2);
  take("fe e701 05000000 01000000 64000000 02");
  // The skill arrived at 10 and lasts 64, which is 100, so it ends at 110. At 50 there are 60
  // left, and at 200 the result stops at 0 and does not go negative.
  EXPECT_EQ(std::pair(now.timedSkills.at(5).RemainingAt(50), now.timedSkills.at(5).RemainingAt(200)), std::pair(60, 0));
  take("fe e801 01");
  take("fe f001 03000000");
  EXPECT_EQ(now.lastBuyResult, 3);
  take("fe 7902 09000000 02000000 " + Sized("hi") + "01");
  // The packet has 9 before 2, the struct the other way round.
  EXPECT_EQ(std::pair(*now.standing, *now.notice), std::pair(ClanStanding{2, 9}, ClanNotice{"hi", true}));
  take("fe eb01 " + Sized("") + "00");
  EXPECT_EQ(*now.notice, ClanNotice());
  take("fe 7a02 01000000 02000000 07000000 " + Sized("foe") + Sized("chief") + "00000000");
  EXPECT_THAT(*now.enemies, ElementsAre(ClanEnemy{2, 7, "foe", "chief"}));
  // The zero in the middle has no place in ClanStanding, which takes the first and the last
  // number.
  take("fe b202 04000000 00000000 05000000");
  EXPECT_EQ(*now.ranked, (ClanStanding{4, 5}));
  const std::string ranking = "fe b302 00 00000000 01000000 01000000 02000000" + Sized("top") + "08000000" +
                              Sized("chief") + "50000000 0c000000 05000000";
  take(ranking);
  EXPECT_THAT(*now.ranking, ElementsAre(ClanRankingRow{1, 8, 12, 5, "top", "chief"}));
  const std::string shop = "fe e901 0100" + Product("2c010000");
  take(shop);
  // A fame of -1 is refused, and the check below finds the product of the earlier list still there
  // with its 300.
  EXPECT_EQ(RefusalOf(store, "fe e901 0100" + Product("ffffffff")), "Invalid clan shop price");
  EXPECT_EQ(*store.FindProduct(57), (ClanShopProduct{57, 10, ClanShopProduct::Available, 5000, 300, 3}));
  // A packet that this store does not handle gives false, not an exception.
  EXPECT_FALSE(store.Apply(FromHex("fe e401 00"), 0));
  // Unlike the sidebar test, this run starts from a store that is already filled.
  ExpectSurvivesDamage(store, {FromHex(contributors), FromHex(shop), FromHex(ranking),
                               FromHex("fe e301 01000000 03000000 01000000 04000000 00000000 02"),
                               FromHex("fe e101 01000000 4d040000 05000000 00")});
}

TEST(ClanProgression, HasItsTables) {
  using Catalog = ClanProgressionCatalog;
  // Level 14 is the last with a cost. Asking for 15 or -1 gives 0 and does not throw, so a caller
  // cannot tell a free level from one that is not in the table.
  EXPECT_EQ(
      std::tuple(Catalog::LevelCost(14), Catalog::LevelCost(15), Catalog::LevelCost(-1), Catalog::LevelMembers(15)),
      std::tuple(46410000, 0, 0, 171));
  const Catalog::Mastery& fourth = *Catalog::FindMastery(4);
  EXPECT_EQ(std::tuple(fourth.level, fourth.previous, fourth.alternate), std::tuple(11, 9, 14));
  // An unknown mission gives a null pointer, so callers must test it before use.
  EXPECT_EQ(Catalog::FindMission(1102), nullptr);
  EXPECT_EQ(Catalog::FindMission(1104)->rewards.size(), 2u);
}

// ---- The search for a clan

const std::string BoardPage =
    "fe 4201 01000000 02000000 01000000 07000000 00000000"
    "00000000 00000000 'Дозор' 'Прохор' 05000000 0c000000 02000000 'Ищем' 01000000 03000000";
const std::string ApplicantList = "fe 4501 01000000 08000000 'Лада' 0a000000 23000000";

TEST(ClanRecruitRequests, AreTheseBytes) {
  using R = ClanRecruitRequests;
  // Both searches send false as 1 and true as 2. DraftSearch pulls numbers into range without an
  // error: -5 becomes 0, 300 becomes c8 (200) and -1 becomes 0. Applicant sends 7 before 8, but
  // Answer takes and sends 8 first, so the two are easily mixed up.
  ExpectBytes({{R::RecruitInfo(7), "d0 d400 07000000"},
               {R::BoardSearch({5, 2, 1, " Дозор ", 3, true}, 0),
                "d0 d500 05000000 02000000 01000000 'Дозор' 03000000 02000000 01000000 00000000"},
               {R::BoardAccess(ClanAdvertAction::Edit, {1, "a", "b", true}),
                "d0 d600 02000000 01000000 'a' 'b' 01000000 00000000"},
               {R::BoardDetail(7), "d0 d700 07000000"},
               {R::Apply(1, 7, "x"), "d0 d800 01000000 07000000 'x'"},
               {R::Applied(), "d0 d900"},
               {R::Applicants(7), "d0 da00 07000000"},
               {R::Applicant(7, 8), "d0 db00 07000000 08000000"},
               {R::Answer(true, 8, 7), "d0 dc00 01000000 08000000 07000000"},
               {R::DraftSearch({-5, 300, -1, "", 1, false}), "d0 dd00 00000000 c8000000 00000000 '' 01000000 01000000"},
               {R::DraftApply(true, 2), "d0 de00 01000000 02000000"},
               {R::ApplyStatus(), "d0 df00"},
               {R::InviteByName("Лада"), "d0 ba00 'Лада' 00000000"},
               {R::OpenJoin(7, 3), "d0 1101 07000000 03000000"}});
  EXPECT_THROW(R::InviteByName("   "), ArgumentError);
  // An id of 0 is refused here, unlike the search values above, which are clamped.
  EXPECT_THROW(R::Applicants(0), RangeError);
}

// Details, messages and the player's application arrive apart from the lists. The test follows how
// long each of them outlives a new list.
TEST(ClanRecruiting, KeepsWhatALaterListDoesNotReplace) {
  ClanRecruitStore store;
  const auto take = [&](const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex))) << hex; };
  take(BoardPage);
  EXPECT_EQ(*store.FindClan(7), (ClanRecruitEntry{7, 5, 12, 2, 1, 3, "Дозор", "Прохор", "Ищем"}));
  take("fe 4301 07000000 02000000 'кратко' 'подробно' 01000000 00000000");
  // An empty page clears the board, but the details of clan 7 stay, since they came in a packet of
  // their own.
  take("fe 4201 01000000 00000000 00000000");
  EXPECT_TRUE(store.Clans()->clans.empty() && store.FindDetail(7)->detailedInformation == "подробно");
  take("fe 4401 07000000 'Дозор' 'Прохор' 05000000 0c000000 02000000 'Ищем' 'возьмите'");
  // The status 4 keeps the application, while the 0 that follows removes it.
  take("fe 4101 04000000");
  EXPECT_EQ(store.Application()->message, "возьмите");
  take("fe 4101 00000000");
  EXPECT_FALSE(store.Application());
  take(ApplicantList);
  take("fe 4601 08000000 'привет'");
  // Applicant 8 is in the new list again, so the message is kept. The empty list below drops the
  // applicant, and the message goes with him.
  take(ApplicantList);
  EXPECT_EQ(*store.FindMessage(8), "привет");
  take("fe 4501 00000000");
  EXPECT_EQ(store.FindMessage(8), nullptr);
  take("fe 4701 01000000 08000000 'Лада' 01000000 0a000000 23000000");
  EXPECT_THAT(*store.Waiters(), ElementsAre(ClanRecruitPlayer{8, 10, 35, 1, "Лада"}));
  take("fe 4801");
  EXPECT_TRUE(store.Alarm());
  take("fe 4001 'Дозор' 'Прохор' 05000000 0c000000 01000000 64000000 'Элита'");
  EXPECT_EQ(store.Info()->subPledges.at(0).second, "Элита");
  // Pages count from 1, so page 0 is refused even with an empty list.
  EXPECT_EQ(RefusalOf(store, "fe 4201 00000000 00000000 00000000"), "Invalid recruitment page");
  ExpectSurvivesDamage(store, {FromHex(BoardPage), FromHex(ApplicantList)});
}

// ---- Residences

const std::string SiegeInfo =
    "c9 03000000 01000000 07000000 'Дозор' 'Прохор' 00000000 '' 00000000 00e1f505 02000000 01000000 02000000";
// An attacker's row has no kind. For a defender the kind is put in as four bytes before the
// alliance, so the two rows differ in length and cannot be read alike.
std::string Clan(std::string kind = {}) {
  return "07000000 'Дозор' 'Прохор' 0b000000 00000000" + kind + "09000000 'Союз' '' 0c000000";
}
// The counts are two numbers that must agree: "01000000 01000000" is taken, while "01000000
// 02000000" is refused.
std::string List(std::string opcode, std::string counts, const std::string& rows) {
  return opcode + " 03000000 00000000 01000000 00000000" + counts + rows;
}

TEST(ResidenceRequests, AreTheseBytes) {
  using R = ResidenceRequests;
  ExpectBytes({{R::AttackerList(3), "ab 03000000"},
               {R::DefenderList(3), "ac 03000000"},
               {R::Join(3, true, false), "ad 03000000 01000000 00000000"},
               {R::ConfirmDefender(3, 7, true), "ae 03000000 07000000 01000000"},
               {R::SetSiegeTime(3, 9), "af 03000000 09000000"},
               {R::AllCastles(), "d0 3900"},
               {R::AllFortresses(), "d0 3a00"},
               {R::AllHalls(), "d0 3b00"}});
}

TEST(Residences, ReadsCastlesHallsAndWhoFightsForThem) {
  ResidenceStore store;
  const auto take = [&](const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex))) << hex; };
  take("fe 1400 01000000 03000000 'Дозор' 0f000000 00e1f505 01 00");
  EXPECT_EQ(*store.FindCastle(3), (ResidenceCastleInfo{3, 15, 100000000, "Дозор", true}));
  take("fe 1600 01000000 15000000 'Дозор' 'Прохор' 01000000");
  EXPECT_EQ(*store.FindHall(21), (ResidenceHallInfo{21, ResidenceHallInfo::Siege, "Дозор", "Прохор"}));
  // The bytes aabb stand in for the rows, which are left unread when the count is 3. With a count
  // of 0 nothing may follow, so the next packet is refused and the 3 stays.
  take("fe 1500 03000000 aabb");
  EXPECT_EQ(store.FortressCount(), 3);
  EXPECT_EQ(RefusalOf(store, "fe 1500 00000000 aa"), "Unexpected trailing bytes");
  EXPECT_EQ(store.FortressCount(), 3);
  take(SiegeInfo);
  EXPECT_TRUE(store.Info()->ownerLeader && store.Info()->siegeDate == 100000000);
  EXPECT_THAT(store.Info()->timeChoices, ElementsAre(1, 2));
  const std::string attackers = List("ca", "01000000 01000000", Clan()),
                    defenders = List("cb", "01000000 01000000", Clan("02000000"));
  take(attackers);
  take(defenders);
  // The third field, the kind, is 0 because an attacker's row does not carry one.
  EXPECT_THAT(*store.Attackers(3), ElementsAre(SiegeClanEntry{7, 11, 0, 9, 12, "Дозор", "Прохор", "Союз"}));
  EXPECT_EQ(store.Defenders(3)->at(0).kind, SiegeClanEntry::PendingKind);
  EXPECT_EQ(RefusalOf(store, List("ca", "01000000 02000000", Clan())), "Siege clan list count");
  EXPECT_EQ(RefusalOf(store, "c9 00000000"), "SiegeInfo residence");
  ExpectSurvivesDamage(store, {FromHex(SiegeInfo), FromHex(attackers), FromHex(defenders)});
}

}  // namespace
}  // namespace orvessa
