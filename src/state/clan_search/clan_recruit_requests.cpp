/*
 * Builds the request packets for clan recruitment: the board of clans, applications, the list of
 * characters without a clan, and invitations. No state is kept; each function starts a packet with
 * its opcode, appends the fields in the order of the wire, and returns the bytes for the caller to
 * send. Ids pass through Id and texts through Text on the way, so a bad argument throws before a
 * packet is returned.
 */
#include "state/clan_search/clan_recruit_requests.h"

#include <algorithm>

#include "protocol/localization.h"
#include "runtime/text.h"
#include "state/requests.h"

namespace orvessa {
namespace {

using Opcode = ClanRecruitRequest;

constexpr std::int32_t Ascending = 1, Descending = 2, HighestLevel = 200;

std::int32_t Id(std::int32_t value) {
  RequireArgument(value >= 1, "value");
  return value;
}

// Trims before measuring, so blanks at the ends do not count towards the limit. A text that is too
// long, or that holds a zero character, is refused rather than cut. The result is a view of the
// caller's characters.
std::string_view Text(std::string_view value, int longest) {
  value = Trim(value);
  if (Length16(value) > longest || value.find('\0') != value.npos) throw ArgumentError(L::T("Слишком длинный текст"));
  return value;
}

std::int32_t Order(bool descending) { return descending ? Descending : Ascending; }

}  // namespace

Bytes ClanRecruitRequests::RecruitInfo(std::int32_t clanId) {
  return BeginRequest(Opcode::RecruitInfo).D(Id(clanId)).Bytes();
}

Bytes ClanRecruitRequests::BoardSearch(const ClanBoardFilter& f, std::int32_t page) {
  WireWriter w = BeginRequest(Opcode::BoardSearch);
  w.D(f.clanLevel).D(f.karma).D(f.searchType).S(Text(f.query, SearchLength));
  // A page below 1 asks for page 1.
  return w.D(f.sort).D(Order(f.descending)).D(std::max(1, page)).D(0).Bytes();
}

Bytes ClanRecruitRequests::BoardAccess(ClanAdvertAction action, const ClanAdvert& advert) {
  WireWriter w = BeginRequest(Opcode::BoardAccess);
  w.D(int(action)).D(advert.karma).S(Text(advert.information, InformationLength));
  return w.S(Text(advert.detailed, DetailedLength)).D(advert.openJoin).D(0).Bytes();
}

Bytes ClanRecruitRequests::BoardDetail(std::int32_t clanId) {
  return BeginRequest(Opcode::BoardDetail).D(Id(clanId)).Bytes();
}

Bytes ClanRecruitRequests::Apply(std::int32_t karma, std::int32_t clanId, std::string_view message) {
  return BeginRequest(Opcode::Apply).D(karma).D(Id(clanId)).S(Text(message, MessageLength)).Bytes();
}

Bytes ClanRecruitRequests::Applied() { return BeginRequest(Opcode::Applied).Bytes(); }

Bytes ClanRecruitRequests::Applicants(std::int32_t clanId) {
  return BeginRequest(Opcode::Applicants).D(Id(clanId)).Bytes();
}

Bytes ClanRecruitRequests::Applicant(std::int32_t clanId, std::int32_t playerId) {
  return BeginRequest(Opcode::Applicant).D(Id(clanId)).D(Id(playerId)).Bytes();
}

// The player comes before the clan here, while Applicant takes the clan first. Both are plain
// integers, so the compiler does not notice a swap.
Bytes ClanRecruitRequests::Answer(bool accept, std::int32_t playerId, std::int32_t clanId) {
  return BeginRequest(Opcode::Answer).D(accept).D(Id(playerId)).D(Id(clanId)).Bytes();
}

Bytes ClanRecruitRequests::DraftSearch(const ClanDraftFilter& f) {
  const std::int32_t minimum = std::max(0, f.minimumLevel);
  WireWriter w = BeginRequest(Opcode::DraftSearch);
  // The upper level is raised to the lower one and then capped at HighestLevel: 50 and 20 are sent
  // as 50 and 50, -5 and 300 as 0 and 200.
  w.D(minimum).D(std::min(HighestLevel, std::max(minimum, f.maximumLevel))).D(std::max(0, f.classId));
  return w.S(Text(f.query, SearchLength)).D(f.sort).D(Order(f.descending)).Bytes();
}

Bytes ClanRecruitRequests::DraftApply(bool join, std::int32_t karma) {
  return BeginRequest(Opcode::DraftApply).D(join).D(karma).Bytes();
}

Bytes ClanRecruitRequests::ApplyStatus() { return BeginRequest(Opcode::ApplyStatus).Bytes(); }

Bytes ClanRecruitRequests::InviteByName(std::string_view name) {
  name = Text(name, NameLength);
  // Tested after trimming, so a name of blanks alone is refused too.
  if (name.empty()) throw ArgumentError(L::T("Укажите имя персонажа"));
  return BeginRequest(Opcode::InviteByName).S(name).D(0).Bytes();
}

Bytes ClanRecruitRequests::OpenJoin(std::int32_t clanId, std::int32_t recruitType) {
  return BeginRequest(Opcode::OpenJoin).D(Id(clanId)).D(recruitType).Bytes();
}

}  // namespace orvessa
