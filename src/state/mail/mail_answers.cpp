/*
 * Brings what the server says about mail, and the passing of time, into the state of MailStore.
 * Apply decodes a packet, moves the clock on and passes the packet to the handler of its kind. A
 * read ends with its answer. A change of letters ends with a packet of changes, with the answer to
 * a sent letter, or with a new list in which Reconcile finds the outcome. A read that timed out is
 * entered in `blockedUntil`, and its late answer lifts the block instead of being shown.
 * `revision` grows when the state changes, so that a reader can tell it from what he saw before.
 */
#include <algorithm>
#include <cmath>

#include "state/kept_entries.h"
#include "state/mail/mail_store.h"
#include "state/messages/message_ids.h"

namespace orvessa {
namespace {

// ServerMessage looks the answer up here by its message ID. A message that is not in the table
// leaves the waiting operation as it is.
constexpr CodedText Refusals[] = {
    {2966, L::N("Для оплаты при получении нужны вложения.")},
    {2968, L::N("Исходящие заполнены.")},
    {2969, L::N("Слишком частая отправка. Подождите перед новой попыткой.")},
    {2970, L::N("В бою нельзя перемещать почтовые вложения.")},
    {2971, L::N("Завершите обмен предметами перед действием с почтой.")},
    {2972, L::N("Закройте личную лавку перед действием с почтой.")},
    {2974, L::N("Сервер не разрешил отправку выбранных предметов.")},
    {MessageId::NotEnoughForPostage, L::N("Недостаточно остры для почтового сбора.")},
    {2977, L::N("Завершите обмен предметами перед действием с почтой.")},
    {2978, L::N("Закройте личную лавку перед действием с почтой.")},
    {MessageId::NotEnoughForParcel, L::N("Недостаточно остры для оплаты при получении.")},
    {2981, L::N("Недостаточно места или допустимого веса в инвентаре.")},
    {MessageId::RecipientNotFound, L::N("Получатель не найден.")},
    {3019, L::N("Нельзя отправить письмо самому себе.")},
    {3020, L::N("Проверьте сумму оплаты при получении.")},
    {3074, L::N("Проверьте имя получателя.")},
    {3075, L::N("Слишком длинная тема письма.")},
    {3076, L::N("Слишком длинный текст письма.")},
    {3077, L::N("Почта получателя заполнена.")},
};

// Returns the change of a letter by which the server confirms the operation.
std::optional<std::int32_t> ExpectedState(MailOperation mutation) {
  switch (mutation) {
    case MailOperation::DeleteInbox:
    case MailOperation::DeleteOutbox:
    case MailOperation::CancelSent: return MailChange::Gone;
    case MailOperation::Reject: return MailChange::Rejected;
    // Sending and receiving have no such state: ApplySent ends the one, and a new inbox list,
    // through Reconcile, the other.
    default: return std::nullopt;
  }
}

}  // namespace

// Returns false, with nothing changed, for a packet that is not about mail.
bool MailStore::Apply(ByteSpan packet, double now) {
  std::optional<MailPacket> mail = MailCodec::TryDecode(packet);
  if (!mail) return false;
  // Checked before anything changes. The second part is accepted only after a first part with the
  // same number: without one, `announcedItems` is empty and differs even from a count of 0.
  if (mail->kind == MailEvent::Items && mail->part == 2 && Operation() == MailOperation::Items)
    Demand(announcedItems == mail->count, "Post item total changed or header missing");
  AdvanceClock(now);
  switch (mail->kind) {
    case MailEvent::Inbox:
    case MailEvent::Outbox: ApplyBoard(std::move(*mail), now); break;
    case MailEvent::ReceivedDetails:
    case MailEvent::SentDetails: ApplyDetails(std::move(*mail)); break;
    case MailEvent::Items: ApplyItems(std::move(*mail)); break;
    case MailEvent::Fee: ApplyFee(); break;
    case MailEvent::Sent: ApplySent(mail->success); break;
    case MailEvent::Arrived: ApplyArrival(mail->success); break;
    case MailEvent::Unread: ApplyUnread(mail->count); break;
    case MailEvent::Changed: ApplyChanges(*mail); break;
  }
  return true;
}

// ---- Answers to requests

bool MailStore::WasLate(MailOperation read, std::int32_t id) {
  // An entry stands here from the failure of a read until its answer comes or Observe drops it.
  // Its key has the letter's ID for details and 0 for other reads, as Fail writes it. The caller
  // must throw the answer away when this returns true.
  if (blockedUntil.erase({read, id}) == 0) return false;
  ++revision;
  return true;
}

// Takes a list that was asked for and, for the inbox, also one that arrives unasked while the
// receiving of attachments has no known outcome: that list is the only sign of its success.
void MailStore::ApplyBoard(MailPacket mail, double now) {
  const bool inbox = mail.board == MailBoard::Inbox;
  const MailOperation read = inbox ? MailOperation::Inbox : MailOperation::Outbox;
  if (WasLate(read)) {
    notice = L::T("Поздний ответ получен. Обновите нужный список ещё раз.");
    return;
  }
  const bool solicited = Operation() == read;
  if (!solicited && !(inbox && Mutation() == MailOperation::Receive)) return;

  if (inbox) {
    // The server may still list a letter that it has already reported as gone, so such rows are
    // dropped. The IDs are collected before that, or each hidden letter would look unlisted and be
    // forgotten at once. With 7 removed, the list {9, 7} shows 9 and keeps 7 in mind; the next
    // list {9} lets 7 go.
    std::set<std::int32_t> listed;
    for (const MailEntry& entry : mail.entries) listed.insert(entry.id);
    std::erase_if(mail.entries, [this](const MailEntry& entry) { return removedInboxIds.contains(entry.id); });
    std::erase_if(removedInboxIds, [&listed](std::int32_t id) { return !listed.contains(id); });
    feesKnown = true;
    messageFee = mail.messageFee;
    slotFee = mail.slotFee;
    // A notice that came while the list was on its way may not be reflected in it. If the counter
    // was 4 at the request and is 5 now, the list is shown, but another refresh is wanted.
    inboxUnreadCurrent = !solicited || inboxNotices == requestedInboxNotices;
    refreshInbox |= !inboxUnreadCurrent;
  }
  std::ranges::sort(mail.entries, std::greater(), &MailEntry::id);
  Of(mail.board) = {std::move(mail.entries), true};
  // AdvanceClock counts on from this pair. It has to be set before CountUnread, which leaves out
  // expired letters by `serverTime`.
  clockSetAt = now;
  clockSeconds = serverTime = mail.serverTime;
  CountUnread();
  if (solicited) {
    operation.End();
    // A refresh in the background leaves the notice on the screen alone.
    if (!std::exchange(passiveInbox, false)) notice.clear();
  }
  // Comes last because it searches the list stored above, and its own notice must not be cleared.
  Reconcile(mail.board);
  ++revision;
}

void MailStore::ApplyDetails(MailPacket mail) {
  const MailOperation read =
      mail.board == MailBoard::Inbox ? MailOperation::ReceivedDetails : MailOperation::SentDetails;
  // WasLate stands first, since it also lifts the block. An answer about a letter other than the
  // requested one is ignored, and the request goes on waiting.
  if (WasLate(read, mail.details.id) || Operation() != read || mail.details.id != requestedDetail) return;
  operation.End();
  details = std::move(mail.details);
  notice.clear();
  // If the window was closed in the meantime, the letter is stored but does not count as opened.
  detailReady = active;
  if (active) view = MailView::Details;
  ++revision;
}

// Part 1 only announces the count; part 2 brings the items and ends the operation.
void MailStore::ApplyItems(MailPacket mail) {
  const bool last = mail.part == 2;
  if (IsBlocked(MailOperation::Items)) {
    // Both parts of a late answer are dropped, but only the last lifts the block. Otherwise a new
    // request could begin between them and meet the second part of the old answer.
    if (last) WasLate(MailOperation::Items);
    return;
  }
  if (Operation() != MailOperation::Items) return;
  if (!last) {
    announcedItems = mail.count;
    return;
  }
  available = std::move(mail.items);
  // What is left of the letter's items stays chosen: nobody means to pay for an empty letter.
  std::map<std::int32_t, std::int64_t> left;
  // An item that is no longer offered falls out of the choice, and a count shrinks to what there
  // is: 10 chosen with 4 left becomes 4.
  for (const InventoryItem& item : available) {
    if (const auto chosen = draft.items.find(item.objectId); chosen != draft.items.end())
      left[item.objectId] = std::min(chosen->second, item.count);
  }
  draft.items = std::move(left);
  announcedItems.reset();
  operation.End();
  // A list that was loading while the bag changed may already be outdated, so it is kept but
  // cannot be chosen from until it is loaded again.
  itemsReady = active && !inventoryChangedWhileLoading;
  notice = itemsReady ? "" : L::T("Инвентарь изменился. Обновите список предметов.");
  ++revision;
}

void MailStore::ApplyFee() {
  if (WasLate(MailOperation::Fee) || Operation() != MailOperation::Fee) return;
  operation.End();
  // BeginFee requires `itemsReady`, so if it is false here, the items became outdated after the
  // question was asked.
  notice = itemsReady ? "" : L::T("Состав вложений изменился. Запросите оценку заново.");
  ++revision;
}

// ---- Changes of letters

void MailStore::EndMutation() {
  // A list may be loading while an older change is still uncertain. Only a running change is ended
  // here, so that such a read keeps waiting for its answer.
  if (IsMutation(Operation())) operation.End();
  uncertain = MailOperation::None;
}

void MailStore::ApplySent(bool success) {
  if (Mutation() != MailOperation::Send) return;
  EndMutation();
  // Done for a failure too: the outbox and the sendable items must be loaded again before they are
  // used.
  Of(MailBoard::Outbox).ready = itemsReady = false;
  ++revision;
  if (!success) {
    notice = L::T("Сервер не отправил письмо. Черновик сохранён; обновите предметы перед новой попыткой.");
    return;
  }
  notice = L::T("Сервер подтвердил отправку письма.");
  draft = {};
  // The view moves to the outbox only if the user is still at the letter. `refreshOutbox` then
  // makes WantsOutboxRefresh ask for the list.
  if (!active || view != MailView::Compose) return;
  refreshOutbox = true;
  board = MailBoard::Outbox;
  view = MailView::Board;
}

void MailStore::ApplyChanges(const MailPacket& mail) {
  const bool inbox = mail.board == MailBoard::Inbox;
  Demand(removedInboxIds.size() <= MostSmallEntries, "More deleted letters than are ever kept");
  const MailOperation mutation = Mutation();
  std::vector<MailEntry>& entries = Of(mail.board).entries;
  for (const MailChange& change : mail.changes) {
    // A rejected letter leaves its board just like a deleted one.
    const bool gone = change.state != MailChange::Read;
    if (inbox && gone) removedInboxIds.insert(change.id);
    const auto entry = std::ranges::find(entries, change.id, &MailEntry::id);
    // The unread count cannot be corrected from the rows if the letter is not among them or the
    // rows are already outdated, so a new list is wanted.
    if (inbox && (entry == entries.end() || !inboxUnreadCurrent)) InboxIsStale();
    if (entry != entries.end()) {
      if (gone) {
        entries.erase(entry);
      } else {
        entry->unread = false;
      }
    }
    // An empty expected state equals no change, so nothing is ticked off for sending or receiving.
    // After deleting {5, 8}, the change of 5 leaves {8}, and the change of 8 completes the action.
    if (mail.board == actionBoard && ExpectedState(mutation) == change.state) expectedIds.erase(change.id);
    if (gone && details && details->board == mail.board && details->id == change.id) {
      details.reset();
      detailReady = false;
      if (active && view == MailView::Details) view = MailView::Board;
    }
  }
  if (inbox) CountUnread();
  // The first condition matters: without a pending change `expectedIds` may be empty as well, and
  // any packet of changes would be reported as a success.
  if (ExpectedState(mutation) && expectedIds.empty()) CompleteAction(L::T("Сервер подтвердил изменение письма."));
  ++revision;
}

// Looks in a new list for the outcome of a change that had no answer.
void MailStore::Reconcile(MailBoard which) {
  const MailOperation mutation = Mutation();
  // A letter being sent has no ID yet by which a list could show it.
  if (mutation == MailOperation::None || mutation == MailOperation::Send || which != actionBoard) return;
  const bool receiving = mutation == MailOperation::Receive;
  // Each letter must be missing from the list or, when receiving, have lost its attachments. If
  // one of two deleted letters is still listed, the action stays open.
  const bool done = std::ranges::all_of(expectedIds, [&](std::int32_t id) {
    const MailEntry* entry = Find(which, id);
    return !entry || (receiving && !entry->hasAttachments);
  });
  if (!done) return;
  CompleteAction(receiving ? L::T("Сервер обновил письмо: вложения больше не находятся в письме. Проверьте инвентарь.")
                           : L::T("Сервер обновил список: выбранных писем в нём больше нет."));
}

void MailStore::CompleteAction(std::string text) {
  EndMutation();
  details.reset();
  // The action may have moved items or ostra, so the sendable items have to be loaded again.
  detailReady = itemsReady = false;
  if (active && view == MailView::Details) view = MailView::Board;
  notice = std::move(text);
}

// ---- Notices of the server

void MailStore::InboxIsStale() {
  inboxUnreadCurrent = false;
  refreshInbox = true;
  // Lets ApplyBoard see that a list requested before this moment is outdated.
  ++inboxNotices;
}

void MailStore::ApplyArrival(bool arrived) {
  arrivalNotice = arrived;
  if (arrived) {
    InboxIsStale();
    // The notice brings no number, so the count is unknown until the server or a new list gives
    // it.
    unreadCount.reset();
  }
  Of(MailBoard::Inbox).ready = false;
  ++revision;
}

void MailStore::ApplyUnread(std::int32_t count) {
  ++inboxNotices;
  // A count that differs from the known one shows that the rows are outdated. With 2 known and 3
  // reported, the inbox is loaded again; a report of 0 cancels a wanted refresh.
  if (unreadCount != count) inboxUnreadCurrent = false;
  unreadCount = count;
  refreshInbox = count > 0 && !inboxUnreadCurrent;
  if (count == 0) arrivalNotice = false;
  ++revision;
}

void MailStore::CountUnread() {
  // While the rows are outdated, the count given by the server stands.
  if (!inboxUnreadCurrent) return;
  const auto unread = [this](const MailEntry& entry) { return entry.unread && IsCurrent(&entry); };
  const auto count = std::int32_t(std::ranges::count_if(Messages(MailBoard::Inbox), unread));
  revision += unreadCount != count;
  unreadCount = count;
  arrivalNotice = count > 0;
}

void MailStore::AdvanceClock(double now) {
  if (!clockSetAt) return;
  // Counts from the arrival of the last list, not from the previous step, so that rounding down
  // does not add up. A list with server time 1000 that arrived at 50.0 gives 1002 at 52.7. The
  // clock does not run backwards.
  const std::int64_t next = clockSeconds + std::int64_t(std::max(0.0, std::floor(now - *clockSetAt)));
  if (next <= serverTime) return;
  const std::int64_t before = std::exchange(serverTime, next);
  CountUnread();
  // Letters whose time ran out in this step can no longer be used, so the revision grows although
  // no row changed.
  const auto expired = [&](const MailEntry& entry) {
    return entry.expirationSeconds > before && entry.expirationSeconds <= next;
  };
  revision += std::ranges::any_of(
      boards, [&](const Letters& letters) { return std::ranges::any_of(letters.entries, expired); });
}

void MailStore::ObserveInventory(std::int64_t bagRevision) {
  const std::optional<std::int64_t> before = std::exchange(inventoryRevision, bagRevision);
  // The first call only records the revision; there is nothing to compare it with.
  if (!before || before == bagRevision) return;
  itemsReady = false;
  inventoryChangedWhileLoading |= Operation() == MailOperation::Items;
  ++revision;
}

// ---- Failures and refusals

void MailStore::Observe(double now) {
  AdvanceClock(now);
  if (std::erase_if(blockedUntil, [now](const auto& entry) { return entry.second <= now; }) > 0) ++revision;
  if (operation.Overdue(now))
    Fail(Generation(), L::T("Ответ задерживается. Обновите список; результат отправленного действия пока неизвестен."));
}

void MailStore::GiveUp(std::string text) {
  operation.End();
  passiveInbox = itemsReady = detailReady = false;
  notice = std::move(text);
  ++revision;
}

void MailStore::Fail(int failed, std::string text) {
  // A failure reported for a request that is no longer awaited must not end the current one.
  if (!operation.Waits(failed)) return;
  const MailOperation given = Operation();
  if (IsMutation(given)) {
    // The server may have carried the change out, so it stays open until an answer or a list
    // settles it.
    uncertain = given;
  } else {
    const bool letter = given == MailOperation::ReceivedDetails || given == MailOperation::SentDetails;
    // Counted from the sending of the request, not from its failure. Only details are blocked by
    // letter, so other letters can still be opened.
    blockedUntil[{given, letter ? requestedDetail : 0}] = operation.sentAt + AnswerSeconds + BlockSeconds;
  }
  // A failed background refresh shows no notice. It is wanted again at once, but WantsInboxRefresh
  // holds it back until the block is gone.
  if (!std::exchange(passiveInbox, false)) return GiveUp(std::move(text));
  operation.End();
  refreshInbox = true;
  ++revision;
}

void MailStore::ServerMessage(const SystemMessage& message) {
  // Without a mail operation the same message may concern something else in the game.
  if (!Busy()) return;
  std::optional<std::string> text = AnswerText(Refusals, message.id);
  if (!text) return;
  // A refusal settles the outcome: the change was not made.
  uncertain = MailOperation::None;
  GiveUp(std::move(*text));
}

}  // namespace orvessa
