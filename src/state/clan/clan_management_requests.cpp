/*
 * Turns clan actions into request packets in two steps. Each action function checks the player's
 * rights and the current clan data, then returns a ClanReview that holds the question, the values
 * it was based on and the store's epoch. Once the player agrees, Confirm runs the same function
 * again, compares the fresh result with the review and only then builds the bytes. Query stands
 * apart: it only encodes a question and consults no store.
 */
#include "state/clan/clan_management_requests.h"

#include "protocol/localization.h"
#include "runtime/text.h"
#include "state/requests.h"
#include "state/world/world_state.h"

namespace orvessa {
namespace {

using Store = ClanManagementStore;

// Second field of a RankPrivileges request that changes the rights; Query sends 0 there to ask for
// them.
constexpr std::int32_t ChangePrivileges = 2;

// Translates the refusal only when the check fails, so callers pass the untranslated text.
void Check(bool holds, const char* refusal) {
  if (!holds) throw InvalidOperationError(L::T(refusal));
}

void CheckPermission(const Store& store, std::int32_t privilege) {
  store.Require();
  Check(store.Authority()->Allows(privilege), L::N("Нет права на это действие с кланом."));
}

// Finds a member who may be acted on. The clan leader is refused by name, and if the main unit or
// its leader's name is not known yet, everybody is refused, since the leader could not be told
// apart. A player who does not lead may still get himself back, so callers for whom that matters
// must check it.
const ClanMember& ManagedMember(const Store& store, std::string_view name) {
  static constexpr const char* Untouchable = L::N("Это действие недоступно для лидера клана.");
  const ClanMember* member = store.FindMember(name);
  Check(member, L::N("Участник уже не найден в клане."));
  const WorldEntity& player = *store.World().Player();
  const bool himself = member->objectId == player.objectId || EqualsNoCase(member->name, player.name);
  Check(!store.Leads() || !himself, Untouchable);
  const Clan* main = store.MainUnit();
  Check(main && !main->leader.empty(), L::N("Сведения о лидере ещё не получены."));
  Check(!EqualsNoCase(member->name, main->leader), Untouchable);
  return *member;
}

// An id below 1 counts as unknown and matches anyone: 0 and 7 pass, 5 and 7 do not.
bool SamePerson(const ClanReview& a, const ClanReview& b) {
  return a.targetId < 1 || b.targetId < 1 || a.targetId == b.targetId;
}

}  // namespace

Bytes ClanManagementRequests::Query(const ClanQuery& query) {
  switch (query.kind) {
    case ClanQueryKind::Grades: return BeginRequest(ClanRequest::GradeCounts).Bytes();
    case ClanQueryKind::Member: return BeginRequest(ClanRequest::MemberDetails).D(query.unit).S(query.name).Bytes();
    case ClanQueryKind::MemberPower: return BeginRequest(ClanRequest::MemberPower).D(query.unit).S(query.name).Bytes();
    case ClanQueryKind::RankPower: return BeginRequest(ClanRequest::RankPrivileges).D(query.rank).D(0).Bytes();
  }
  throw InvalidOperationError("Clan query kind");
}

ClanReview ClanManagementRequests::Invite(const Store& store, std::int32_t targetId, std::int32_t unit) {
  CheckPermission(store, ClanPrivilege::Invite);
  const WorldEntity* target = store.World().Find(targetId);
  Check(target && targetId > 0 && !target->isNpc && targetId != store.World().PlayerId() && !IsBlank(target->name),
        L::N("Выбери видимого игрока."));
  // A target whose membership is unknown passes; only a known clan refuses the invitation.
  Check(!target->clanMembershipKnown || target->clanId == 0, L::N("Игрок уже состоит в клане."));
  const Snapshot<Clan>* into = store.Social().ClanUnits()->Find(unit);
  // The unit must also belong to the clan that the player's rights were given for.
  Check(Store::IsUnit(unit) && into && (*into)->id == store.Authority()->clanId,
        L::N("Подразделение клана не получено."));
  return {.kind = ClanMutation::Invite,
          .description = L::F("Пригласить «{0}» в «{1}»?", target->name, (*into)->name),
          .name = target->name,
          .targetId = targetId,
          .unit = unit,
          .epoch = store.Epoch()};
}

ClanReview ClanManagementRequests::Leave(const Store& store) {
  store.Require();
  Check(!store.Leads(), L::N("Лидер не может выйти из клана."));
  return {.kind = ClanMutation::Leave,
          .description = L::T("Выйти из клана? Выход может ограничить повторное вступление."),
          .epoch = store.Epoch()};
}

ClanReview ClanManagementRequests::Expel(const Store& store, std::string_view name) {
  CheckPermission(store, ClanPrivilege::Dismiss);
  const ClanMember& member = ManagedMember(store, name);
  // ManagedMember lets a player without the lead through under his own name, so that case is
  // refused here.
  Check(!EqualsNoCase(member.name, store.World().Player()->name),
        L::N("Нельзя исключить себя. Используй выход из клана."));
  return {.kind = ClanMutation::Expel,
          .description = L::F("Исключить «{0}» из клана? Участник потеряет членство; возможны ограничения вступления и "
                              "набора.",
                              member.name),
          .name = member.name,
          .targetId = member.objectId,
          .epoch = store.Epoch()};
}

ClanReview ClanManagementRequests::MemberRank(const Store& store, std::string_view name, std::int32_t rank) {
  CheckPermission(store, ClanPrivilege::ManageRanks);
  const ClanMember& member = ManagedMember(store, name);
  // The old rank comes from the member details, so they must be current and about this very
  // member. MemberIsCurrent comes first because it also guarantees that Member() holds a value.
  Check(store.MemberIsCurrent() && EqualsNoCase(store.Member()->name, name) &&
            store.Member()->unit != ClanUnitNumber::Academy && Between(rank, 1, Store::Ranks),
        L::N("Сначала получи сведения об участнике. Ранг академии этим действием не меняется."));
  const std::int32_t before = store.Member()->rank;
  Check(rank != before, L::N("Ранг не изменился."));
  return {.kind = ClanMutation::MemberRank,
          .description = L::F("Изменить ранг «{0}»: {1} → {2}? Изменятся права участника.", member.name, before, rank),
          .name = member.name,
          .targetId = member.objectId,
          .rank = rank,
          .before = before,
          .epoch = store.Epoch()};
}

ClanReview ClanManagementRequests::RankPrivileges(const Store& store, std::int32_t rank, std::int32_t privileges) {
  store.Require();
  Check(store.Leads(), L::N("Права рангов меняет только лидер клана."));
  // The old rights must have been received, because the checks below and Confirm compare against
  // them.
  const auto known = store.RankPrivileges().find(rank);
  Check(known != store.RankPrivileges().end(), L::N("Сначала получи права ранга от сервера."));
  const std::int32_t before = known->second;
  // Looks at old and new rights together, so a change that would merely drop an unsupported right
  // is refused too.
  Check(((privileges | before) & ClanPrivilege::Unsupported) == 0,
        L::N("Есть неподдерживаемые права; изменение недоступно."));
  // The mask leaves only the bits outside the academy's set; a single one is enough to refuse.
  Check(rank != Store::AcademyRank || (privileges & ~AcademyPrivileges) == 0,
        L::N("Для академии доступны только разрешённые сервером права."));
  Check(privileges != before, L::N("Права не изменились."));
  return {.kind = ClanMutation::RankPrivileges,
          .description = L::F("Изменить права участников ранга {0}? Лидер клана сохраняет полные права.", rank),
          .rank = rank,
          .before = before,
          .privileges = privileges,
          .epoch = store.Epoch()};
}

Bytes ClanManagementRequests::Confirm(const Store& store, const ClanReview& review) {
  store.Require();
  // Comes first, so a review from an earlier epoch is refused before its values are used.
  Check(review.epoch == store.Epoch(), L::N("Сведения клана изменились. Проверь действие заново."));
  switch (review.kind) {
    case ClanMutation::Invite:
      // The request carries only the id, so the name shows whether that id still stands for the
      // player in the question.
      Check(Invite(store, review.targetId, review.unit).name == review.name, L::N("Цель приглашения изменилась."));
      return BeginRequest(ClanRequest::Invite).D(review.targetId).D(review.unit).Bytes();
    // Called only for its checks; the returned review is not needed.
    case ClanMutation::Leave: Leave(store); return BeginRequest(ClanRequest::Leave).Bytes();
    case ClanMutation::Expel:
      // The request carries only the name, so here the id guards against another member who now
      // has it.
      Check(SamePerson(Expel(store, review.name), review), L::N("Участник изменился."));
      return BeginRequest(ClanRequest::Expel).S(review.name).Bytes();
    case ClanMutation::MemberRank: {
      const ClanReview now = MemberRank(store, review.name, review.rank);
      // If the question said 5 → 6 and the member has since moved to rank 4, before is 4 instead
      // of 5 and the change is refused.
      Check(now.before == review.before && SamePerson(now, review), L::N("Участник или его ранг изменились."));
      return BeginRequest(ClanRequest::MemberRank).S(review.name).D(review.rank).Bytes();
    }
    case ClanMutation::RankPrivileges:
      // The new rights replace the old ones as a whole, so they are sent only if the old value is
      // the one reviewed.
      Check(RankPrivileges(store, review.rank, review.privileges).before == review.before,
            L::N("Права ранга изменились."));
      return BeginRequest(ClanRequest::RankPrivileges).D(review.rank).D(ChangePrivileges).D(review.privileges).Bytes();
  }
  throw InvalidOperationError(L::T("Неизвестное действие с кланом."));
}

}  // namespace orvessa
