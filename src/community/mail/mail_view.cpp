/*
 * Draws the mail window from the state of the store: the tabs in the header, then one body chosen
 * by Build. A pending question covers the board, the letter or the composer until it is answered
 * or dropped. The buttons start a request or call Ask, and the enabled state of most of them comes
 * from the store. What the player changes here outside the store has to raise the changes counter,
 * because Key is made of that counter and the store's revision.
 */
#include "community/mail/mail_window.h"
#include "runtime/format.h"
#include "runtime/text.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// The largest 32-bit value marks a letter without a term. Any other value is taken as Unix time in
// seconds and shown as day, month, hour and minute.
std::string Expiry(std::int32_t seconds) {
  if (seconds == std::numeric_limits<std::int32_t>::max()) return L::T("Без срока");
  return FormatTime(FromUnix(seconds), "dd.MM · HH:mm");
}

// Joins the flags that are set, in this fixed order. An entry with attachments that was also
// returned gives "Вложения · возврат", and one without flags gives an empty string.
std::string Flags(const MailEntry& entry) {
  std::vector<std::string> flags;
  if (entry.hasAttachments) flags.push_back(L::T("Вложения"));
  if (entry.locked) flags.push_back(L::T("оплата при получении"));
  if (entry.returned) flags.push_back(L::T("возврат"));
  if (entry.mailType != 0) flags.push_back(L::T("системное"));
  return Join(flags, " · ");
}

// A template, because both the entries of the list and the opened letter pass through it.
std::string SubjectOf(const auto& letter) { return letter.subject.empty() ? L::T("Без темы") : letter.subject; }

MailOperation Deletion(MailBoard board) {
  return board == MailBoard::Inbox ? MailOperation::DeleteInbox : MailOperation::DeleteOutbox;
}

// The number of letters is used only in the deletion text, so three marked letters give "Удалить
// письма · 3?". Every action without a case of its own falls into that text too.
std::string Question(MailOperation action, std::size_t letters) {
  switch (action) {
    case MailOperation::Receive: return L::T("Забрать вложения?");
    case MailOperation::Reject: return L::T("Вернуть отправителю?");
    case MailOperation::CancelSent: return L::T("Отозвать вложения?");
    default: return L::F("Удалить письма · {0}?", letters);
  }
}

}  // namespace

WindowFrame MailWindow::Frame() const {
  return {.title = L::T("Почта"), .sheet = "MobileInterface/Mail", .name = "mail-service", .classes = "mail-window"};
}

void MailWindow::Build(const ToolkitWindow& window) {
  BuildTabs(window);
  // The question is tested before the view of the store. The store keeps its view meanwhile, so
  // dropping the question shows the same view again.
  if (review) {
    review->action == MailOperation::Send ? BuildSendReview(window.body) : BuildActionReview(window.body);
  } else if (store.View() == MailView::Compose) {
    BuildCompose(window.body);
  } else if (store.View() == MailView::Details) {
    BuildDetails(window.body);
  } else {
    BuildBoard(window.body);
  }
}

void MailWindow::BuildTabs(const ToolkitWindow& window) {
  // An empty count compares as less than zero, so an unknown number of unread letters leaves the
  // tab without a number, just as zero does.
  const std::optional<std::int32_t> unread = store.UnreadCount();
  const int compose = 2;
  // The first two tab positions are converted to and from MailBoard by value, so the order of the
  // titles must follow the values of that enum. Position 2 is the composer, which is a view and
  // not a board.
  const Ref<TabBar> tabs = slot.toolkit.Tabs(
      window.header,
      {Concat(L::T("Входящие"), unread > 0 ? Concat(" · ", *unread) : ""), L::T("Исходящие"), L::T("Написать")},
      store.View() == MailView::Compose ? compose : int(store.Board()),
      [this](int tab) { (tab == compose ? OpenComposer() : RequestBoard(MailBoard(tab))).Detach(); }, "mail-tabs");
  constexpr const char* Names[] = {"mail-tab-inbox", "mail-tab-outbox", "mail-tab-compose"};
  for (int i = 0; i <= compose; ++i) {
    tabs->Header(i)->SetName(Names[i]);
    tabs->Header(i)->SetEnabled(i == compose ? !store.Busy() : !store.Pending());
  }
  tabs->MoveTo(1);
}

// ---- The board

void MailWindow::BuildBoard(Parent body) {
  const MailBoard board = store.Board();
  const std::vector<MailEntry>& entries = store.Messages(board);
  const bool ready = store.BoardReady(board);
  const Ref<Element> list = ToolkitUI::Scroll(body, "mail-list");
  // Entries that are already known stay on screen while the board is not ready, and BuildEntry
  // disables them then. The loading sign is for an empty list only.
  if (!entries.empty()) {
    // The range is half open: the row at end belongs to the next page.
    const auto [first, end] = paging.Rows(int(entries.size()));
    for (int i = first; i < end; ++i) BuildEntry(list, entries[i]);
  } else if (store.Pending() && !ready) {
    ToolkitUI::Loading(list);
  } else {
    // An empty list means "no letters" only when the board is ready. Otherwise the player is told
    // to refresh it.
    ToolkitUI::EmptyState(list, ready ? L::T("Писем пока нет") : L::T("Обновите список писем"), "mail");
  }

  const Ref<Element> actions = ToolkitUI::Box(body, "row mail-actions");
  slot.toolkit.Request(actions, L::T("Обновить"), [this, board] { return RequestBoard(board); },
                       {.name = "mail-refresh", .enabled = !store.Pending()});
  if (!marked.empty()) {
    // The button gets its own copy of the ids, so the question concerns the letters counted in its
    // label, even if the marks change later.
    const std::vector<std::int32_t> ids(marked.begin(), marked.end());
    slot.toolkit.Button(actions, L::F("Удалить · {0}", ids.size()),
                        [this, board, ids] { Ask(Deletion(board), board, ids); },
                        {.name = "mail-delete-marked", .enabled = store.CanDelete(board, ids)});
  }
  ToolkitUI::Box(actions, "grow");
  Pager(slot.toolkit, actions, paging, int(entries.size()), {}, !store.Pending());
}

void MailWindow::BuildEntry(Parent list, const MailEntry& entry) {
  // An entry that is no longer current loses its unread sign, cannot be opened or marked, and
  // shows "Срок истёк" in place of its date.
  const bool current = store.IsCurrent(&entry), unread = entry.unread && current;
  const bool usable = store.BoardReady(store.Board()) && current;
  // The handlers below run after this call, so they capture the id and not the reference to the
  // entry.
  const std::int32_t id = entry.id;
  const Ref<Element> row = ToolkitUI::Box(list, "row mail-letter");
  row->SetName(Concat("mail-row-", id));
  row->ToggleClass("mail-letter-unread", unread);
  // A letter with attachments gets a glyph where the others have a check box, so it cannot be
  // marked for deletion. Apply keeps the same rule for marks that already exist.
  if (entry.hasAttachments) {
    ToolkitUI::Ignored(row->Add<ToolkitGlyph>("mail"))->AddClass("mail-letter-glyph");
  } else {
    const auto toggle = [this, id] {
      // erase returns the number of removed ids. Zero means that the letter was not marked, so it
      // is marked now.
      if (marked.erase(id) == 0) marked.insert(id);
      // The marks are not part of the store, so its revision does not show this change.
      ++changes;
    };
    slot.toolkit.Button(row, marked.contains(id) ? "✓" : "", toggle,
                        {.name = Concat("mail-check-", id),
                         .classes = "mail-check",
                         .enabled = usable && !store.Busy(),
                         .hint = L::T("Выбрать для удаления")});
  }
  const Ref<ui::Button> open = slot.toolkit.Request(
      row, "", [this, id] { return RequestDetails(id); },
      {.name = Concat("mail-open-", id), .classes = "mail-letter-open", .enabled = usable && !store.Pending()});
  const Ref<Element> text = ToolkitUI::Ignored(ToolkitUI::Box(open, "mail-letter-text"));
  ToolkitUI::Ignored(ToolkitUI::Text(text, (unread ? "● " : "") + SubjectOf(entry), "mail-letter-subject"));
  // The payment and system flags appear only beside attachments or a return. A plain system letter
  // shows its correspondent alone.
  const std::string flags = entry.hasAttachments || entry.returned ? Flags(entry) : "";
  ToolkitUI::Ignored(
      ToolkitUI::Text(text, entry.correspondent + (flags.empty() ? "" : " · " + flags), "mail-letter-sender"));
  ToolkitUI::Ignored(
      ToolkitUI::Text(open, current ? Expiry(entry.expirationSeconds) : L::T("Срок истёк"), "mail-letter-expiry"));
}

// ---- A letter

void MailWindow::BuildDetails(Parent body) {
  const std::optional<MailDetails>& details = store.Details();
  if (!details) {
    ToolkitUI::EmptyState(body, L::T("Письмо недоступно. Обновите список."), "mail");
    return;
  }
  const MailDetails& letter = *details;
  const MailBoard board = letter.board;
  const bool inbox = board == MailBoard::Inbox;
  const Ref<Element> view = ToolkitUI::Scroll(body, "mail-letter-view");
  ToolkitUI::Text(view, SubjectOf(letter), "mail-heading");
  ToolkitUI::Text(view, (inbox ? L::T("От: ") : L::T("Кому: ")) + letter.correspondent, "mail-muted");
  if (!letter.body.empty()) ToolkitUI::Text(view, letter.body, "mail-message");
  if (!letter.items.empty()) BuildAttachments(view, letter.items, CellRole::Shown, /*padded=*/false);
  if (letter.requiredOstra > 0)
    ToolkitUI::Text(view, L::F("За все вложения: {0} остр", ServiceAmount(letter.requiredOstra)), "mail-price");
  // The letter claims attachments but lists none, so the player is told to refresh it.
  if (letter.hasAttachments && letter.items.empty())
    ToolkitUI::Text(view, L::T("Вложения недоступны. Обновите письмо."), "mail-error");

  const Ref<Element> actions = ToolkitUI::Box(body, "row wrap mail-actions");
  // The helper itself is used only during this call and may capture by reference. The button's
  // handler lives longer and therefore copies the action, the board and the id.
  const auto ask = [&](std::string_view text, MailOperation action, ButtonOptions options) {
    slot.toolkit.Button(actions, text, [this, action, board, id = letter.id] { Ask(action, board, {id}); }, options);
  };
  slot.toolkit.Button(actions, L::T("Назад"), [this] { store.ShowBoard(); },
                      {.name = "mail-back", .enabled = !store.Pending()});
  if (store.CanReply())
    slot.toolkit.Request(actions, L::T("Ответить"), [this] { return Reply(); }, {.name = "mail-reply"});
  // The return ends the row of buttons here. Deletion is offered only for a letter without
  // attachments, and such a letter gets none of the buttons below.
  if (!letter.hasAttachments)
    return ask(L::T("Удалить"), Deletion(board),
               {.name = "mail-delete", .enabled = store.CanDelete(board, {letter.id})});
  // A sent letter that still has attachments offers their recall and nothing further. The code
  // below deals with the inbox only.
  if (!inbox)
    return ask(L::T("Отозвать"), MailOperation::CancelSent, {.name = "mail-recall", .enabled = store.CanCancelSent()});
  const bool receivable = store.CanReceive(Bag().Ostra());
  // A letter with a price asks before it takes the player's money. With a price of 0 the
  // attachments are requested at once.
  if (letter.requiredOstra > 0) {
    ask(L::T("Оплатить и забрать"), MailOperation::Receive,
        {.name = "mail-pay", .kind = ButtonKind::Primary, .enabled = receivable});
  } else {
    // Ask and ConfirmAction run in the same click, so the free case uses the path of a confirmed
    // question without showing one.
    const auto take = [this, board, id = letter.id] {
      Ask(MailOperation::Receive, board, {id});
      return ConfirmAction();
    };
    slot.toolkit.Request(actions, L::T("Забрать предметы"), take,
                         {.name = "mail-take", .kind = ButtonKind::Primary, .enabled = receivable});
  }
  if (store.CanReject()) ask(L::T("Вернуть"), MailOperation::Reject, {.name = "mail-reject"});
}

void MailWindow::BuildActionReview(Parent body) {
  const Ref<Element> view = ToolkitUI::Scroll(body, "mail-letter-view");
  const MailOperation action = review->action;
  ToolkitUI::Text(view, Question(action, review->ids.size()), "mail-heading");
  // Deletion can concern letters marked in the list, so the details held by the store are shown
  // only for the actions on attachments.
  const bool aboutItems = action != MailOperation::DeleteInbox && action != MailOperation::DeleteOutbox;
  if (const std::optional<MailDetails>& letter = store.Details(); letter && aboutItems) {
    BuildAttachments(view, letter->items, CellRole::Shown, /*padded=*/false);
    if (action == MailOperation::Receive && letter->requiredOstra > 0)
      ToolkitUI::Text(view, L::F("К оплате: {0} остр", ServiceAmount(letter->requiredOstra)), "mail-price");
  }
  const Ref<Element> actions = ToolkitUI::Box(body, "row mail-actions");
  ToolkitUI::Box(actions, "grow");  // the question was opened at the left end
  // Going back drops the question alone. The back key presses this same button.
  PressOnBack(slot.toolkit.Button(actions, L::T("Назад"), [this] { DropReview(); },
                                  {.name = "mail-review-back", .enabled = !store.Pending()}));
  slot.toolkit.Request(actions, L::T("Подтвердить"), [this] { return ConfirmAction(); },
                       {.name = "mail-confirm", .kind = ButtonKind::Confirm, .enabled = !store.Busy()});
}

}  // namespace orvessa
