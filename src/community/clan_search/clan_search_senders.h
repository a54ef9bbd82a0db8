/*
 * Wraps each clan recruiting request in one call: ClanRecruitRequests builds the packet and the
 * session's SendWorld sends it. The task yields what SendWorld reports, while the server's answers
 * reach ClanSearchWindow::Apply as packets of their own. Nothing is checked here, so tests of clan
 * membership or ids belong to the caller.
 */
#pragma once

#include "session/game_session.h"
#include "state/clan_search/clan_recruit_requests.h"

namespace orvessa::senders {

using Recruiting = ClanRecruitRequests;

inline Task<bool> RequestClanRecruitInfo(GameSession& session, std::int32_t clanId) {
  return session.SendWorld(Recruiting::RecruitInfo(clanId));
}

inline Task<bool> SearchRecruitingClans(GameSession& session, const ClanBoardFilter& filter, std::int32_t page) {
  return session.SendWorld(Recruiting::BoardSearch(filter, page));
}

inline Task<bool> SetClanRecruitAdvert(GameSession& session, ClanAdvertAction action, const ClanAdvert& advert) {
  return session.SendWorld(Recruiting::BoardAccess(action, advert));
}

inline Task<bool> RequestClanRecruitDetail(GameSession& session, std::int32_t clanId) {
  return session.SendWorld(Recruiting::BoardDetail(clanId));
}

// The style comes first and the clan second, both as std::int32_t, so swapped arguments would
// still compile.
inline Task<bool> ApplyToClan(GameSession& session, std::int32_t karma, std::int32_t clanId, std::string_view message) {
  return session.SendWorld(Recruiting::Apply(karma, clanId, message));
}

inline Task<bool> RequestOwnClanApplication(GameSession& session) { return session.SendWorld(Recruiting::Applied()); }

inline Task<bool> RequestClanApplicants(GameSession& session, std::int32_t clanId) {
  return session.SendWorld(Recruiting::Applicants(clanId));
}

inline Task<bool> RequestClanApplicant(GameSession& session, std::int32_t clanId, std::int32_t playerId) {
  return session.SendWorld(Recruiting::Applicant(clanId, playerId));
}

// Takes the player before the clan, the reverse of RequestClanApplicant, and the compiler cannot
// notice a swap.
inline Task<bool> AnswerClanApplicant(GameSession& session, bool accept, std::int32_t playerId, std::int32_t clanId) {
  return session.SendWorld(Recruiting::Answer(accept, playerId, clanId));
}

inline Task<bool> SearchClanlessPlayers(GameSession& session, const ClanDraftFilter& filter) {
  return session.SendWorld(Recruiting::DraftSearch(filter));
}

// One request serves both directions: join tells entering the list from leaving it, and karma is
// sent either way.
inline Task<bool> SetClanWaitingList(GameSession& session, bool join, std::int32_t karma) {
  return session.SendWorld(Recruiting::DraftApply(join, karma));
}

inline Task<bool> RequestClanRecruitStatus(GameSession& session) {
  return session.SendWorld(Recruiting::ApplyStatus());
}

inline Task<bool> InviteToClanByName(GameSession& session, std::string_view name) {
  return session.SendWorld(Recruiting::InviteByName(name));
}

// The window passes on the recruitType that the clan's board entry carried.
inline Task<bool> JoinOpenClan(GameSession& session, std::int32_t clanId, std::int32_t recruitType) {
  return session.SendWorld(Recruiting::OpenJoin(clanId, recruitType));
}

}  // namespace orvessa::senders
