/*
 * Each function here builds the bytes of one clan request and hands them to SendWorld of the
 * session it was given, returning that call's task unchanged. No state is kept and no argument is
 * checked, so names, ids and flags reach the request builders just as the caller passed them. With
 * the session as first parameter, an action can hold the other arguments and run the sender later.
 */
#pragma once

#include "session/game_session.h"
#include "state/clan/clan_management_requests.h"
#include "state/clan/clan_relation_requests.h"

namespace orvessa::senders {

using Relation = ClanRelationRequests;

// Unlike the relation requests, the bytes come from the store itself, so the query has to be one
// that this store can encode.
inline Task<bool> QueryClanManagement(GameSession& session, const ClanManagementStore& store,
                                      const Snapshot<ClanQuery>& query) {
  return session.SendWorld(store.QueryBytes(query));
}

inline Task<bool> ConfirmClanManagement(GameSession& session, const ClanManagementStore& store,
                                        const ClanReview& review) {
  return session.SendWorld(ClanManagementRequests::Confirm(store, review));
}

inline Task<bool> RequestClanWarList(GameSession& session, int tab) {
  return session.SendWorld(Relation::WarList(tab));
}

// Not a coroutine: the request is built from clan before the task is handed back to the caller.
inline Task<bool> DeclareClanWar(GameSession& session, std::string_view clan) {
  return session.SendWorld(Relation::DeclareWar(clan));
}

inline Task<bool> StopClanWar(GameSession& session, std::string_view clan) {
  return session.SendWorld(Relation::StopWar(clan));
}

inline Task<bool> SurrenderClanWar(GameSession& session, std::string_view clan) {
  return session.SendWorld(Relation::SurrenderWar(clan));
}

inline Task<bool> RequestAllyInfo(GameSession& session) { return session.SendWorld(Relation::AllyInfo()); }

inline Task<bool> InviteToAlly(GameSession& session, std::int32_t targetId) {
  return session.SendWorld(Relation::JoinAlly(targetId));
}

// A refusal is sent too: accept = false goes out as an answer and is not dropped.
inline Task<bool> AnswerAlly(GameSession& session, bool accept) {
  return session.SendWorld(Relation::AnswerAlly(accept));
}

inline Task<bool> LeaveAlly(GameSession& session) { return session.SendWorld(Relation::LeaveAlly()); }

inline Task<bool> DismissAllyClan(GameSession& session, std::string_view clan) {
  return session.SendWorld(Relation::DismissAllyClan(clan));
}

inline Task<bool> DissolveAlly(GameSession& session) { return session.SendWorld(Relation::DissolveAlly()); }

inline Task<bool> GiveClanTitle(GameSession& session, std::string_view member, std::string_view title) {
  return session.SendWorld(Relation::GiveTitle(member, title));
}

inline Task<bool> SetAcademySponsor(GameSession& session, bool set, std::string_view member, std::string_view other) {
  return session.SendWorld(Relation::AcademySponsor(set, member, other));
}

inline Task<bool> MoveClanMember(GameSession& session, std::string_view member, std::int32_t unit) {
  return session.SendWorld(Relation::MoveToUnit(member, unit));
}

}  // namespace orvessa::senders
