#include "sandbox/packets/clan_packets.h"

#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/spoken.h"

namespace orvessa::packets {

using Growth = ClanDevelopmentOpcode;
using Recruit = ClanRecruitOpcode;

Bytes ClanMemberDetails(const orvessa::ClanMemberDetails& m) {
  WireWriter w = Begin(ClanManagementOpcode::MemberDetails);
  return w.D(m.unit).S(m.name).S(m.title).D(m.rank).S(Spoken(m.unitName)).S(m.sponsor).Bytes();
}

Bytes ClanMemberPower(const orvessa::ClanMemberPower& m) {
  return Begin(ClanManagementOpcode::MemberPower).D(m.rank).S(m.name).D(m.privileges).Bytes();
}

Bytes ClanGradeCounts(const ClanManagementStore::RankMap& counts) {
  WireWriter w = Begin(ClanManagementOpcode::GradeCounts);
  w.D(int(counts.size()));
  for (const auto& [rank, members] : counts) w.D(rank).D(members);
  return w.Bytes();
}

Bytes ClanRankPrivileges(std::int32_t rank, std::int32_t privileges) {
  return Words(ClanManagementOpcode::RankPrivileges, {rank, 0, privileges});
}

Bytes ClanWars(int tab, std::span<const std::string> clans) {
  WireWriter w = Begin(ClanRelationOpcode::WarList);
  w.D(tab).D(int(clans.size()));
  for (const std::string& clan : clans) w.S(Spoken(clan)).Zeros(5 * 4);
  return w.Bytes();
}

Bytes Alliance(const AllianceInfo& a) {
  WireWriter w = Begin(ClanRelationOpcode::AllianceInfo);
  w.S(Spoken(a.name)).D(a.total).D(a.online).S(Spoken(a.leaderClan)).S(Spoken(a.leaderName)).D(int(a.clans.size()));
  for (const AllianceClan& clan : a.clans)
    w.S(Spoken(clan.name)).D(0).D(clan.level).S(Spoken(clan.leader)).D(clan.total).D(clan.online);
  return w.Bytes();
}

Bytes AllianceInvitation(const AllyInvitation& i) {
  return Begin(ClanRelationOpcode::AllianceInvitation)
      .D(i.requestorId)
      .S(Spoken(i.allyName))
      .S("")
      .S(Spoken(i.requestorName))
      .Bytes();
}

// ---- Growth

Bytes ClanLevel(std::int32_t clanId, const ClanLevelInfo& info) {
  return Words(Growth::Info, {clanId, info.levelCost, info.maxMembers, info.elite});
}

Bytes ClanMissions(const std::map<std::int32_t, ClanMissionProgress>& missions) {
  WireWriter w = Begin(Growth::Missions);
  w.D(int(missions.size()));
  for (const auto& [id, mission] : missions) w.D(id).D(mission.progress).C(mission.status);
  return w.Bytes();
}

Bytes ClanMissionRewards(const ClanMissionCount& count) {
  return Words(Growth::MissionCount, {count.done, count.limit});
}

Bytes ClanMasteryStates(const ClanMasteries& masteries) {
  WireWriter w = Begin(Growth::Masteries);
  w.D(masteries.used).D(masteries.total).D(int(masteries.states.size()));
  for (const auto& [id, state] : masteries.states) w.D(id).D(0).C(state);
  return w.Bytes();
}

Bytes ClanTimedSkill(std::int32_t skillId, const ClanTimedSkillState& state) {
  return Begin(Growth::SkillInfo).D(skillId).D(1).D(state.seconds).C(state.status).Bytes();
}

Bytes ClanShop(std::span<const ClanShopProduct> products) {
  WireWriter w = Begin(Growth::Items);
  w.H(int(products.size()));
  for (const ClanShopProduct& p : products) {
    w.B(ItemRecords({{.itemId = p.itemId, .count = p.count}}));
    w.C(p.status).Q(p.ostra).D(p.fame).C(p.level).Zeros(1 + 8 + 3 * 4 + 2 * 2);
  }
  return w.Bytes();
}

Bytes ClanPurchase(std::int32_t result) { return Words(Growth::ItemBuy, {result}); }

Bytes ClanContributors(bool thisWeek, std::span<const ClanContributor> rows) {
  WireWriter w = Begin(Growth::ContributionRank);
  w.C(thisWeek).D(int(rows.size()));
  for (const ClanContributor& row : rows) w.D(row.rank).S(Spoken(row.name)).D(0).D(row.current).D(row.total);
  return w.Bytes();
}

Bytes ClanOwnContribution(const ClanContribution& own) {
  return Words(Growth::ContributionInfo, {own.current, own.total, own.required, 0, 0, own.reward});
}

Bytes ClanAnnouncement(const ClanNotice& notice) {
  return Begin(Growth::Announce).SS(Spoken(notice.text)).C(notice.enabled).Bytes();
}

Bytes ClanPoints(const ClanStanding& standing, const ClanNotice& notice) {
  return Begin(Growth::V3Info).D(standing.points).D(standing.rank).SS(Spoken(notice.text)).C(notice.enabled).Bytes();
}

Bytes ClanEnemies(std::span<const ClanEnemy> enemies) {
  WireWriter w = Begin(Growth::Enemies);
  w.D(int(enemies.size()));
  for (const ClanEnemy& enemy : enemies)
    w.D(enemy.rank).D(enemy.clanId).SS(Spoken(enemy.name)).SS(Spoken(enemy.leader)).D(0);
  return w.Bytes();
}

Bytes ClanOwnRank(const ClanStanding& standing) {
  return Words(Growth::RankingMy, {standing.rank, 0, standing.points});
}

Bytes ClanRanking(std::span<const ClanRankingRow> rows) {
  WireWriter w = Begin(Growth::RankingList);
  w.C(0).D(0).D(int(rows.size()));
  for (const ClanRankingRow& row : rows)
    w.D(row.rank)
        .D(row.rank)
        .SS(Spoken(row.name))
        .D(row.level)
        .SS(Spoken(row.leader))
        .D(0)
        .D(row.members)
        .D(row.points);
  return w.Bytes();
}

// ---- Recruiting

Bytes ClanBoardPage(const ClanRecruitStore::Board& board) {
  WireWriter w = Begin(Recruit::BoardSearch);
  w.D(board.page).D(board.pageCount).D(int(board.clans.size()));
  for (const ClanRecruitEntry& clan : board.clans) w.D(clan.clanId).D(0);
  for (const ClanRecruitEntry& clan : board.clans) {
    w.D(0).D(0).S(Spoken(clan.clanName)).S(Spoken(clan.leaderName)).D(clan.level).D(clan.members).D(clan.karma);
    w.S(Spoken(clan.information));
    w.D(clan.applicationType).D(clan.recruitType);
  }
  return w.Bytes();
}

Bytes ClanBoardAdvert(std::int32_t clanId, const ClanRecruitDetail& advert) {
  WireWriter w = Begin(Recruit::BoardDetail);
  w.D(clanId).D(advert.karma).S(Spoken(advert.information)).S(Spoken(advert.detailedInformation));
  return w.D(advert.applicationType).D(0).Bytes();
}

Bytes ClanApplication(const ClanRecruitApplication& a) {
  WireWriter w = Begin(Recruit::Applied);
  w.D(a.clanId).S(Spoken(a.clanName)).S(Spoken(a.leaderName)).D(a.level).D(a.members).D(a.karma);
  return w.S(Spoken(a.information)).S(a.message).Bytes();
}

Bytes ClanApplicants(std::span<const ClanRecruitPlayer> players) {
  WireWriter w = Begin(Recruit::WaitingList);
  w.D(int(players.size()));
  for (const ClanRecruitPlayer& player : players) w.D(player.playerId).S(player.name).D(player.classId).D(player.level);
  return w.Bytes();
}

Bytes ClanApplicantMessage(std::int32_t playerId, std::string_view message) {
  return Begin(Recruit::WaitingUser).D(playerId).S(Spoken(message)).Bytes();
}

Bytes ClanSeekers(std::span<const ClanRecruitPlayer> players) {
  WireWriter w = Begin(Recruit::DraftSearch);
  w.D(int(players.size()));
  for (const ClanRecruitPlayer& p : players) w.D(p.playerId).S(p.name).D(p.karma).D(p.classId).D(p.level);
  return w.Bytes();
}

// ---- Residences

Bytes Castles(std::span<const ResidenceCastleInfo> castles) {
  WireWriter w = Begin(ResidenceOpcode::Castles);
  w.D(int(castles.size()));
  for (const ResidenceCastleInfo& castle : castles)
    w.D(castle.id).S(Spoken(castle.ownerClan)).D(castle.taxPercent).D(castle.siegeDate).C(castle.inProgress).C(0);
  return w.Bytes();
}

Bytes ClanHalls(std::span<const ResidenceHallInfo> halls) {
  WireWriter w = Begin(ResidenceOpcode::Halls);
  w.D(int(halls.size()));
  for (const ResidenceHallInfo& hall : halls)
    w.D(hall.id).S(Spoken(hall.ownerClan)).S(Spoken(hall.ownerLeader)).D(hall.type);
  return w.Bytes();
}

Bytes SiegeInfo(const SiegeInfoSnapshot& info) {
  WireWriter w = Begin(ResidenceOpcode::SiegeInfo);
  w.D(info.residenceId)
      .D(info.ownerLeader)
      .D(info.ownerClanId)
      .S(Spoken(info.ownerClan))
      .S(Spoken(info.ownerLeaderName));
  w.D(info.allyId).S(Spoken(info.allyName)).D(0).D(info.siegeDate).D(int(info.timeChoices.size()));
  for (const std::int32_t time : info.timeChoices) w.D(time);
  return w.Bytes();
}

Bytes SiegeClans(std::int32_t residenceId, bool defenders, const SiegeClanList& clans) {
  WireWriter w = Begin(defenders ? ResidenceOpcode::DefenderList : ResidenceOpcode::AttackerList);
  w.D(residenceId).D(0).D(1).D(0).D(int(clans.size())).D(int(clans.size()));
  for (const SiegeClanEntry& clan : clans) {
    w.D(clan.clanId).S(Spoken(clan.name)).S(Spoken(clan.leader)).D(clan.crestId).D(0);
    if (defenders) w.D(clan.kind);
    w.D(clan.allyId).S(Spoken(clan.allyName)).S("").D(clan.allyCrestId);
  }
  return w.Bytes();
}

}  // namespace orvessa::packets
