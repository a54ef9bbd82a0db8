#include "state/clan_development/clan_development_requests.h"

#include "protocol/localization.h"
#include "runtime/text.h"
#include "state/requests.h"

namespace orvessa {
namespace {

using Opcode = ClanDevelopmentRequest;

Bytes Plain(int opcode) { return BeginRequest(opcode).Bytes(); }

std::int32_t Id(std::int32_t value) {
  RequireArgument(value > 0, "value");
  return value;
}

Bytes WithId(int opcode, std::int32_t id) { return BeginRequest(opcode).D(Id(id)).Bytes(); }

std::string_view Sized(std::string_view text, int longest) {
  if (Length16(text) > longest) throw ArgumentError(L::T("Слишком длинный текст"));
  if (text.find('\0') != text.npos || !IsWellFormed(text)) throw ArgumentError(L::T("Недопустимый символ в тексте"));
  return text;
}

}  // namespace

Bytes MainClanDevelopmentRequests::ContributionRank(bool thisWeek) {
  return BeginRequest(Opcode::ContributionRank).C(thisWeek).Bytes();
}
Bytes MainClanDevelopmentRequests::ContributionInfo(bool thisWeek) {
  return BeginRequest(Opcode::ContributionInfo).C(thisWeek).Bytes();
}
Bytes MainClanDevelopmentRequests::ContributionReward() { return Plain(Opcode::ContributionReward); }
Bytes MainClanDevelopmentRequests::LevelUp() { return Plain(Opcode::LevelUp); }
Bytes MainClanDevelopmentRequests::MissionInfo() { return Plain(Opcode::MissionInfo); }
Bytes MainClanDevelopmentRequests::MissionReward(std::int32_t missionId) {
  return WithId(Opcode::MissionReward, missionId);
}
Bytes MainClanDevelopmentRequests::MasteryInfo() { return Plain(Opcode::MasteryInfo); }
Bytes MainClanDevelopmentRequests::MasteryLearn(std::int32_t masteryId) {
  return WithId(Opcode::MasteryLearn, masteryId);
}
Bytes MainClanDevelopmentRequests::MasteryReset() { return Plain(Opcode::MasteryReset); }
Bytes MainClanDevelopmentRequests::SkillInfo(std::int32_t skillId) {
  return BeginRequest(Opcode::SkillInfo).D(Id(skillId)).D(1).Bytes();
}
Bytes MainClanDevelopmentRequests::SkillActivate(std::int32_t skillId) {
  return WithId(Opcode::SkillActivate, skillId);
}
Bytes MainClanDevelopmentRequests::ItemList() { return Plain(Opcode::ItemList); }

Bytes MainClanDevelopmentRequests::ItemBuy(std::int32_t itemId, std::int32_t amount) {
  RequireArgument(Between(amount, 1, MaximumAmount), "amount");
  return BeginRequest(Opcode::ItemBuy).D(Id(itemId)).D(amount).Bytes();
}

Bytes MainClanDevelopmentRequests::V3Info() { return BeginRequest(Opcode::V3Info).C(0).Bytes(); }
Bytes MainClanDevelopmentRequests::EnemyList(std::int32_t clanId) { return WithId(Opcode::EnemyList, clanId); }

Bytes MainClanDevelopmentRequests::EnemyRegister(std::string_view clanName) {
  clanName = Sized(Trim(clanName), EnemyNameLength);
  if (clanName.empty()) throw ArgumentError(L::T("Укажите название клана"));
  return BeginRequest(Opcode::EnemyRegister).SS(clanName).Bytes();
}

Bytes MainClanDevelopmentRequests::EnemyDelete(std::int32_t clanId) { return WithId(Opcode::EnemyDelete, clanId); }

Bytes MainClanDevelopmentRequests::SetNotice(std::string_view text, bool enabled) {
  return BeginRequest(Opcode::SetNotice).SS(Sized(text, NoticeLength)).C(enabled).Bytes();
}

Bytes MainClanDevelopmentRequests::RankingMyInfo() { return Plain(Opcode::RankingMyInfo); }
Bytes MainClanDevelopmentRequests::RankingList(int category) {
  return BeginRequest(Opcode::RankingList).C(category).Bytes();
}

}  // namespace orvessa
