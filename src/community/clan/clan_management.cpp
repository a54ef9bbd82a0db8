/*
 * Runs one request about ranks or members at a time and keeps its notice. Review prepares a
 * change, Confirm sends it, and Query fetches data. Both coroutines remember the store's epoch:
 * after a reset they leave the fields alone, since Forget has already handed these to the new
 * epoch.
 */
#include "community/clan/clan_management.h"

#include "community/clan/clan_senders.h"
#include "protocol/localization.h"

namespace orvessa {

bool ClanManagement::Apply(const WorldPacket& packet) {
  const std::int64_t before = store.Revision();
  if (!store.Apply(packet.bytes)) return false;
  if (store.Revision() != before) notice = L::T("Получены сведения от сервера.");
  return true;
}

void ClanManagement::Observe() {
  store.Bind();
  if (epoch != store.Epoch()) Forget();
  if (store.ObserveTimeout(Now())) notice = L::T("Сервер пока не ответил. Запрос можно повторить.");
}

void ClanManagement::Forget() {
  epoch = store.Epoch();
  review.reset();
  sending = false;
  notice.clear();
}

void ClanManagement::ResetView() {
  store.ResetData();
  Forget();
}

void ClanManagement::Reset() {
  store.Reset();
  Forget();
}

std::string ClanManagement::Notice() const {
  if (sending) return L::T("Отправляем запрос…");
  return store.Pending() ? L::T("Получаем сведения от сервера…") : notice;
}

void ClanManagement::Key(ViewKey& key) const {
  // The counter tells one review from the next: dropping review 1 and preparing another gives 1,
  // 0, 2.
  key.Add(store.Revision(), sending, notice, review ? reviews : 0, Online());
}

Task<> ClanManagement::Query(ClanQueryKind kind, std::string name, std::int32_t rank) {
  if (!CanSend()) co_return;
  const Snapshot<ClanQuery> query = store.Begin(kind, name, rank, Now());
  const std::int64_t before = store.Epoch();
  sending = true;
  notice.clear();
  const auto failure = co_await FailureOf([&] { return senders::QueryClanManagement(Session(), store, query); });
  // Comes before the epoch check, so that a failed query is withdrawn even after a reset.
  if (failure) store.Cancel(query);
  if (before != store.Epoch()) co_return;  // the view was reset meanwhile
  sending = false;
  if (failure) notice = *failure;
}

void ClanManagement::Review(const std::function<ClanReview()>& prepare) {
  // Dropped first, so a refusal leaves no older review to confirm.
  review.reset();
  notice.clear();
  try {
    review = prepare();
    ++reviews;
  } catch (const InvalidOperationError& refusal) {
    notice = refusal.Message();
  }
}

Task<> ClanManagement::Confirm() {
  if (!CanSend() || !review) co_return;
  // A copy, because `review` can be dropped or reset during the wait.
  const ClanReview confirmed = *review;
  const std::int64_t before = store.Epoch();
  sending = true;
  const auto failure = co_await FailureOf([&] { return senders::ConfirmClanManagement(Session(), store, confirmed); });
  if (before != store.Epoch()) co_return;
  // Must come before the queries below, as Query returns at once while `sending` is set.
  sending = false;
  review.reset();
  notice = failure.value_or(
      L::T("Запрос отправлен. Изменения появятся после ответа сервера; права ранга можно запросить заново."));
  if (failure) co_return;
  // The next change is compared with what the server has now.
  if (confirmed.kind == ClanMutation::RankPrivileges) co_await Query(ClanQueryKind::RankPower, {}, confirmed.rank);
  if (confirmed.kind == ClanMutation::MemberRank) co_await Query(ClanQueryKind::Member, confirmed.name);
}

}  // namespace orvessa
