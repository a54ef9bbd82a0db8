/*
 * Connects the mail store with the session, the player's questions and the button in the menu.
 * Incoming packets go to the store through Apply. A request goes out only when the player is
 * online and the store has accepted it in one of its Begin methods; Deliver then sends it and
 * reports a failed sending. Ask records a question with the store's revision, Observe drops it
 * once that revision has changed, and ConfirmAction or ConfirmSend uses it up.
 */
#include "community/mail/mail_window.h"

#include <cmath>
#include <numbers>

#include "community/mail/mail_senders.h"
#include "runtime/text.h"
#include "ui/menu/global_menu_bar.h"

namespace orvessa {
namespace {

constexpr double BadgeSeconds = 0.05, BreathSeconds = 2.8, ShakeSeconds = 0.7;
constexpr int MostShown = 99;

// An unknown count gives "!", 99 gives "99", and 100 gives "99+".
std::string UnreadBadge(std::optional<std::int32_t> count) {
  if (!count) return "!";
  return *count > MostShown ? Concat(MostShown, '+') : Concat(*count);
}

// The sign of unread mail breathes, and shakes at the beginning of each breath.
void MoveSign(const Ref<Element>& sign, bool unread, double now) {
  // The remainder is taken in double before the conversion to float, so a large clock value does
  // not make the movement coarse. A time of 5.9 s gives 0.3 s into the breath.
  const float at = float(std::fmod(now, BreathSeconds));
  // The swing fades in a straight line from 12 at the start to 0 at 0.7 s; at 0.35 s it is at most
  // 6.
  const float shake = at < ShakeSeconds ? std::sin(28 * at) * (1 - at / float(ShakeSeconds)) * 12 : 0;
  // The size moves between 1.01 and 1.11. One full sine wave fits one breath, so there is no jump
  // when the next one begins.
  const float size = 1.06f + 0.05f * std::sin(2 * std::numbers::pi_v<float> * at / float(BreathSeconds));
  sign->Set(style::Rotate, unread ? shake : 0).Set(style::Scale, Vec2(unread ? size : 1));
}

}  // namespace

bool MailWindow::Apply(const WorldPacket& packet) {
  const std::int64_t before = store.Revision();
  if (!store.Apply(packet.bytes, Now())) return false;
  // A mark survives only while its letter is on the current board and has no attachments. Without
  // this, ids of vanished letters would stay in the count and in the deletion request.
  if (store.Revision() != before)
    std::erase_if(marked, [this](std::int32_t id) {
      const MailEntry* entry = store.Find(store.Board(), id);
      return !entry || entry->hasAttachments;
    });
  return true;
}

void MailWindow::Observe() {
  store.ObserveInventory(Bag().Revision());
  store.Observe(Now());
  // Compared after both updates above, so a question does not outlive a change that they make in
  // the store.
  if (review && review->storeRevision != store.Revision()) DropReview();
  // The outbox is fetched only while the mail window is the open one. The inbox is refreshed in
  // either case, since the unread sign in the menu depends on it.
  if (store.WantsOutboxRefresh() && slot.Window() == GameWindowKind::Mail) RequestBoard(MailBoard::Outbox).Detach();
  if (store.WantsInboxRefresh()) RefreshIndicator().Detach();
}

void MailWindow::Open() {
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
  // The player goes on with his letter. One that may have been sent keeps its text only.
  MailDraft draft = slot.client.reconnecting ? store.Draft() : MailDraft();
  // Only the three texts are carried over, and the cod falls back to its default. The draft and
  // the mutation are read before store.Reset replaces the state.
  if (store.Mutation() == MailOperation::Send) draft = {draft.recipient, draft.subject, draft.body};
  store.Reset(std::move(draft));
  paging.page = 0;
  textsOpen.reset();
  inventory.ResetScroll();
}

std::string MailWindow::Notice() const {
  // The warning about an unanswered action comes before any other notice, so that the player does
  // not send the letter twice.
  return store.MutationUncertain() ? L::T("Ответ не получен. Проверьте исходящие перед повторной отправкой.")
                                   : store.Notice();
}

// ---- Questions

void MailWindow::Ask(MailOperation action, MailBoard board, std::vector<std::int32_t> ids) {
  if (store.Busy()) return;
  // The revision recorded here is what Observe compares later.
  review = {action, board, std::move(ids), store.Revision()};
  ++changes;
}

void MailWindow::DropReview() {
  review.reset();
  ++changes;
}

// ---- Requests

template <class Sender, class... A>
Task<> MailWindow::Deliver(std::string failure, Sender sender, A... arguments) {
  // The generation is read before the wait, so that a late failure can be told apart from one of
  // the current generation. The arguments are taken by value, because the senders receive
  // references and the caller's locals may be gone by then.
  const int generation = store.Generation();
  try {
    // A sent request leaves the store waiting for the answer. A false result and an Error both end
    // in Fail.
    if (co_await sender(Session(), arguments...)) co_return;
  } catch (const Error&) {
  }
  store.Fail(generation, std::move(failure));
}

Task<> MailWindow::RequestBoard(MailBoard board) {
  // The online test stands first, so that nothing begins in the store when nothing can be sent.
  if (!Online() || !store.BeginList(board, Now())) return Task<>::Done();
  DropReview();
  // The marks and the page belong to the list that is being replaced.
  marked.clear();
  paging.page = 0;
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

Task<> MailWindow::RequestItems() {
  if (!Online() || !store.BeginItems(Now())) return Task<>::Done();
  DropReview();
  return Deliver(L::T("Не удалось запросить предметы для письма. Результат запроса пока неизвестен."),
                 senders::RequestMailItems);
}

Task<> MailWindow::OpenComposer(std::string_view recipient, std::string_view subject) {
  DropReview();
  // The items are requested only if the composer was really opened and the store does not have
  // them ready.
  return store.ShowCompose(recipient, subject) && !store.ItemsReady() ? RequestItems() : Task<>::Done();
}

Task<> MailWindow::Reply() {
  // Needs an opened letter: value() throws without one. The button for this is built only when the
  // store allows a reply.
  const MailDetails& letter = store.Details().value();
  const std::string subject = "Re: " + letter.subject;
  // The subject is cut after the prefix is added, so "Re: " counts toward the limit.
  return OpenComposer(letter.correspondent, Cut16(subject, MailCodec::MaximumSubjectLength));
}

Task<> MailWindow::RefreshIndicator() {
  // Unlike RequestBoard, this leaves the question, the marks and the page alone, because Observe
  // starts it while the player may be using the window.
  if (!Online() || !store.BeginInboxRefresh(Now())) return Task<>::Done();
  return Deliver(L::T("Не удалось обновить список непрочитанных писем."), senders::RequestMailList, MailBoard::Inbox);
}

Task<> MailWindow::ConfirmSend() {
  // Read before DropReview, which empties the question. A second confirmation then finds none and
  // sends nothing.
  const bool asked = review && Online();
  DropReview();
  if (!asked || !store.BeginSend(Now(), Bag().Ostra())) return Task<>::Done();
  return Deliver(
      L::T("Отправка не подтверждена. Письмо могло быть отправлено; дождитесь ответа или проверьте исходящие "
           "после переподключения."),
      senders::SendMail, store.Draft(), store.Payment().value(), store.Selection());
}

Task<> MailWindow::ConfirmAction() {
  // Copied before the question is dropped. Without a question the action is None and the list of
  // ids is empty.
  const Review asked = review.value_or(Review());
  DropReview();
  if (!Online() || !store.BeginAction(asked.action, asked.ids, Now(), Bag().Ostra())) return Task<>::Done();
  const std::string failure =
      L::T("Сервер пока не подтвердил действие с письмом. Повторное действие заблокировано до проверки результата.");
  // The first three actions concern a single letter and need an id in the list; BuildDetails
  // passes exactly one. Deletion takes the whole list together with its board.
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
  // The handler remembers what it showed last. It starts from "nothing unread, count unknown",
  // which matches the hidden badge above.
  auto refresh = [this, button, badge, shown = std::pair(false, std::optional<std::int32_t>())]() mutable {
    const std::pair now(store.HasUnreadMail(), store.UnreadCount());
    const bool same = std::exchange(shown, now) == now;
    // A visible sign of unread mail moves on every call. When the state changes, the sign is set
    // once more, which brings it back to rest after the last letter is read.
    if (!same || (now.first && button->IsVisible())) MoveSign(button->Find(".glyph"), now.first, Now());
    if (same) return;
    button->ToggleClass("mail-unread", now.first);
    badge->Show(now.first);
    badge->SetText(now.first ? UnreadBadge(now.second) : "");
    button->tooltip = !now.first   ? L::T("Почта")
                      : now.second ? L::F("Почта · непрочитанных: {0}", *now.second)
                                   : L::T("Почта · новое письмо");
  };
  refresh();
  // The handler is moved into the timer with its remembered state and runs about 20 times a
  // second, so the early return above spares the texts and classes.
  button->Every(BadgeSeconds, std::move(refresh));
}

}  // namespace orvessa
