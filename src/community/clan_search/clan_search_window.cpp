/*
 * Runs the clan search window: it sends requests, matches the answers to the action being waited
 * for, and ends waits that stay silent. Requests the player starts go through Track with an
 * action, while background ones go through Quietly. Apply hands a packet to the store first and
 * then lets the handlers read the result from there. Some questions are only noted as flags, which
 * Observe sends in a later frame. Several outcomes have no answer of their own and are inferred
 * from a list, the clan id or a timeout.
 */
#include "community/clan_search/clan_search_window.h"

#include <algorithm>

#include "community/clan_search/clan_search_senders.h"
#include "protocol/localization.h"
#include "windows/shared/message_texts.h"

namespace orvessa {

using Status = ClanRecruitStore::Status;

void ClanSearchWindow::OpenAt(Tab next) {
  // Must be set before the window opens, because Open reads it and puts it back to the clans tab.
  // A later plain opening therefore starts there.
  startTab = next;
  slot.Open(GameWindowKind::ClanSearch);
}

void ClanSearchWindow::Open() {
  EndWait("");
  press = {ConfirmSeconds};
  advertLoaded = false;
  tab = std::exchange(startTab, Tab::Clans);
  if (!Available(tab)) tab = Tab::Clans;
  if (!Online()) return;
  Quietly([this] { return senders::RequestClanRecruitStatus(Session()); }).Detach();
  SearchClans(1).Detach();
  Enter(tab);
}

// Drops everything that belongs to one character, including the noted questions, so that nothing
// is asked or shown for the next one.
void ClanSearchWindow::Reset() {
  store.Reset();
  EndWait("");
  press = {ConfirmSeconds};
  askApplied = askAdvert = askApplicants = advertLoaded = false;
  appliedAskedAt.reset();
  waiting.reset();
  selectedClan = selectedApplicant = 0;
}

bool ClanSearchWindow::Available(Tab which) const {
  switch (which) {
    case Tab::Clans: return true;
    case Tab::Status: return ClanId() == 0;
    case Tab::Advert: return Allows(ClanPrivilege::ManageRanks);
    // Covers the applicants and the waiters, which both need the right to invite.
    default: return Allows(ClanPrivilege::Invite);
  }
}

void ClanSearchWindow::Enter(Tab next) {
  tab = next;
  press = {ConfirmSeconds};
  if (!Online() || !Available(tab)) return;
  switch (tab) {
    case Tab::Clans: break;
    // Only notes the question. Observe sends it and starts the clock for the answer at the same
    // moment.
    case Tab::Status: askApplied = true; break;
    case Tab::Advert:
      advertLoaded = false;
      askAdvert = true;
      break;
    case Tab::Applicants:
      store.ClearAlarm();
      AskApplicants().Detach();
      break;
    case Tab::Waiters:
      // A list that is already held is kept, so coming back to the tab does not repeat the search.
      if (!store.Waiters()) SearchWaiters().Detach();
      break;
  }
}

// ---- Each frame

void ClanSearchWindow::Observe() {
  if (!IsOpen() || !Online()) return;
  const std::int32_t clan = ClanId();
  if (std::exchange(askApplied, false)) {
    appliedAskedAt = Now();
    Quietly([this] { return senders::RequestOwnClanApplication(Session()); }).Detach();
  }
  // The clan is tested first, so the flag survives until the clan id is known and the question is
  // not lost.
  if (clan >= 1 && std::exchange(askAdvert, false))
    Quietly([this, clan] { return senders::RequestClanRecruitDetail(Session(), clan); }).Detach();
  if (clan >= 1 && std::exchange(askApplicants, false)) {
    store.ClearAlarm();
    Quietly([this, clan] { return senders::RequestClanApplicants(Session(), clan); }).Detach();
  }
  if (appliedAskedAt && Now() - *appliedAskedAt > AppliedSeconds) {
    appliedAskedAt.reset();
    // The server has an entry of the character that is not an application, so it must be on the waiting list.
    if (clan == 0 && store.ApplyStatus() == Status::StatusWaiting && !store.Application()) waiting = true;
    // The status answer had already confirmed the application, so the wait ends with the text
    // StatusArrived left in notice.
    if (Waits(Action::Apply)) EndWait(notice);
  }
  // A direct entry is recognised by the clan id and not by a packet. It stands before the overdue
  // test, so success in the same frame is not reported as failure.
  if (Waits(Action::OpenJoin) && clan >= 1) {
    store.ForgetApplication();
    EndWait(L::T("Персонаж вступил в клан."));
  }
  if (wait.Overdue(Now())) EndWait(SilentEnd());
}

// Chooses the text for a wait that ran out. For an invitation silence is the normal course, so its
// text does not speak of failure.
std::string ClanSearchWindow::SilentEnd() const {
  switch (wait.current) {
    case Action::Apply:
      return L::F("Заявку подать не удалось. После выхода из списков подать заявку можно через {0} мин.", LockMinutes);
    case Action::OpenJoin:
      return L::T("Вступить не удалось: в клане нет мест, действует штраф на вступление или набор закрыт.");
    case Action::Answer:
      return L::T("Сервер не изменил список. Принять можно только персонажа, который сейчас в игре.");
    case Action::Invite: return L::T("Приглашение отправлено, если персонаж в игре. Он должен его принять.");
    default: return L::T("Сервер не ответил. Проверьте права в клане и повторите позже.");
  }
}

// ---- Answers

bool ClanSearchWindow::Apply(const WorldPacket& packet) {
  // The store comes first because the handlers below read the new state from it. A packet it does
  // not take is left to others.
  if (!store.Apply(packet.bytes)) return false;
  switch (PacketKey(packet.bytes)) {
    case ClanRecruitOpcode::ApplyInfo: StatusArrived(); break;
    case ClanRecruitOpcode::Applied:
      appliedAskedAt.reset();
      if (Waits(Action::Apply)) EndWait(L::T("Заявка отправлена. Лидер клана увидит её в списке заявок."));
      break;
    case ClanRecruitOpcode::WaitingList: ApplicantsArrived(); break;
    // Asks again only while the list is on screen. The |= keeps a question that is already noted.
    case ClanRecruitOpcode::Alarm: askApplicants |= IsOpen() && tab == Tab::Applicants; break;
    case ClanRecruitOpcode::BoardSearch:
    case ClanRecruitOpcode::DraftSearch: EndWait(notice); break;
  }
  return true;
}

// The outcome of an answer is read from the new list. If player 7 was rejected and 7 is gone, it
// worked; if 7 is still listed, it failed.
void ClanSearchWindow::ApplicantsArrived() {
  if (!Waits(Action::Answer)) return EndWait(notice);
  const bool listed = std::ranges::count(*store.Applicants(), answered, &ClanRecruitPlayer::playerId) > 0;
  if (!listed) return EndWait("");
  EndWait(accepted ? L::T("Персонаж не вступил: принять можно только того, кто сейчас в игре и может вступить.")
                   : L::T("Заявка не отклонена."));
}

void ClanSearchWindow::StatusArrived() {
  const bool held = store.ApplyStatus() == Status::StatusWaiting;
  const std::int32_t clan = ClanId();
  // The status does not say which request it belongs to, so its meaning depends on the action
  // being waited for.
  switch (wait.current) {
    case Action::Apply:
      if (!held)
        return EndWait(
            L::F("Заявку подать не удалось. После выхода из списка ожидания подать заявку можно через {0} "
                 "мин.",
                 LockMinutes));
      askApplied = true;  // the wait continues until the application is known
      applyMessage.clear();
      notice = L::T("Заявка отправлена. Лидер клана увидит её в списке заявок.");
      break;
    case Action::JoinWaiting:
      waiting = held;
      return EndWait(
          held ? L::T("Персонаж в списке ожидания: кланы видят его и могут пригласить.")
               : L::F("Встать в список не удалось. Повторить можно через {0} мин. после выхода из него.", LockMinutes));
    case Action::LeaveWaiting:
      waiting = false;
      return EndWait(L::F("Персонаж убран из списка ожидания. Вернуться в список можно через {0} мин.", LockMinutes));
    case Action::AdvertSave: askAdvert |= clan >= 1; return EndWait(L::T("Объявление сохранено."));
    case Action::AdvertRemove:
      store.ForgetDetail(clan);
      return EndWait(L::F("Объявление снято. Разместить его снова можно через {0} мин.", LockMinutes));
    default:
      if (clan != 0) break;
      // This status can mean an application or a place on the waiting list, so the application is
      // asked for to tell them apart.
      askApplied |= held;
      if (store.ApplyStatus() == Status::StatusNone) waiting = false;
  }
}

void ClanSearchWindow::ServerMessage(const SystemMessage& message) {
  // Searches and list requests end with their own packets, so a server message does not end their
  // wait.
  if (!IsOpen() || !wait.Pending() || Waits(Action::List) || Waits(Action::Search) || !CanAnswer(message)) return;
  if (std::string text = slot.messages.PlainMessageText(message); !text.empty()) EndWait(std::move(text));
}

// ---- Requests

Task<> ClanSearchWindow::SearchClans(std::int32_t page) {
  return Track(Action::Search, [this, page] {
    filter.query = query;
    return senders::SearchRecruitingClans(Session(), filter, page);
  });
}

Task<> ClanSearchWindow::AskApplicants() {
  return Track(Action::List, [this] { return senders::RequestClanApplicants(Session(), ClanId()); });
}

Task<> ClanSearchWindow::SelectClan(std::int32_t clanId) {
  // A second tap on the same clan changes nothing. For another one the armed button is released,
  // so its confirmation cannot carry over.
  if (std::exchange(selectedClan, clanId) == clanId) return Task<>::Done();
  press = {ConfirmSeconds};
  if (clanId < 1 || store.FindDetail(clanId)) return Task<>::Done();
  return Quietly([this, clanId] { return senders::RequestClanRecruitDetail(Session(), clanId); });
}

Task<> ClanSearchWindow::ApplyTo(std::int32_t clanId) {
  if (ClanId() != 0) return Task<>::Done();
  return Track(Action::Apply, [this, clanId] { return senders::ApplyToClan(Session(), style, clanId, applyMessage); });
}

Task<> ClanSearchWindow::JoinOpen(std::int32_t clanId, std::int32_t recruitType) {
  if (ClanId() != 0) return Task<>::Done();
  return Track(Action::OpenJoin,
               [this, clanId, recruitType] { return senders::JoinOpenClan(Session(), clanId, recruitType); });
}

Task<> ClanSearchWindow::SetWaiting(bool join) {
  if (ClanId() != 0) return Task<>::Done();
  return Track(join ? Action::JoinWaiting : Action::LeaveWaiting,
               [this, join] { return senders::SetClanWaitingList(Session(), join, style); });
}

Task<> ClanSearchWindow::SaveAdvert(ClanAdvertAction action) {
  if (ClanId() < 1) return Task<>::Done();
  return Track(action == ClanAdvertAction::Remove ? Action::AdvertRemove : Action::AdvertSave, [this, action] {
    // The names are bound by position, so they must follow the field order of the advert's type.
    // Here style is the clan's and hides the member of that name.
    const auto& [style, type, information, details] = advert;
    return senders::SetClanRecruitAdvert(Session(), action,
                                         {style, information, details, type == ClanRecruitEntry::OpenApplication});
  });
}

Task<> ClanSearchWindow::SelectApplicant(std::int32_t playerId) {
  if (std::exchange(selectedApplicant, playerId) == playerId) return Task<>::Done();
  press = {ConfirmSeconds};
  if (playerId < 1 || ClanId() < 1 || store.FindMessage(playerId)) return Task<>::Done();
  return Quietly([this, playerId] { return senders::RequestClanApplicant(Session(), ClanId(), playerId); });
}

Task<> ClanSearchWindow::AnswerApplicant(std::int32_t playerId, bool accept) {
  if (ClanId() < 1) return Task<>::Done();
  // Stored before the request goes out, because ApplicantsArrived compares the next list with
  // them.
  answered = playerId;
  accepted = accept;
  return Track(Action::Answer, [this, playerId, accept] {
    return senders::AnswerClanApplicant(Session(), accept, playerId, ClanId());
  });
}

Task<> ClanSearchWindow::SearchWaiters() {
  // Text that is no number gives 1 or 99. Swapped limits are put in order, so 40 to 20 searches 20
  // to 40.
  draft.minimumLevel = ParseInteger<std::int32_t>(draftMinimum).value_or(1);
  draft.maximumLevel = ParseInteger<std::int32_t>(draftMaximum).value_or(99);
  if (draft.maximumLevel < draft.minimumLevel) std::swap(draft.minimumLevel, draft.maximumLevel);
  // The new list may be shorter, so the old page might not exist in it.
  waiters.page = 0;
  return Track(Action::Search, [this] {
    draft.query = draftQuery;
    return senders::SearchClanlessPlayers(Session(), draft);
  });
}

}  // namespace orvessa
