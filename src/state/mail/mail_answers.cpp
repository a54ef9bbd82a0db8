#include <algorithm>
#include <cmath>

#include "state/kept_entries.h"
#include "state/mail/mail_store.h"
#include "state/messages/message_ids.h"

namespace orvessa {
namespace {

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

// Returns whether the refusal can only concern the sending of a letter. Some fit reading and emptying, too.
constexpr bool IsOnlyOfSending(int messageId) {
  constexpr int Shared[] = {2970, 2971, 2972, 2977, 2978, MessageId::NotEnoughForParcel, 2981};
  return std::ranges::find(Shared, messageId) == std::end(Shared);
}

// Returns the change of a letter by which the server confirms the operation.
std::optional<std::int32_t> ExpectedState(MailOperation mutation) {
  switch (mutation) {
    case MailOperation::DeleteInbox:
    case MailOperation::DeleteOutbox:
    case MailOperation::CancelSent: return MailChange::Gone;
    case MailOperation::Reject: return MailChange::Rejected;
    default: return std::nullopt;
  }
}

}  // namespace

bool MailStore::Apply(ByteSpan packet, double now) {
  std::optional<MailPacket> mail = MailCodec::TryDecode(packet);
  if (!mail) return false;
  if (mail->kind == MailEvent::Items && mail->part == 2 && Operation() == MailOperation::Items)
    Demand(announcedItems == mail->count, "Post item total changed or header missing");
  AdvanceClock(now);
  switch (mail->kind) {
    case MailEvent::Inbox:
    case MailEvent::Outbox: ApplyBoard(std::move(*mail), now); break;
    case MailEvent::ReceivedDetails:
    case MailEvent::SentDetails: ApplyDetails(std::move(*mail)); break;
    case MailEvent::Items: ApplyItems(std::move(*mail)); break;
    case MailEvent::Fee: ApplyFee(*mail); break;
    case MailEvent::Sent: ApplySent(mail->success); break;
    case MailEvent::Arrived: ApplyArrival(mail->success); break;
    case MailEvent::Unread: ApplyUnread(mail->count); break;
    case MailEvent::Changed: ApplyChanges(*mail); break;
  }
  return true;
}

// ---- Answers to requests

void MailStore::Block(MailOperation read) { blockedUntil[read] = operation.sentAt + AnswerSeconds + BlockSeconds; }

bool MailStore::WasLate(MailOperation read) {
  if (blockedUntil.erase(read) == 0) return false;
  ++revision;
  return true;
}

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
    std::set<std::int32_t> listed;
    for (const MailEntry& entry : mail.entries) listed.insert(entry.id);
    std::erase_if(mail.entries, [this](const MailEntry& entry) { return removedInboxIds.contains(entry.id); });
    std::erase_if(removedInboxIds, [&listed](std::int32_t id) { return !listed.contains(id); });
    feesKnown = true;
    messageFee = mail.messageFee;
    slotFee = mail.slotFee;
  }
  std::ranges::sort(mail.entries, std::greater(), &MailEntry::id);
  Of(mail.board) = {std::move(mail.entries), true};
  clockSetAt = now;
  clockSeconds = serverTime = mail.serverTime;
  if (inbox) {
    // The unread count for a new letter may arrive after the list was requested. A list with just that many unread
    // letters is complete nevertheless.
    inboxUnreadCurrent = !solicited || inboxNotices == requestedInboxNotices || toldUnread == UnreadInInbox();
    refreshInbox = !inboxUnreadCurrent;
  }
  CountUnread();
  if (solicited) {
    operation.End();
    if (!std::exchange(passiveInbox, false)) notice.clear();
  }
  Reconcile(mail.board);
  // This list was requested after a change had timed out. It shows the player the outcome, so he can go on.
  if (solicited && mail.board == actionBoard) {
    unconfirmedLetter |= uncertain == MailOperation::Send;
    EndMutation();
  }
  ++revision;
}

void MailStore::ApplyDetails(MailPacket mail) {
  abandonedDetails.erase({mail.board, mail.details.id});
  const bool inbox = mail.board == MailBoard::Inbox;
  const MailOperation read = inbox ? MailOperation::ReceivedDetails : MailOperation::SentDetails;
  if (Operation() != read || mail.details.id != requestedDetail) return;
  operation.End();
  details = std::move(mail.details);
  notice.clear();
  detailReady = active;
  if (active) view = MailView::Details;
  ++revision;
}

void MailStore::ApplyItems(MailPacket mail) {
  const bool last = mail.part == 2;
  if (IsBlocked(MailOperation::Items)) {
    if (last) WasLate(MailOperation::Items);
    return;
  }
  if (Operation() != MailOperation::Items) return;
  if (!last) {
    announcedItems = mail.count;
    return;
  }
  available = std::move(mail.items);
  announcedItems.reset();
  operation.End();
  itemsReady = active;
  notice.clear();
  DropWhatIsGone();
  ++revision;
}

void MailStore::ApplyFee(const MailPacket& mail) {
  if (WasLate(MailOperation::Fee) || Operation() != MailOperation::Fee) return;
  operation.End();
  if (active && itemsReady && quotedSelection == selectionRevision) {
    notice.clear();
  } else {
    notice = L::T("Состав вложений изменился. Запросите оценку заново.");
  }
  ++revision;
}

// ---- Changes of letters

void MailStore::EndMutation() {
  if (IsMutation(Operation())) operation.End();
  uncertain = MailOperation::None;
  expectedIds.clear();
}

void MailStore::ApplySent(bool success) {
  const bool awaited = Mutation() == MailOperation::Send, late = std::exchange(unconfirmedLetter, false);
  if (!awaited && !late) return;
  if (awaited) EndMutation();
  Of(MailBoard::Outbox).ready = itemsReady = false;
  ++revision;
  if (!success) {
    notice = L::T("Сервер не отправил письмо. Черновик сохранён; обновите предметы перед новой попыткой.");
    return;
  }
  notice = L::T("Сервер подтвердил отправку письма.");
  if (sentDraft != draftRevision) return;  // what the player has written since then is another letter
  TakeUpLast();
  if (!active || (view != MailView::Compose && view != MailView::Attachments)) return;
  refreshBoard = true;
  board = MailBoard::Outbox;
  view = MailView::Board;
}

void MailStore::ApplyChanges(const MailPacket& mail) {
  const bool inbox = mail.board == MailBoard::Inbox;
  Demand(removedInboxIds.size() <= MostSmallEntries, "More deleted letters than are ever kept");
  const MailOperation mutation = Mutation();
  std::vector<MailEntry>& entries = Of(mail.board).entries;
  for (const MailChange& change : mail.changes) {
    const bool gone = change.state != MailChange::Read;
    if (inbox && gone) removedInboxIds.insert(change.id);
    const auto entry = std::ranges::find(entries, change.id, &MailEntry::id);
    if (inbox && (entry == entries.end() || !inboxUnreadCurrent)) InboxIsStale();
    if (entry != entries.end()) {
      if (gone) {
        entries.erase(entry);
      } else {
        entry->unread = false;
      }
    }
    if (mail.board == actionBoard && ExpectedState(mutation) == change.state) expectedIds.erase(change.id);
    if (gone && details && details->board == mail.board && details->id == change.id) {
      details.reset();
      detailReady = false;
      if (active && view == MailView::Details) view = MailView::Board;
    }
  }
  if (inbox) CountUnread();
  if (ExpectedState(mutation) && expectedIds.empty()) CompleteAction(L::T("Сервер подтвердил изменение письма."));
  ++revision;
}

// Looks in a new list for the outcome of a change that had no answer.
void MailStore::Reconcile(MailBoard which) {
  const MailOperation mutation = Mutation();
  if (mutation == MailOperation::None || mutation == MailOperation::Send || which != actionBoard) return;
  const bool receiving = mutation == MailOperation::Receive;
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
  detailReady = itemsReady = false;
  if (active && view == MailView::Details) view = MailView::Board;
  notice = std::move(text);
}

// ---- Notices of the server

void MailStore::InboxIsStale() {
  toldUnread.reset();
  inboxUnreadCurrent = false;
  refreshInbox = true;
  ++inboxNotices;
}

void MailStore::ApplyArrival(bool arrived) {
  arrivalNotice = arrived;
  if (arrived) {
    InboxIsStale();
    unreadCount.reset();
  }
  ++revision;
}

void MailStore::ApplyUnread(std::int32_t count) {
  ++inboxNotices;
  toldUnread = count;
  if (unreadCount != count) inboxUnreadCurrent = false;
  unreadCount = count;
  refreshInbox = count > 0 && !inboxUnreadCurrent;
  if (count == 0) arrivalNotice = false;
  ++revision;
}

std::int32_t MailStore::UnreadInInbox() const {
  const auto unread = [this](const MailEntry& entry) { return entry.unread && IsCurrent(&entry); };
  return std::int32_t(std::ranges::count_if(Messages(MailBoard::Inbox), unread));
}

void MailStore::CountUnread() {
  if (!inboxUnreadCurrent) return;
  const std::int32_t count = UnreadInInbox();
  revision += unreadCount != count;
  unreadCount = count;
  arrivalNotice = count > 0;
}

void MailStore::AdvanceClock(double now) {
  if (!clockSetAt) return;
  const std::int64_t next = clockSeconds + std::int64_t(std::max(0.0, std::floor(now - *clockSetAt)));
  if (next <= serverTime) return;
  const std::int64_t before = std::exchange(serverTime, next);
  CountUnread();
  const auto expired = [&](const MailEntry& entry) {
    return entry.expirationSeconds > before && entry.expirationSeconds <= next;
  };
  revision += std::ranges::any_of(
      boards, [&](const Letters& letters) { return std::ranges::any_of(letters.entries, expired); });
}

// The loaded list of items stays in use. Items that have arrived since then appear in the next one.
void MailStore::ObserveInventory(const Snapshot<ItemMap>& bag) {
  const Snapshot<ItemMap> before = std::exchange(inventory, bag);
  if (!before || before == bag) return;
  ++inventoryRevision;
  std::erase_if(available, [&bag](InventoryItem& item) {
    const Snapshot<InventoryItem>* held = bag->Find(item.objectId);
    if (held) item.count = (*held)->count;
    return !held || (*held)->equipped;
  });
  DropWhatIsGone();
}

void MailStore::DropWhatIsGone() {
  // Items of a letter that is being sent have left the bag, too, but must stay selected.
  if (!itemsReady || Mutation() == MailOperation::Send) return;
  const auto isGone = [this](const auto& chosen) {
    const auto item = std::ranges::find(available, chosen.first, &InventoryItem::objectId);
    return item == available.end() || item->count < chosen.second;
  };
  if (std::erase_if(draft.items, isGone) == 0) return;
  SelectionChanged();
  notice = L::T("Из письма убрано то, чего в сумке больше нет в таком количестве.");
  ++revision;
}

// ---- Failures and refusals

void MailStore::Observe(double now) {
  AdvanceClock(now);
  const auto isOver = [now](const auto& entry) { return entry.second <= now; };
  if (std::erase_if(blockedUntil, isOver) + std::erase_if(abandonedDetails, isOver) > 0) ++revision;
  if (operation.Overdue(now))
    Fail(generation, L::T("Ответ задерживается. Обновите список; результат отправленного действия пока неизвестен."));
}

void MailStore::GiveUp(std::string text) {
  operation.End();
  notice = std::move(text);
  ++revision;
}

void MailStore::Fail(std::int64_t failed, std::string text) {
  if (failed != generation || !Pending()) return;
  const MailOperation given = Operation();
  if (std::exchange(passiveInbox, false)) {
    Block(given);
    operation.End();
    refreshInbox = true;
    ++revision;
    return;
  }
  if (IsMutation(given)) {
    uncertain = given;
  } else if (given == MailOperation::ReceivedDetails || given == MailOperation::SentDetails) {
    const MailBoard from = given == MailOperation::ReceivedDetails ? MailBoard::Inbox : MailBoard::Outbox;
    abandonedDetails[{from, requestedDetail}] = operation.sentAt + AnswerSeconds + BlockSeconds;
  } else {
    Block(given);
  }
  itemsReady = false;  // the items may have left with the letter
  GiveUp(std::move(text));
}

void MailStore::Refuse(std::int64_t refused, std::string text) {
  if (refused != generation || !Pending()) return;
  passiveInbox = false;
  expectedIds.clear();
  operation.End();
  notice = std::move(text);
  ++revision;
}

void MailStore::ServerMessage(const SystemMessage& message) {
  if (!Busy()) return;
  std::optional<std::string> text = AnswerText(Refusals, message.id);
  if (!text) return;
  // While another request is unanswered, the refusal may be meant for it. Taking it for the letter's could make the
  // player send that letter twice.
  const bool readIsOut = Pending() || !blockedUntil.empty() || !abandonedDetails.empty();
  if (uncertain != MailOperation::Send || !readIsOut || IsOnlyOfSending(message.id)) uncertain = MailOperation::None;
  passiveInbox = false;
  expectedIds.clear();
  GiveUp(std::move(*text));
  DropWhatIsGone();  // nothing could be dropped from the letter while it was being sent
}

}  // namespace orvessa
