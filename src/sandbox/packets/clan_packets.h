#pragma once

#include <span>
#include <string>

#include "state/clan/clan_management_store.h"
#include "state/clan/clan_relations_store.h"
#include "state/clan_development/clan_development_store.h"
#include "state/clan_search/clan_recruit_store.h"
#include "state/residences/residence_store.h"

namespace orvessa::packets {

Bytes ClanMemberDetails(const orvessa::ClanMemberDetails& member);
Bytes ClanMemberPower(const orvessa::ClanMemberPower& member);
// The number of members by rank.
Bytes ClanGradeCounts(const ClanManagementStore::RankMap& counts);
Bytes ClanRankPrivileges(std::int32_t rank, std::int32_t privileges);

// `tab` 0: the wars that the clan has declared; 1: those declared on it.
Bytes ClanWars(int tab, std::span<const std::string> clans);
Bytes Alliance(const AllianceInfo& alliance);
Bytes AllianceInvitation(const AllyInvitation& invitation);

Bytes ClanLevel(std::int32_t clanId, const ClanLevelInfo& info);
Bytes ClanMissions(const std::map<std::int32_t, ClanMissionProgress>& missions);
Bytes ClanMissionRewards(const ClanMissionCount& count);
Bytes ClanMasteryStates(const ClanMasteries& masteries);
Bytes ClanTimedSkill(std::int32_t skillId, const ClanTimedSkillState& state);
Bytes ClanShop(std::span<const ClanShopProduct> products);
Bytes ClanPurchase(std::int32_t result);
Bytes ClanContributors(bool thisWeek, std::span<const ClanContributor> rows);
Bytes ClanOwnContribution(const ClanContribution& own);
Bytes ClanAnnouncement(const ClanNotice& notice);
Bytes ClanPoints(const ClanStanding& standing, const ClanNotice& notice);
Bytes ClanEnemies(std::span<const ClanEnemy> enemies);
Bytes ClanOwnRank(const ClanStanding& standing);
Bytes ClanRanking(std::span<const ClanRankingRow> rows);

Bytes ClanBoardPage(const ClanRecruitStore::Board& board);
Bytes ClanBoardAdvert(std::int32_t clanId, const ClanRecruitDetail& advert);
Bytes ClanApplication(const ClanRecruitApplication& application);
Bytes ClanApplicants(std::span<const ClanRecruitPlayer> players);
Bytes ClanApplicantMessage(std::int32_t playerId, std::string_view message);
Bytes ClanSeekers(std::span<const ClanRecruitPlayer> players);

Bytes Castles(std::span<const ResidenceCastleInfo> castles);
Bytes ClanHalls(std::span<const ResidenceHallInfo> halls);
Bytes SiegeInfo(const SiegeInfoSnapshot& info);
Bytes SiegeClans(std::int32_t residenceId, bool defenders, const SiegeClanList& clans);

}  // namespace orvessa::packets
