/*
 * Builds the packets for clan wars, alliances, titles, academy sponsors and moves between units.
 * Each function appends its fields in wire order to a request that starts with the opcode, and a
 * bad argument throws before any bytes are returned. Nothing is stored or sent here. Names of
 * clans and members pass through Name, while a title has looser rules of its own.
 */
#include "state/clan/clan_relation_requests.h"

#include "protocol/localization.h"
#include "runtime/text.h"
#include "state/clan/clan_management_store.h"
#include "state/requests.h"

namespace orvessa {
namespace {

using Opcode = ClanRelationRequest;

bool HasZero(std::string_view text) { return text.find('\0') != text.npos; }

std::string_view Name(std::string_view value) {
  // Trimmed first, so surrounding blanks do not count towards the limit and a name of blanks alone
  // is refused. The length is in 16-bit units: 64 pass, 65 throw.
  value = Trim(value);
  if (value.empty() || Length16(value) > ClanRelationRequests::NameLimit || HasZero(value))
    throw ArgumentError(L::T("Укажи имя или название."));
  return value;
}

Bytes Named(int opcode, std::string_view name) { return BeginRequest(opcode).S(Name(name)).Bytes(); }

}  // namespace

Bytes ClanRelationRequests::WarList(int tab) {
  RequireArgument(Between(tab, 0, 1), "tab");
  return BeginRequest(Opcode::WarList).D(0).D(tab).Bytes();
}

Bytes ClanRelationRequests::DeclareWar(std::string_view clan) { return Named(Opcode::DeclareWar, clan); }
Bytes ClanRelationRequests::StopWar(std::string_view clan) { return Named(Opcode::StopWar, clan); }
Bytes ClanRelationRequests::SurrenderWar(std::string_view clan) { return Named(Opcode::SurrenderWar, clan); }
Bytes ClanRelationRequests::AllyInfo() { return BeginRequest(Opcode::AllyInfo).Bytes(); }

Bytes ClanRelationRequests::JoinAlly(std::int32_t leaderId) {
  if (leaderId < 1) throw ArgumentError(L::T("Выбери лидера клана."));
  return BeginRequest(Opcode::JoinAlly).D(leaderId).Bytes();
}

Bytes ClanRelationRequests::AnswerAlly(bool accept) { return BeginRequest(Opcode::AnswerAlly).D(accept).Bytes(); }
Bytes ClanRelationRequests::LeaveAlly() { return BeginRequest(Opcode::LeaveAlly).Bytes(); }
Bytes ClanRelationRequests::DismissAllyClan(std::string_view clan) { return Named(Opcode::DismissAllyClan, clan); }
Bytes ClanRelationRequests::DissolveAlly() { return BeginRequest(Opcode::DissolveAlly).Bytes(); }

Bytes ClanRelationRequests::GiveTitle(std::string_view member, std::string_view title) {
  // Unlike a name, a title may be empty and is not trimmed, so blanks at its ends count towards
  // the 16 units.
  if (Length16(title) > TitleLength || HasZero(title))
    throw ArgumentError(L::F("Титул — не длиннее {0} символов.", TitleLength));
  return BeginRequest(Opcode::GiveTitle).S(Name(member)).S(title).Bytes();
}

Bytes ClanRelationRequests::AcademySponsor(bool set, std::string_view member, std::string_view other) {
  return BeginRequest(Opcode::AcademySponsor).D(set).S(Name(member)).S(Name(other)).Bytes();
}

Bytes ClanRelationRequests::MoveToUnit(std::string_view member, std::int32_t unit) {
  // Stricter than ClanManagementStore::IsUnit: the academy and the numbers from 200 up are
  // refused.
  RequireArgument(unit == ClanUnitNumber::Main || unit == ClanUnitNumber::Elite, "unit");
  return BeginRequest(Opcode::MoveToUnit).D(0).S(Name(member)).D(unit).S("").Bytes();
}

}  // namespace orvessa
