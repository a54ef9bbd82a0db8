#include "community/mail/mail_window.h"

#include <algorithm>

#include "community/mail/mail_senders.h"
#include "runtime/text.h"
#include "ui/menu/global_menu_bar.h"

namespace orvessa {
namespace {

constexpr double BadgeSeconds = 0.25;
constexpr int MostShown = 99;

std::string UnreadBadge(std::optional<std::int32_t> count) {
  if (!count) return "!";
  return *count > MostShown ? Concat(MostShown, '+') : Concat(*count);
}

}  // namespace

bool MailWindow::Apply(const WorldPacket& packet) {
  const std::int64_t before = store.Revision();
  if (!store.Apply(packet.bytes, Now())) return false;
  if (store.Revision() != before)
    std::erase_if(marked, [this](std::int32_t id) {
      const MailEntry* entry = store.Find(store.Board(), id);
      return !entry || entry->hasAttachments;
    });
  return true;
}

void MailWindow::Observe() {
  // While the item list is incomplete, a missing item is not necessarily gone.
  if (!Bag().SnapshotPending()) store.ObserveInventory(Bag().Items());
  store.Observe(Now());
  if (review && !ReviewIsCurrent()) DropReview();
  if (store.WantsBoardRefresh() && slot.Window() == GameWindowKind::Mail) RequestBoard(store.Board()).Detach();
  if (store.WantsInboxRefresh()) RefreshIndicator().Detach();
}

void MailWindow::Open() {
  writer = CharacterIdentity(slot.client);
  if (store.Draft() == MailDraft() && unsent.contains(writer)) store.Reset(unsent.extract(writer).mapped());
  store.Activate();
  RequestBoard(MailBoard::Inbox).Detach();
}

void MailWindow::Close() {
  store.Close();
  DropReview();
  marked.clear();
}

void MailWindow::Reset() {
  Close();
  // Keep the letters: a lost connection must not delete any text. A letter that was being sent may have arrived.
  if (std::vector<MailDraft> letters = store.Unsent(); !letters.empty()) unsent[writer] = std::move(letters);
  store.Reset();
  paging.page = 0;
  textsOpen.reset();
  inventory.ResetScroll();
}

std::string MailWindow::Notice() const {
  if (!store.MutationUncertain()) return store.Notice();
  return store.Mutation() == MailOperation::Send
             ? L::T("Ответ не получен. Проверьте исходящие перед повторной отправкой.")
             : L::T("Ответ задерживается. Обновите список; результат отправленного действия пока неизвестен.");
}

// ---- Questions

void MailWindow::Ask(MailOperation action, MailBoard board, std::vector<std::int32_t> ids) {
  if (store.Busy()) return;
  review = {action, board, std::move(ids), store.DraftRevision()};
  ++changes;
}

// A question about one letter stays valid when other letters arrive.
bool MailWindow::ReviewIsCurrent() const {
  if (!review) return false;
  if (review->action == MailOperation::Send) return review->draftRevision == store.DraftRevision();
  return store.Busy() || store.Allows(review->action, review->ids, Bag().Ostra());
}

void MailWindow::DropReview() {
  review.reset();
  ++changes;
}

// ---- Requests

template <class Sender, class... A>
Task<> MailWindow::Deliver(std::string failure, Sender sender, A... arguments) {
  const std::int64_t generation = store.Generation();
  try {
    if (!co_await sender(Session(), arguments...)) store.Fail(generation, std::move(failure));
  } catch (const ArgumentError& refusal) {
    store.Refuse(generation, refusal.Message());
  } catch (const Error&) {
    store.Fail(generation, std::move(failure));
  }
}

Task<> MailWindow::RequestBoard(MailBoard board) {
  if (!Online() || store.Pending()) return Task<>::Done();
  DropReview();
  marked.clear();
  paging.page = 0;
  if (!store.BeginList(board, Now())) return Task<>::Done();
  return Deliver(L::T("Не удалось передать запрос списка. Переподключитесь, если ответ не придёт."),
                 senders::RequestMailList, board);
}

Task<> MailWindow::RequestDetails(std::int32_t id) {
  const MailBoard board = store.Board();
  if (!Online() || !store.BeginDetails(board, id, Now())) return Task<>::Done();
  DropReview();
  return Deliver(L::T("Не удалось передать запрос письма. Результат запроса пока неизвестен."),
                 senders::RequestMailDetails, board, id);
}

Task<> MailWindow::RequestItems(bool anew) {
  const bool there = !anew && store.ShowPicker();
  if (there || !Online() || !store.BeginItems(Now())) return Task<>::Done();
  DropReview();
  return Deliver(L::T("Не удалось запросить предметы для письма. Результат запроса пока неизвестен."),
                 senders::RequestMailItems);
}

Task<> MailWindow::OpenComposer() {
  DropReview();
  return store.ShowCompose() && !store.ItemsReady() ? RequestItems(false) : Task<>::Done();
}

void MailWindow::Reply() {
  const MailDetails& letter = store.Details().value();
  const std::string whole = "Re: " + letter.subject, subject(Cut16(whole, MailCodec::MaximumSubjectLength));
  const std::string recipient = letter.correspondent;
  if (store.ShowCompose(recipient, subject) && !store.ItemsReady()) RequestItems(false).Detach();
}

Task<> MailWindow::RefreshIndicator() {
  if (!Online() || !store.BeginInboxRefresh(Now())) return Task<>::Done();
  return Deliver(L::T("Не удалось обновить список непрочитанных писем."), senders::RequestMailList, MailBoard::Inbox);
}

Task<> MailWindow::ConfirmSend() {
  const bool current = ReviewIsCurrent() && review->action == MailOperation::Send && Online();
  DropReview();
  const MailDraft letter = store.Draft();
  const std::optional<std::int64_t> payment = store.Payment();
  const std::vector<MailSelection> items = store.Selection();
  if (!current || !payment || !store.BeginSend(Now(), Bag().Ostra())) return Task<>::Done();
  return Deliver(
      L::T("Отправка не подтверждена. Письмо могло быть отправлено; дождитесь ответа или проверьте исходящие "
           "после переподключения."),
      senders::SendMail, letter, *payment, items);
}

Task<> MailWindow::ConfirmAction() {
  const bool current = ReviewIsCurrent() && Online();
  const Review asked = review.value_or(Review());
  DropReview();
  if (!current || !store.BeginAction(asked.action, asked.ids, Now(), Bag().Ostra())) return Task<>::Done();
  const std::string failure =
      L::T("Сервер пока не подтвердил действие с письмом. Повторное действие заблокировано до проверки результата.");
  switch (asked.action) {
    case MailOperation::Receive: return Deliver(failure, senders::ReceiveMailAttachments, asked.ids.front());
    case MailOperation::Reject: return Deliver(failure, senders::RejectMailAttachments, asked.ids.front());
    case MailOperation::CancelSent: return Deliver(failure, senders::CancelSentMailAttachments, asked.ids.front());
    default: return Deliver(failure, senders::DeleteMail, asked.board, asked.ids);
  }
}

// ---- The entry of the menu

void MailWindow::BuildHud(ToolkitUI::Parent, ToolkitUI::Parent toolbar) {
  if (!toolbar) return;
  const Ref<Element> button =
      GlobalMenuBar::AddButton(toolbar, "hud-mail", "mail", L::T("Почта"), [this] { slot.Open(GameWindowKind::Mail); });
  const Ref<Label> badge = ToolkitUI::Ignored(ToolkitUI::Text(button, "", "mail-unread-count"));
  badge->SetName("hud-mail-count");
  badge->Show(false);
  auto refresh = [this, button, badge, shown = std::pair(false, std::optional<std::int32_t>())]() mutable {
    const std::pair now(store.HasUnreadMail(), store.UnreadCount());
    if (std::exchange(shown, now) == now) return;
    button->ToggleClass("mail-unread", now.first);
    badge->Show(now.first);
    badge->SetText(now.first ? UnreadBadge(now.second) : "");
    button->tooltip = !now.first   ? L::T("Почта")
                      : now.second ? L::F("Почта · непрочитанных: {0}", *now.second)
                                   : L::T("Почта · новое письмо");
  };
  refresh();
  button->Every(BadgeSeconds, std::move(refresh));
}

}  // namespace orvessa
