/*
 * Keeps the quest journal in step with the server and follows one refresh and one abort at a time.
 * Packets enter through Apply, whose handlers check what they read before they replace any state.
 * A snapshot replaces the entries and ends the refresh, while progress only changes stages of
 * quests already started. An abort needs a fresh snapshot to begin and stays pending, even past
 * its timeout, until a later snapshot settles it. Observe has to be called regularly for the
 * timeouts to take effect.
 */
#include "state/quests/quest_journal_store.h"

#include <algorithm>
#include <unordered_set>

#include "state/packet_checks.h"

namespace orvessa {
namespace {

using Kind = QuestNotificationKind;
using Status = QuestJournalStatus;

// A journal row is two 32-bit numbers and a status byte, 4 + 4 + 1; a progress row has no status.
constexpr int EntryBytes = 9, ProgressBytes = 8;

void RequireTime(double now) { RequireArgument(std::isfinite(now), "now"); }

}  // namespace

bool QuestJournalStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Quest journal frame budget");
  const int key = PacketKey(packet);
  if (key != QuestJournalOpcode::Notification && key != QuestJournalOpcode::Progress &&
      key != QuestJournalOpcode::Snapshot && key != QuestJournalOpcode::Acceptable)
    return false;
  WireReader reader = BodyOf(packet);
  if (key == QuestJournalOpcode::Notification) ApplyNotification(reader);
  if (key == QuestJournalOpcode::Progress) ApplyProgress(reader);
  if (key == QuestJournalOpcode::Snapshot) ApplySnapshot(reader);
  if (key == QuestJournalOpcode::Acceptable) {
    const std::int32_t count = reader.D();
    Demand(count >= 0, "Acceptable quest count");
    acceptableReported = count;
  }
  ++revision;
  return true;
}

void QuestJournalStore::ApplyNotification(WireReader& reader) {
  // Braces evaluate their reads from left to right, which keeps the wire order: id, stage, kind.
  // The kind is checked only after the cast; its underlying type holds every byte value.
  const QuestJournalNotification next{reader.D(), reader.D(), Kind(reader.C())};
  reader.End();
  const bool running = next.kind == Kind::Accepted || next.kind == Kind::Progressed;
  Demand(next.clientQuestId >= 1 && next.kind <= Kind::Cancelled && (running ? next.stage >= 1 : next.stage == 0),
         "Quest notification fields");
  lastNotification = next;
  ++notificationRevision;
  // This only records the cancellation. The abort stays pending until a snapshot shows the quest's
  // state, because the entries still list it as before.
  if (next.kind == Kind::Cancelled && next.clientQuestId == abort.current) cancelObserved = true;
}

void QuestJournalStore::ApplyProgress(WireReader& reader) {
  const int count = reader.Count(MaximumRows);
  Demand(reader.Remaining() == ProgressBytes * count, "Quest progress count/length");
  std::vector<QuestJournalEntry> next;
  for (int i = 0; i < count; ++i) {
    const std::int32_t id = reader.D(), stage = reader.D();
    Demand(id >= 1 && stage >= 1, "Quest progress row");
    // The entries are copied only at the first real change, so a bad row further on leaves them
    // intact. Later rows search the copy, so the last one wins: with quest 5 at stage 2, rows (5,
    // 3) and (5, 4) give stage 4. Unknown quests and those not started are skipped.
    const std::vector<QuestJournalEntry>& current = next.empty() ? entries : next;
    const auto row = std::ranges::find(current, id, &QuestJournalEntry::clientQuestId);
    if (row == current.end() || row->status != Status::Started || row->stage == stage) continue;
    // The position is kept as an index, since the iterator may point into the entries and not into
    // the copy made next.
    const auto place = row - current.begin();
    if (next.empty()) next = entries;
    next[place].stage = stage;
  }
  if (next.empty()) return;
  entries = std::move(next);
  ++snapshotRevision;
}

void QuestJournalStore::ApplySnapshot(WireReader& reader) {
  const int count = reader.Count(MaximumRows);
  // The 4 bytes set aside are the active count after the rows: 2 rows need 2 * 9 + 4 = 22 bytes.
  // Checking this first keeps a false count from reserving memory.
  Demand(reader.Remaining() >= 4 && count <= (reader.Remaining() - 4) / EntryBytes, "Quest journal count/length");
  std::vector<QuestJournalEntry> next;
  next.reserve(count);
  std::unordered_set<std::int32_t> seen;
  for (int i = 0; i < count; ++i) {
    const QuestJournalEntry& row = next.emplace_back(QuestJournalEntry{reader.D(), reader.D(), Status(reader.C())});
    Demand(row.clientQuestId >= 1 && row.stage >= 0 && row.status <= Status::Completed &&
               seen.insert(row.clientQuestId).second,
           "Quest journal row");
  }
  const std::int32_t active = reader.D();
  reader.End();
  Demand(Between(active, 0, count), "Quest journal active count");

  entries = std::move(next);
  snapshotKnown = snapshotFresh = true;
  reportedActiveCount = active;
  refresh.End();
  ++snapshotRevision;
  // Has to follow the replacement of the entries, because it looks the quest up in them.
  SettleAbort();
}

// Ends the cancelling of a quest, as soon as a journal shows its outcome that the server wrote after the request.
void QuestJournalStore::SettleAbort() {
  const bool settles = std::exchange(refreshSettlesAbort, false);
  // A snapshot that comes without a cancel notice, or without a refresh begun after the abort
  // became uncertain, may predate the request and proves nothing.
  if (!abort.Pending() || !(cancelObserved || settles)) return;
  const QuestJournalEntry* quest = Find(abort.current);
  if (!quest || quest->status != Status::Started) {
    EndAbort(L::T("Сервер сообщил об отмене; задание больше не активно."));
  } else if (settles) {
    // The requested journal still shows the quest as started, so the abort ends without a notice
    // and may be tried again. After a cancel notice alone, the wait goes on.
    EndAbort("");
  }
}

void QuestJournalStore::EndAbort(std::string text) {
  abort.End();
  abortUncertain = cancelObserved = refreshSettlesAbort = false;
  lastNotice = std::move(text);
}

void QuestJournalStore::ObserveLegacy(std::span<const Quest> rows, const SocialStore::QuestMask& mask) {
  Demand(rows.size() <= MaximumLegacyRows, "Quest legacy row budget");
  std::map<std::int32_t, std::int32_t> next;
  // A repeated id fails the emplace and rejects the whole list, leaving the previous one in place.
  for (const Quest& row : rows) Demand(row.id >= 1 && next.emplace(row.id, row.flags).second, "Quest legacy identity");
  legacyFlags = std::move(next);
  completedMask = mask;
  legacyKnown = true;
  ++revision;
}

// The pointer is valid only until the next snapshot or progress packet replaces the entries.
const QuestJournalEntry* QuestJournalStore::Find(std::int32_t clientQuestId) const {
  const auto found = std::ranges::find(entries, clientQuestId, &QuestJournalEntry::clientQuestId);
  return found == entries.end() ? nullptr : &*found;
}

bool QuestJournalStore::CanAbort(std::int32_t clientQuestId) const {
  const QuestJournalEntry* quest = Find(clientQuestId);
  return quest && quest->status == Status::Started && snapshotFresh && !refresh.Pending() && !abort.Pending();
}

bool QuestJournalStore::BeginRefresh(double now) {
  RequireTime(now);
  if (!refresh.Begin(true, now)) return false;
  lastNotice.clear();
  snapshotFresh = false;
  // Only a refresh begun while the abort is uncertain may settle it without a cancel notice. A
  // pending abort does not block the refresh.
  refreshSettlesAbort = abortUncertain;
  ++revision;
  return true;
}

void QuestJournalStore::RefreshFailed() {
  refresh.End();
  snapshotFresh = refreshSettlesAbort = false;
  lastNotice = L::T("Не удалось обновить журнал.");
  ++revision;
}

bool QuestJournalStore::BeginAbort(std::int32_t clientQuestId, double now) {
  RequireTime(now);
  if (!CanAbort(clientQuestId)) return false;
  abort.Begin(clientQuestId, now);
  lastNotice.clear();
  // Dropping freshness means that another abort needs a new snapshot, even after this one has
  // ended.
  abortUncertain = cancelObserved = snapshotFresh = false;
  ++revision;
  return true;
}

void QuestJournalStore::AbortSendUncertain(std::int32_t clientQuestId) {
  if (!abort.Pending() || clientQuestId != abort.current) return;
  abortUncertain = true;
  ++revision;
}

void QuestJournalStore::Observe(double now) {
  RequireTime(now);
  if (refresh.Overdue(now)) {
    refresh.End();
    snapshotFresh = refreshSettlesAbort = false;
    lastNotice = L::T("Сервер ещё не прислал журнал. Можно повторить обновление.");
    ++revision;
  }
  // The abort is not ended here, since the server may still carry it out. The first test keeps the
  // revision from rising on every later call.
  if (!abortUncertain && abort.Overdue(now)) {
    abortUncertain = true;
    ++revision;
  }
}

void QuestJournalStore::Close() {
  snapshotFresh = false;
  ++revision;
}

void QuestJournalStore::Reset() {
  // The counters outlive the reset, so a reader that compares revisions sees a change and never
  // meets an old notification number again.
  const std::int64_t next = revision + 1, notifications = notificationRevision;
  *this = {};
  revision = next;
  notificationRevision = notifications;
}

std::string QuestJournalStore::Notice() const {
  // A pending abort takes precedence over a refresh, and the stored notice shows only when neither
  // is pending.
  if (!abort.Pending()) return refresh.Pending() ? L::T("Получаем журнал заданий…") : lastNotice;
  if (cancelObserved) {
    return abortUncertain ? L::T("Сервер сообщил об отмене, но обновление журнала ещё не получено. Нажмите «Обновить».")
                          : L::T("Сервер сообщил об отмене. Ожидаем обновление журнала.");
  }
  return abortUncertain
             ? L::T("Отмена не подтверждена. Обновите журнал; повторная отмена заблокирована до ответа сервера.")
             : L::T("Ожидаем ответ сервера на отмену задания…");
}

}  // namespace orvessa
