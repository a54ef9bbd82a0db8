#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "state/friends/social_store.h"
#include "state/opcodes.h"
#include "state/outstanding.h"

namespace orvessa {

struct QuestJournalOpcode {
  enum : int {
    Notification = Extended(0x338),
    Progress = Extended(0x339),
    Snapshot = Extended(0x33A),
    Acceptable = Extended(0x33C),
  };
};

enum class QuestJournalStatus : std::uint8_t { Created, Started, Completed };
enum class QuestNotificationKind : std::uint8_t { Accepted, Progressed, Completed, Cancelled };

struct QuestJournalEntry {
  std::int32_t clientQuestId = 0, stage = 0;
  QuestJournalStatus status = QuestJournalStatus::Created;

  bool operator==(const QuestJournalEntry&) const = default;
};

struct QuestJournalNotification {
  std::int32_t clientQuestId = 0, stage = 0;
  QuestNotificationKind kind = QuestNotificationKind::Accepted;

  bool operator==(const QuestJournalNotification&) const = default;
};

// The player's quests as reported by the server. Two requests may be outstanding: one for the journal, and one to give
// a quest up. Main thread.
class QuestJournalStore {
 public:
  static constexpr int MaximumRows = 7280, MaximumLegacyRows = 2000;
  static constexpr double TimeoutSeconds = 8;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  // Takes the older list, which the social store reads. Throws DataError for an invalid one.
  void ObserveLegacy(std::span<const Quest> rows, const SocialStore::QuestMask& completedMask);

  // Returns false while a request is outstanding. From here on, a time that is not finite throws RangeError.
  bool BeginRefresh(double now);
  void RefreshFailed();
  bool CanAbort(std::int32_t clientQuestId) const;
  bool BeginAbort(std::int32_t clientQuestId, double now);
  // Called when it is unknown whether the request to give the quest up was sent.
  void AbortSendUncertain(std::int32_t clientQuestId);
  void Observe(double now);
  // Marks the known entries as possibly out of date.
  void Close();
  void Reset();

  const std::vector<QuestJournalEntry>& Entries() const { return entries; }
  // Returns null for a quest that is not in the journal.
  const QuestJournalEntry* Find(std::int32_t clientQuestId) const;
  bool SnapshotKnown() const { return snapshotKnown; }
  // True when nothing was requested and nothing has failed since the entries arrived.
  bool SnapshotFresh() const { return snapshotFresh; }
  std::int64_t SnapshotRevision() const { return snapshotRevision; }
  int ReportedActiveCount() const { return reportedActiveCount; }
  bool RefreshPending() const { return refresh.Pending(); }
  std::int32_t PendingAbort() const { return abort.current; }  // 0: none
  bool AbortUncertain() const { return abortUncertain; }
  const std::optional<QuestJournalNotification>& LastNotification() const { return lastNotification; }
  std::int64_t NotificationRevision() const { return notificationRevision; }
  int AcceptableReported() const { return acceptableReported; }  // -1: not reported
  bool LegacyKnown() const { return legacyKnown; }
  const std::map<std::int32_t, std::int32_t>& LegacyFlags() const { return legacyFlags; }  // by client id
  const SocialStore::QuestMask& CompletedMask() const { return completedMask; }
  std::string Notice() const;
  std::int64_t Revision() const { return revision; }

  bool operator==(const QuestJournalStore&) const = default;

 private:
  void ApplyNotification(WireReader& reader);
  void ApplyProgress(WireReader& reader);
  void ApplySnapshot(WireReader& reader);
  void SettleAbort();
  void EndAbort(std::string text);

  std::vector<QuestJournalEntry> entries;
  bool snapshotKnown = false, snapshotFresh = false;
  int reportedActiveCount = 0, acceptableReported = -1;
  std::optional<QuestJournalNotification> lastNotification;

  Outstanding<bool> refresh{TimeoutSeconds};
  Outstanding<std::int32_t> abort{TimeoutSeconds};
  bool abortUncertain = false, cancelObserved = false;
  bool refreshSettlesAbort = false;  // the journal was requested after the abort had become uncertain
  std::string lastNotice;

  bool legacyKnown = false;
  std::map<std::int32_t, std::int32_t> legacyFlags;
  SocialStore::QuestMask completedMask{};

  std::int64_t snapshotRevision = 0, notificationRevision = 0, revision = 0;
};

}  // namespace orvessa
