/*
 * Decides which mail actions are possible and records their start, while the answers are applied
 * in the other half of the class. The Can and Wants functions only ask; each Begin function checks
 * its conditions, prepares the state that the answer will be compared with, and marks the
 * operation as running. It returns false if the request must not be sent, and sends nothing
 * itself. Letters, the opened details and the draft are shared with the handlers of the answers.
 */
#include "state/mail/mail_store.h"

#include <algorithm>

#include "runtime/text.h"
#include "runtime/text_numbers.h"
#include "state/mail/mail_requests.h"

namespace orvessa {
namespace {

constexpr std::int32_t MoneyItemId = 57;

}  // namespace

// The text is taken by value, so a caller can pass `notice` itself to keep it, as
// BeginInboxRefresh does.
void MailStore::Begin(MailOperation next, double now, std::string text) {
  operation.Begin(next, now);
  notice = std::move(text);
  ++revision;
}

// ---- Views

void MailStore::Activate() {
  // Opening an open window again must not throw the user back to the inbox.
  if (active) return;
  active = true;
  board = MailBoard::Inbox;
  view = MailView::Board;
  detailReady = false;
  ++revision;
}

void MailStore::Close() {
  if (!active) return;
  // A running operation is not ended. Its answer is still applied, but opens no view.
  active = detailReady = itemsReady = false;
  ++revision;
}

bool MailStore::ShowBoard() {
  if (!active || Pending()) return false;
  notice.clear();
  view = MailView::Board;
  detailReady = false;
  ++revision;
  return true;
}

bool MailStore::ShowCompose(std::string_view recipient, std::string_view subject) {
  if (!CanEdit()) return false;
  // With a recipient the whole draft is replaced, including its items and payment. Without one the
  // user goes on with the draft he had.
  if (!recipient.empty()) draft = {.recipient = std::string(recipient), .subject = std::string(subject)};
  notice.clear();
  view = MailView::Compose;
  ++revision;
  return true;
}

// ---- Reading

const MailEntry* MailStore::Find(MailBoard which, std::int32_t id) const {
  // The pointer leads into the board's vector and is valid only until that list changes.
  const std::vector<MailEntry>& entries = Messages(which);
  const auto found = std::ranges::find(entries, id, &MailEntry::id);
  return found == entries.end() ? nullptr : &*found;
}

// Accepts null, so a result of Find can be passed on directly. A letter counts as expired from the
// very second of its expiration.
bool MailStore::IsCurrent(const MailEntry* entry) const { return entry && serverTime < entry->expirationSeconds; }

bool MailStore::BeginList(MailBoard which, double now) {
  const bool inbox = which == MailBoard::Inbox;
  const MailOperation read = inbox ? MailOperation::Inbox : MailOperation::Outbox;
  if (!active || Pending() || IsBlocked(read)) return false;
  board = which;
  view = MailView::Board;
  // The old rows are marked as not ready until the answer comes. Clearing `passiveInbox` makes
  // this a visible load, whose answer clears the notice.
  detailReady = passiveInbox = Of(which).ready = false;
  (inbox ? refreshInbox : refreshOutbox) = false;
  // ApplyBoard compares this number to see whether a notice overtook the list.
  if (inbox) requestedInboxNotices = inboxNotices;
  Begin(read, now, L::T("Ожидаем ответ сервера…"));
  return true;
}

bool MailStore::WantsOutboxRefresh() const {
  return refreshOutbox && active && view == MailView::Board && board == MailBoard::Outbox && !Pending();
}

// An arrival outdates the inbox. While that is on the screen, it is loaded again, or none of its letters could be used.
bool MailStore::WantsInboxRefresh() const {
  // With the window closed the inbox is refreshed as well, which keeps the unread count right. In
  // an open window the refresh waits while the user writes or looks at the outbox.
  const bool onScreen = board == MailBoard::Inbox && view != MailView::Compose;
  return refreshInbox && (!active || onScreen) && !Busy() && !IsBlocked(MailOperation::Inbox);
}

bool MailStore::BeginInboxRefresh(double now) {
  if (!WantsInboxRefresh()) return false;
  // Unlike BeginList, this leaves the view, the notice and the ready mark of the board alone, so
  // the user is not disturbed.
  refreshInbox = false;
  passiveInbox = true;
  requestedInboxNotices = inboxNotices;
  Begin(MailOperation::Inbox, now, notice);
  return true;
}

bool MailStore::BeginDetails(MailBoard which, std::int32_t id, double now) {
  const MailOperation read = which == MailBoard::Inbox ? MailOperation::ReceivedDetails : MailOperation::SentDetails;
  // The block concerns this letter only; an overdue answer does not keep others from being opened.
  if (!active || Pending() || !BoardReady(which) || !IsCurrent(Find(which, id)) || IsBlocked(read, id)) return false;
  board = which;
  // ApplyDetails accepts only the answer with this ID.
  requestedDetail = id;
  detailReady = false;
  details.reset();
  Begin(read, now, L::T("Ожидаем ответ сервера…"));
  return true;
}

// ---- Changing letters

bool MailStore::CurrentAttachment(MailBoard which) const {
  // Both the row and the opened letter have to show attachments, since the list may have been
  // loaded again after the letter was opened.
  if (!CanEdit() || !detailReady || !details || details->board != which || !BoardReady(which)) return false;
  const MailEntry* entry = Find(which, details->id);
  return IsCurrent(entry) && entry->hasAttachments && details->hasAttachments && !details->items.empty();
}

bool MailStore::CanReceive(std::int64_t ostra) const {
  return CurrentAttachment(MailBoard::Inbox) && ostra >= details->requiredOstra;
}

bool MailStore::CanReject() const {
  // Only a letter from a character can be sent back, and only once: a returned one is refused.
  return CurrentAttachment(MailBoard::Inbox) && details->mailType == 0 && !details->returned;
}

bool MailStore::CanReply() const {
  if (!CanEdit() || !detailReady || !details || details->board != MailBoard::Inbox || details->mailType != 0)
    return false;
  const MailEntry* entry = Find(MailBoard::Inbox, details->id);
  return IsCurrent(entry) && entry->canReply;
}

bool MailStore::CanDelete(MailBoard which, const std::vector<std::int32_t>& ids) const {
  // Duplicates are refused here because MailRequests::Delete would throw for them. Letters that
  // still have attachments cannot be deleted.
  const std::set<std::int32_t> distinct(ids.begin(), ids.end());
  return CanEdit() && BoardReady(which) && !ids.empty() && ids.size() <= MailRequests::MaximumDeletions &&
         distinct.size() == ids.size() && std::ranges::all_of(ids, [&](std::int32_t id) {
           const MailEntry* entry = Find(which, id);
           return IsCurrent(entry) && !entry->hasAttachments;
         });
}

bool MailStore::Allows(MailOperation action, const std::vector<std::int32_t>& ids, std::int64_t ostra) const {
  // Receiving, rejecting and cancelling work only on the one letter that is opened; deletion takes
  // IDs from the list.
  const bool opened = ids.size() == 1 && details && details->id == ids.front();
  switch (action) {
    case MailOperation::DeleteInbox: return CanDelete(MailBoard::Inbox, ids);
    case MailOperation::DeleteOutbox: return CanDelete(MailBoard::Outbox, ids);
    case MailOperation::Receive: return opened && CanReceive(ostra);
    case MailOperation::Reject: return opened && CanReject();
    case MailOperation::CancelSent: return opened && CanCancelSent();
    default: return false;
  }
}

bool MailStore::BeginAction(MailOperation action, const std::vector<std::int32_t>& ids, double now,
                            std::int64_t ostra) {
  if (!Allows(action, ids, ostra)) return false;
  const bool sent = action == MailOperation::DeleteOutbox || action == MailOperation::CancelSent;
  // ApplyChanges and Reconcile look for the outcome only on this board. The first ticks off
  // `expectedIds` one by one, the second searches a new list for them.
  actionBoard = sent ? MailBoard::Outbox : MailBoard::Inbox;
  expectedIds = {ids.begin(), ids.end()};
  Begin(action, now, L::T("Действие отправлено. Предметы и остра изменяются только после ответа сервера."));
  return true;
}

// ---- The draft

bool MailStore::Edit(MailDraft next) {
  // The choice of items is not part of an edit: whatever `next` holds, the items stay, as Select
  // is the way to change them.
  next.items = draft.items;
  if (!CanEdit() || draft == next) return false;
  draft = std::move(next);
  return true;
}

bool MailStore::BeginItems(double now) {
  if (!CanLoadItems()) return false;
  // Cleared at the start, so that only changes of the bag during this load spoil its result. The
  // draft keeps its choice, which ApplyItems fits to the new list.
  itemsReady = inventoryChangedWhileLoading = false;
  available.clear();
  announcedItems.reset();
  Begin(MailOperation::Items, now, L::T("Ожидаем ответ сервера…"));
  return true;
}

bool MailStore::Select(std::int32_t objectId, std::int64_t count) {
  if (!CanEdit() || count < 0) return false;
  if (count == 0) {
    // Removing an item works even when the list is outdated; adding one or changing its count does
    // not.
    if (draft.items.erase(objectId) == 0) return false;
  } else {
    const auto item = std::ranges::find(available, objectId, &InventoryItem::objectId);
    // With eight items chosen, a ninth is refused, but the count of one of the eight can still be
    // changed.
    const bool full = draft.items.size() >= MailCodec::MaximumAttachments && !draft.items.contains(objectId);
    if (!itemsReady || item == available.end() || item->count < count || full) return false;
    draft.items[objectId] = count;
  }
  notice.clear();
  ++revision;
  return true;
}

std::vector<MailSelection> MailStore::Selection() const {
  std::vector<MailSelection> chosen;
  // Chosen items that are not in the loaded list are left out, so the result can be shorter than
  // the draft. ObstacleToSend relies on that.
  for (const InventoryItem& item : available) {
    if (const auto found = draft.items.find(item.objectId); found != draft.items.end())
      chosen.push_back({item.objectId, found->second});
  }
  return chosen;
}

bool MailStore::BeginFee(double now) {
  if (!CanEdit() || !itemsReady || draft.items.empty() || IsBlocked(MailOperation::Fee)) return false;
  Begin(MailOperation::Fee, now, L::T("Ожидаем ответ сервера…"));
  return true;
}

std::optional<std::int64_t> MailStore::Payment() const {
  // Without payment on delivery the typed text does not matter, and the price is 0. Nothing is
  // returned for text that is no usable price: empty, with a sign or a space, too large, or 0.
  if (!draft.cod) return 0;
  const std::string& typed = draft.payment;
  if (typed.empty() || typed.find_first_not_of("0123456789") != typed.npos) return std::nullopt;
  const auto amount = ParseInteger<std::int64_t>(typed);
  return amount && *amount > 0 ? amount : std::nullopt;
}

// With a fee of 100 for the letter and 1000 for each item, two items cost 2100. The number of
// kinds counts, not how many of each are sent.
std::int64_t MailStore::Postage() const { return messageFee + slotFee * std::int64_t(draft.items.size()); }

// Returns the first obstacle as a text for the user, or an empty string if the letter can be sent.
std::string MailStore::ObstacleToSend(std::int64_t ostra) const {
  using R = MailRequests;
  if (!active) return L::T("Откройте окно почты.");
  if (Busy()) return L::T("Дождитесь результата предыдущего действия.");
  if (!feesKnown) return L::T("Откройте входящие, чтобы получить стоимость отправки.");
  const std::string_view recipient = Trim(draft.recipient);
  if (recipient.empty() || !R::ValidText(recipient, MailCodec::MaximumReceiverLength))
    return L::T("Укажите имя получателя, не более 24 знаков.");
  if (!R::ValidText(draft.subject, MailCodec::MaximumSubjectLength) ||
      !R::ValidText(draft.body, MailCodec::MaximumBodyLength))
    return L::T("Проверьте тему и текст письма.");
  if (!Payment() || (draft.cod && draft.items.empty()))
    return L::T("Для оплаты при получении нужны вложения и положительная сумма.");
  // A shorter selection means that a chosen item is missing from the loaded list.
  if (!draft.items.empty() && (!itemsReady || Selection().size() < draft.items.size()))
    return L::T("Обновите список предметов для вложений.");
  // Ostra attached to the letter cannot pay the postage too. Of 5000 with 3000 attached, 2000
  // remain, which is not enough for a postage of 2100.
  for (const InventoryItem& item : available) {
    const auto sent = draft.items.find(item.objectId);
    if (item.itemId == MoneyItemId && sent != draft.items.end() && __builtin_sub_overflow(ostra, sent->second, &ostra))
      return L::T("Недопустимая сумма вложения.");
  }
  return ostra < Postage() ? L::T("Недостаточно остры для почтового сбора с учётом вложений.") : "";
}

bool MailStore::BeginSend(double now, std::int64_t ostra) {
  if (std::string obstacle = ObstacleToSend(ostra); !obstacle.empty()) {
    notice = std::move(obstacle);
    ++revision;
    return false;
  }
  // No expected IDs are set, as the new letter has none yet; ApplySent ends this operation.
  actionBoard = MailBoard::Outbox;
  Begin(MailOperation::Send, now, L::T("Письмо отправляется. Повторная отправка недоступна до ответа сервера."));
  return true;
}

void MailStore::Reset(MailDraft kept) {
  MailStore fresh;
  fresh.draft = std::move(kept);
  // The numbers go on instead of starting again, so that a request from before the reset is not
  // confused with a new one and readers notice the change of revision.
  fresh.operation.serial = operation.serial + 1;
  fresh.revision = revision + 1;
  *this = std::move(fresh);
}

}  // namespace orvessa
