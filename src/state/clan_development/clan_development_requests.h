/*
 * Declares the opcodes of the clan development requests and the functions that build them. The
 * functions are static and share no state, so they can be called in any order; each returns a
 * whole packet.
 */
#pragma once

#include <string_view>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "state/opcodes.h"

namespace orvessa {

// The enum is unscoped inside a struct, so its names need the struct's prefix but still convert to
// the int that the builders take. The answers have numbers of their own in ClanDevelopmentOpcode:
// ContributionRank is 0x013E here and 0x01DA there. The numbers have gaps, so each is written out.
struct ClanDevelopmentRequest {
  enum : int {
    ContributionRank = Extended(0x013E),
    ContributionInfo = Extended(0x013F),
    ContributionReward = Extended(0x0140),
    LevelUp = Extended(0x0141),
    MissionInfo = Extended(0x0142),
    MissionReward = Extended(0x0143),
    MasteryInfo = Extended(0x0144),
    MasteryLearn = Extended(0x0145),
    MasteryReset = Extended(0x0146),
    SkillInfo = Extended(0x0147),
    SkillActivate = Extended(0x0148),
    ItemList = Extended(0x0149),
    ItemBuy = Extended(0x014F),
    V3Info = Extended(0x01C8),
    EnemyList = Extended(0x01C9),
    EnemyRegister = Extended(0x01CA),
    EnemyDelete = Extended(0x01CB),
    SetNotice = Extended(0x01CD),
    RankingMyInfo = Extended(0x01F6),
    RankingList = Extended(0x01F7),
  };
};

// An ArgumentError about a text carries a message for the player.
struct ClanDevelopmentRequests {
  // The text limits are inclusive and are counted by Length16: a trimmed name of 16 passes and one
  // of 17 is refused.
  static constexpr int NoticeLength = 2048, EnemyNameLength = 16, MaximumAmount = 10000;

  static Bytes ContributionRank(bool thisWeek);
  static Bytes ContributionInfo(bool thisWeek);
  static Bytes ContributionReward();
  static Bytes LevelUp();
  static Bytes MissionInfo();
  static Bytes MissionReward(std::int32_t missionId);
  static Bytes MasteryInfo();
  static Bytes MasteryLearn(std::int32_t masteryId);
  static Bytes MasteryReset();
  static Bytes SkillInfo(std::int32_t skillId);
  static Bytes SkillActivate(std::int32_t skillId);
  static Bytes ItemList();
  static Bytes ItemBuy(std::int32_t itemId, std::int32_t amount);
  static Bytes V3Info();
  static Bytes EnemyList(std::int32_t clanId);
  static Bytes EnemyRegister(std::string_view clanName);
  static Bytes EnemyDelete(std::int32_t clanId);
  static Bytes SetNotice(std::string_view text, bool enabled);
  static Bytes RankingMyInfo();
  static Bytes RankingList(int category);
};

}  // namespace orvessa
