#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "measure/base.h"
#include "state/opcodes.h"

namespace orvessa {

struct ClanDevelopmentOpcode {
  enum : int {
    ContributionRank = Extended(0x01DA),
    ContributionInfo = Extended(0x01DB),
    Info = Extended(0x01E0),
    Missions = Extended(0x01E1),
    MissionCount = Extended(0x01E2),
    Masteries = Extended(0x01E3),
    SkillInfo = Extended(0x01E7),
    SkillActivate = Extended(0x01E8),
    Items = Extended(0x01E9),
    Announce = Extended(0x01EB),
    ItemBuy = Extended(0x01F0),
    V3Info = Extended(0x0279),
    Enemies = Extended(0x027A),
    RankingMy = Extended(0x02B2),
    RankingList = Extended(0x02B3),
  };
};

struct ClanMissionProgress {
  enum Status : std::int32_t { Claimed, Unavailable, InProgress, Ready };

  std::int32_t progress = 0, status = Claimed;

  bool operator==(const ClanMissionProgress&) const = default;
};

struct ClanShopProduct {
  static constexpr std::int32_t Available = 2;

  std::int32_t itemId = 0;
  std::int64_t count = 0;  // units per purchase
  std::int32_t status = 0;
  std::int64_t ostra = 0;  // the price
  std::int32_t fame = 0;
  std::int32_t level = 0;  // clan level required to buy it

  bool Open() const { return status == Available; }
  bool operator==(const ClanShopProduct&) const = default;
};

struct ClanContributor {
  std::int32_t rank = 0, current = 0, total = 0;
  std::string name;

  bool operator==(const ClanContributor&) const = default;
};

struct ClanRankingRow {
  std::int32_t rank = 0, level = 0, members = 0, points = 0;
  std::string name, leader;

  bool operator==(const ClanRankingRow&) const = default;
};

struct ClanEnemy {
  std::int32_t rank = 0;  // below 1: no rank
  std::int32_t clanId = 0;
  std::string name, leader;

  bool operator==(const ClanEnemy&) const = default;
};

struct ClanTimedSkillState {
  enum Status : std::int32_t { Locked, Available, Active };

  std::int32_t RemainingAt(double now) const;
  bool operator==(const ClanTimedSkillState&) const = default;

  std::int32_t status = Locked, seconds = 0;
  double receivedAt = 0;
};

struct ClanLevelInfo {
  std::int32_t levelCost = 0, maxMembers = 0, elite = 0;

  bool operator==(const ClanLevelInfo&) const = default;
};

struct ClanMasteries {
  enum State : std::int32_t { Locked, Open, Learned };

  std::int32_t StateOf(std::int32_t mastery) const {
    const auto found = states.find(mastery);
    return found == states.end() ? std::int32_t(Locked) : found->second;
  }
  bool operator==(const ClanMasteries&) const = default;

  std::int32_t used = 0, total = 0;  // points
  std::map<std::int32_t, std::int32_t> states;
};

struct ClanMissionCount {
  std::int32_t done = 0, limit = 0;  // rewards of this day

  bool operator==(const ClanMissionCount&) const = default;
};

struct ClanContribution {
  std::int32_t current = 0, total = 0;
  std::int32_t required = 0;  // in total, for the next reward; below 1: there is none
  std::int32_t reward = 0;

  bool operator==(const ClanContribution&) const = default;
};

struct ClanNotice {
  std::string text;
  bool enabled = false;  // shown to those who enter the game

  bool operator==(const ClanNotice&) const = default;
};

struct ClanStanding {
  std::int32_t rank = 0;  // below 1: no rank
  std::int32_t points = 0;

  bool operator==(const ClanStanding&) const = default;
};

// Everything about the clan's development. A field is empty until the server has sent it.
struct ClanDevelopmentRecords {
  std::optional<ClanLevelInfo> info;
  std::optional<ClanMasteries> masteries;
  std::map<std::int32_t, ClanTimedSkillState> timedSkills;
  std::optional<std::map<std::int32_t, ClanMissionProgress>> missions;
  std::optional<ClanMissionCount> missionCount;
  std::optional<std::vector<ClanShopProduct>> shop;
  std::optional<std::vector<ClanContributor>> contributors;
  std::optional<ClanContribution> contribution;
  std::optional<ClanStanding> standing, ranked;  // from the clan's own page, and from the ranking
  std::optional<ClanNotice> notice;
  std::optional<std::vector<ClanEnemy>> enemies;
  std::optional<std::vector<ClanRankingRow>> ranking;
  std::int32_t lastBuyResult = -1;  // 0: bought

  bool operator==(const ClanDevelopmentRecords&) const = default;
};

class ClanDevelopmentStore {
 public:
  static constexpr int MaximumRows = 1024, MaximumText = 4096, MaximumName = 64;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet, double now = 0);
  void Reset();

  const ClanDevelopmentRecords& Records() const { return records; }
  // Returns null for an item that the shop does not sell.
  const ClanShopProduct* FindProduct(std::int32_t itemId) const;
  std::int64_t Revision() const { return revision; }

  bool operator==(const ClanDevelopmentStore&) const = default;

 private:
  ClanDevelopmentRecords records;
  std::int64_t revision = 0;
};

}  // namespace orvessa
