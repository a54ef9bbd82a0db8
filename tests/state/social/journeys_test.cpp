#include "refusal.h"
#include "state/olympiad/observation_requests.h"
#include "state/olympiad/observation_store.h"
#include "state/raids/raid_requests.h"
#include "state/raids/raid_store.h"
#include "state/teleports/teleport_favorites.h"
#include "state/teleports/teleport_requests.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(JourneyRequests, AreTheseBytes) {
  using Raid = RaidRequests;
  using Watch = ObservationRequests;
  using Way = TeleportRequests;
  const std::int32_t bosses[] = {60005, 7};
  const std::pair<Bytes, const char*> cases[] = {{Raid::SpawnInfo(bosses), "d0290102000000 65ea0000 07000000"},
                                                 {Raid::BossRecord(), "d03d0000000000"},
                                                 {Raid::ZoneList(), "d07f01"},
                                                 {Raid::ZoneEnter(5), "d0800105000000"},
                                                 {Raid::ZoneLeave(), "d08101"},
                                                 {Watch::MatchList(), "d02e00"},
                                                 {Watch::OlympiadEnd(), "d02900"},
                                                 {Watch::TowerEnd(), "c1"},
                                                 {Watch::Command("ab"), "23610062000000"},
                                                 {Way::Teleport(9), "d0670109000000"},
                                                 {Way::Favorites(), "d0b301"},
                                                 {Way::Favorite(9, true), "d0b5010109000000"},
                                                 {Way::Favorite(9, false), "d0b5010009000000"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(request, FromHex(hex)) << hex;
  EXPECT_EQ(Watch::WatchArena(0), "arenachange 0");
  EXPECT_EQ(Raid::SpawnInfo(std::vector<std::int32_t>(1024)).size(), 3u + 4 + 4096);
  EXPECT_THROW(Raid::SpawnInfo(std::vector<std::int32_t>(1025)), ArgumentError);
  EXPECT_THROW(Watch::Command(""), ArgumentError);
  EXPECT_THROW(Watch::Command(std::string(257, 'a')), ArgumentError);
  EXPECT_THROW(Way::Teleport(0), RangeError);
}

// ---- Favourite destinations

TEST(TeleportFavorites, AreTheServersListWithoutRepetitions) {
  TeleportFavorites favorites;
  const Bytes list = FromHex("fe6602 01 03000000 07000000 09000000 07000000");
  EXPECT_TRUE(favorites.Apply(list));
  EXPECT_THAT(favorites.Ids(), ElementsAre(7, 9));
  const std::pair<std::string, const char*> cases[] = {
      {"fe6602 02 00000000", "Teleport favourites flag"},
      {"fe6602 00 02000000 010000000200000003000000", "Teleport favourites length"},
      {"fe6602 00 02000000 05000000 ffffffff", "Teleport favourite id"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(favorites, hex), rule);
  EXPECT_THAT(favorites.Ids(), ElementsAre(7, 9));
  EXPECT_FALSE(favorites.Apply(FromHex("fe6702")));
  ExpectSurvivesDamage(favorites, {list});
  EXPECT_TRUE(favorites.Apply(FromHex("fe6602 00 00000000")) && favorites.Known() && favorites.Ids().empty());
}

// ---- Raids

struct RaidStoreAt {
  bool Apply(ByteSpan packet) { return store.Apply(packet, now); }
  bool operator==(const RaidStoreAt&) const = default;

  RaidStore store;
  double now = 100;
};

const std::string Zone =
    "01000000 39000000 e803000000000000 01000000 05000000 14000000 28000000 100e0000 58020000 "
    "08070000 00000000 00000000 01";

TEST(RaidStore, ReadsZonesOfBothLengths) {
  for (const char* rest : {"00000000000000000000", "000000000000000000"}) {
    RaidStoreAt raids;
    ASSERT_TRUE(raids.Apply(FromHex("fe2a02 02000000" + Zone + rest + Zone + rest)));
    EXPECT_EQ(raids.store.Zones().at(1), (TimedHuntingZone{.zoneId = 5,
                                                           .entryItemId = 57,
                                                           .minLevel = 20,
                                                           .maxLevel = 40,
                                                           .initialSeconds = 3600,
                                                           .remainingSeconds = 600,
                                                           .maxAddedSeconds = 1800,
                                                           .entryFee = 1000,
                                                           .hasFee = true,
                                                           .daily = true,
                                                           .canEnterNow = true}));
  }
}

TEST(RaidStore, CountsTheTimeInAZoneDownFromTheEntry) {
  RaidStoreAt raids;
  const std::tuple<const char*, double, int> cases[] = {
      {"58020000", 100, 541}, {"58020000", 110.9, 531}, {"58020000", 10000, 0}, {"1e000000", 100, 0}};
  for (const auto& [seconds, now, left] : cases) {
    ASSERT_TRUE(raids.Apply(FromHex(Concat("fe2b02 01 05000000 00000000", seconds))));
    EXPECT_EQ(raids.store.ActiveRemaining(now), left);
  }
  raids.Apply(FromHex("fe2e02 06000000"));
  EXPECT_EQ(raids.store.ActiveZoneId(), 5);
  raids.Apply(FromHex("fe2e02 05000000"));
  EXPECT_EQ(raids.store.ActiveZoneId(), 0);
}

TEST(RaidStore, RefusesWhatCannotBeAndSurvivesDamage) {
  RaidStoreAt raids;
  const Bytes spawns = FromHex("feba01 00000000 02000000 65ea0000 01000000 fbffffff 07000000 00000000 05000000");
  const Bytes records = FromHex("fe3400 04000000 09000000 01000000 65ea0000 09000000 00000000");
  ASSERT_TRUE(raids.Apply(spawns) && raids.Apply(records));
  EXPECT_THAT(raids.store.Spawns(), ElementsAre(RaidBossSpawn{60005, 1, 0}, RaidBossSpawn{7, 0, 5}));
  EXPECT_THAT(raids.store.Records(), ElementsAre(RaidBossRecord{60005, 9}));
  EXPECT_EQ(raids.store.Ranking(), 4);
  const std::pair<std::string, const char*> cases[] = {
      {"feba01 00000000 01000000 07000000 03000000 00000000", "Invalid raid boss state"},
      {"fe2b02 01 00000000 00000000 05000000", "Invalid hunting zone entry"},
      {"fe3400 00000000 00000000 00000000 0000000000000000", "Unexpected trailing bytes"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(raids, hex), rule);
  ExpectSurvivesDamage(raids, {spawns, records, FromHex("fe2a02 01000000" + Zone + "00000000000000000000"),
                               FromHex("fe2b02 01 05000000 00000000 58020000"), FromHex("fe2e02 05000000")});
  EXPECT_TRUE(raids.Apply(FromHex("fe3400 000000000000000000000000 000000000000000000000000")));
}

// ---- Watching

struct Observation : testing::Test {
  void Take(const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex))) << hex; }
  ObservationStore store;
};
const std::string Tower = "df 01000000 02000000 03000000 04000000 05000000", Down = "e0 010000000200000003000000";
const std::string Fighter = "fe7b00 01 c8000000 41000000 0a000000 64000000 c8000000 fbffffff 32000000";

TEST_F(Observation, FollowsTheServersModes) {
  using Kind = ObservationKind;
  const std::tuple<std::string, Kind, int, int> steps[] = {
      {Tower, Kind::Tower, 0, 1},         {Tower, Kind::Tower, 0, 1},      {Down, Kind::None, 0, 2},
      {"fe7d0003", Kind::Olympiad, 0, 3}, {"fe7d0001", Kind::None, 1, 4},  {"fe7d0001", Kind::None, 1, 4},
      {Tower, Kind::Tower, 1, 5},         {"fe7d0000", Kind::Tower, 0, 6}, {"fe7d0003", Kind::Olympiad, 0, 7}};
  for (const auto& [packet, kind, side, revision] : steps) {
    Take(packet);
    EXPECT_TRUE(store.Kind() == kind && store.OwnSide() == side && store.Revision() == revision) << packet;
  }
  EXPECT_EQ(store.ViewPitch(), 5);
  EXPECT_FALSE(store.Apply(FromHex(Tower + "00")));
}

TEST_F(Observation, KnowsTheFightersUntilTheMatchEnds) {
  Take(Fighter);
  EXPECT_EQ(store.Fighters()[0], (OlympiadFighter{200, 10, 100, 200, 0, 50, "A"}));
  Take("fe2d00");
  EXPECT_FALSE(store.HasFighters());
  Take("fe7b00 03" + Fighter.substr(9));
  EXPECT_FALSE(store.HasFighters());
  EXPECT_EQ(RefusalOf(store, "fe7d0004"), "Invalid Olympiad mode");
  ExpectSurvivesDamage(store,
                       {FromHex(Tower), FromHex(Fighter), FromHex("fe7d0003"), FromHex("fe2d00"), FromHex(Down)});
}

TEST_F(Observation, ReadsTheMatchesOfAPage) {
  const auto arenas = ObservationStore::ParseMatchList(
      "<a action=\"bypass arenachange 3\">x</a>&$906;<td> Ann &nbsp; / &nbsp; Bo </td>"
      "<a action=\"BYPASS ArenaChange 3\">y</a>&$829;"
      "<a action=\"bypass arenachange 1001\">z</a>&nbsp;Zed&nbsp;/&nbsp;Yan<br>"
      "<a action=\"bypass arenachange 0\">w</a>&$9;&nbsp;Cy&nbsp;:&nbsp;Di<br>"
      "<a action=\"bypass  arenachange x\">v</a>");
  EXPECT_THAT(arenas, ElementsAre(OlympiadArena{3, 906, "Ann", "Bo"}, OlympiadArena{0, 9, "Cy", "Di"}));
  EXPECT_THAT(ObservationStore::ParseMatchList("<a action=\"bypass arena 3\">"), IsEmpty());
  // Even the longest page is parsed at once when all of it is nearly a match.
  std::string page;
  while (page.size() < 8192) page += "arenachange &nbsp;/&nbsp;";
  EXPECT_THAT(ObservationStore::ParseMatchList(page), IsEmpty());
}

}  // namespace
}  // namespace orvessa
