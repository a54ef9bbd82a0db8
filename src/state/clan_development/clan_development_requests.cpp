/*
 * Builds the bytes of the clan development requests: an opcode, then the fields in the order the
 * server reads them. Nothing is sent or remembered here; the caller gets the finished packet. The
 * helpers at the top check ids and texts while the packet is being put together, so a refused
 * argument yields no bytes at all.
 */
#include "state/clan_development/clan_development_requests.h"

#include "protocol/localization.h"
#include "runtime/text.h"
#include "state/requests.h"

namespace orvessa {
namespace {

using Opcode = ClanDevelopmentRequest;

Bytes Plain(int opcode) { return BeginRequest(opcode).Bytes(); }

// Returns the value it has checked, so it can stand inside a chain of writes. Zero and negative
// ids are refused.
std::int32_t Id(std::int32_t value) {
  RequireArgument(value > 0, "value");
  return value;
}

Bytes WithId(int opcode, std::int32_t id) { return BeginRequest(opcode).D(Id(id)).Bytes(); }

// The length is measured by Length16, not by the bytes of the view, and is tested first. The
// result points into the caller's text, which must therefore outlive the use of the view.
std::string_view Sized(std::string_view text, int longest) {
  if (Length16(text) > longest) throw ArgumentError(L::T("Слишком длинный текст"));
  if (text.find('\0') != text.npos || !IsWellFormed(text)) throw ArgumentError(L::T("Недопустимый символ в тексте"));
  return text;
}

}  // namespace

Bytes ClanDevelopmentRequests::ContributionRank(bool thisWeek) {
  // The flag is written as 1 for this week and 0 otherwise.
  return BeginRequest(Opcode::ContributionRank).C(thisWeek).Bytes();
}
Bytes ClanDevelopmentRequests::ContributionInfo(bool thisWeek) {
  return BeginRequest(Opcode::ContributionInfo).C(thisWeek).Bytes();
}
Bytes ClanDevelopmentRequests::ContributionReward() { return Plain(Opcode::ContributionReward); }
Bytes ClanDevelopmentRequests::LevelUp() { return Plain(Opcode::LevelUp); }
Bytes ClanDevelopmentRequests::MissionInfo() { return Plain(Opcode::MissionInfo); }
Bytes ClanDevelopmentRequests::MissionReward(std::int32_t missionId) {
  return WithId(Opcode::MissionReward, missionId);
}
Bytes ClanDevelopmentRequests::MasteryInfo() { return Plain(Opcode::MasteryInfo); }
Bytes ClanDevelopmentRequests::MasteryLearn(std::int32_t masteryId) { return WithId(Opcode::MasteryLearn, masteryId); }
Bytes ClanDevelopmentRequests::MasteryReset() { return Plain(Opcode::MasteryReset); }
Bytes ClanDevelopmentRequests::SkillInfo(std::int32_t skillId) {
  // A second field, fixed at 1, follows the id, so WithId does not fit here.
  return BeginRequest(Opcode::SkillInfo).D(Id(skillId)).D(1).Bytes();
}
Bytes ClanDevelopmentRequests::SkillActivate(std::int32_t skillId) { return WithId(Opcode::SkillActivate, skillId); }
Bytes ClanDevelopmentRequests::ItemList() { return Plain(Opcode::ItemList); }

Bytes ClanDevelopmentRequests::ItemBuy(std::int32_t itemId, std::int32_t amount) {
  RequireArgument(Between(amount, 1, MaximumAmount), "amount");
  return BeginRequest(Opcode::ItemBuy).D(Id(itemId)).D(amount).Bytes();
}

Bytes ClanDevelopmentRequests::V3Info() { return BeginRequest(Opcode::V3Info).C(0).Bytes(); }
Bytes ClanDevelopmentRequests::EnemyList(std::int32_t clanId) { return WithId(Opcode::EnemyList, clanId); }

Bytes ClanDevelopmentRequests::EnemyRegister(std::string_view clanName) {
  // Trimming comes first, so blanks around the name don't count towards the limit, and a name made
  // only of blanks is caught as empty below.
  clanName = Sized(Trim(clanName), EnemyNameLength);
  if (clanName.empty()) throw ArgumentError(L::T("Укажите название клана"));
  return BeginRequest(Opcode::EnemyRegister).SS(clanName).Bytes();
}

Bytes ClanDevelopmentRequests::EnemyDelete(std::int32_t clanId) { return WithId(Opcode::EnemyDelete, clanId); }

Bytes ClanDevelopmentRequests::SetNotice(std::string_view text, bool enabled) {
  // Unlike a clan name, the notice is neither trimmed nor required to have text: an empty one is
  // sent as it is.
  return BeginRequest(Opcode::SetNotice).SS(Sized(text, NoticeLength)).C(enabled).Bytes();
}

Bytes ClanDevelopmentRequests::RankingMyInfo() { return Plain(Opcode::RankingMyInfo); }
Bytes ClanDevelopmentRequests::RankingList(int category) {
  return BeginRequest(Opcode::RankingList).C(category).Bytes();
}

}  // namespace orvessa
