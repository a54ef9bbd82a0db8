#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "state/friends/social_state.h"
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

enum class MainQuestJournalStatus : std::uint8_t { Created, Started, Completed };
enum class MainQuestNotificationKind : std::uint8_t { Accepted, Progressed, Completed, Cancelled };

struct MainQuestJournalEntry {
  std::int32_t clientQuestId = 0, stage = 0;
  MainQuestJournalStatus status = MainQuestJournalStatus::Created;

  bool operator==(const MainQuestJournalEntry&) const = default;
};

struct MainQuestJournalNotification {
  std::int32_t clientQuestId = 0, stage = 0;
  MainQuestNotificationKind kind = MainQuestNotificationKind::Accepted;

  bool operator==(const MainQuestJournalNotification&) const = default;
};

// The player's quests as the server tells them, and the two requests about them that may be out: one for the journal,
// and one to give a quest up. Main thread.
class MainQuestJournalState {
 public:
  static constexpr int MaximumRows = 7280, MaximumLegacyRows = 2000;
  static constexpr double TimeoutSeconds = 8;

  // Whether the packet belonged here. After a DataError nothing has changed.
  bool Apply(ByteSpan packet);
  // The older list, which the social store reads. DataError for one that is wrong.
  void ObserveLegacy(std::span<const MainQuest> rows, const MainSocialState::QuestMask& completedMask);

  // False while one is out. RangeError for a time that is not finite, here and below.
  bool BeginRefresh(double now);
  void RefreshFailed();
  bool CanAbort(std::int32_t clientQuestId) const;
  bool BeginAbort(std::int32_t clientQuestId, double now);
  // The request may have left, or not.
  void AbortSendUncertain(std::int32_t clientQuestId);
  void Observe(double now);
  // What is known may be out of date from now on.
  void Close();
  void Reset();

  const std::vector<MainQuestJournalEntry>& Entries() const { return entries; }
  // Null for a quest that is not in the journal.
  const MainQuestJournalEntry* Find(std::int32_t clientQuestId) const;
  bool SnapshotKnown() const { return snapshotKnown; }
  // Nothing was asked or failed since the entries came.
  bool SnapshotFresh() const { return snapshotFresh; }
  std::int64_t SnapshotRevision() const { return snapshotRevision; }
  int ReportedActiveCount() const { return reportedActiveCount; }
  bool RefreshPending() const { return refresh.Pending(); }
  std::int32_t PendingAbort() const { return abort.current; }  // 0: none
  bool AbortUncertain() const { return abortUncertain; }
  const std::optional<MainQuestJournalNotification>& LastNotification() const { return lastNotification; }
  std::int64_t NotificationRevision() const { return notificationRevision; }
  int AcceptableReported() const { return acceptableReported; }  // -1: not reported
  bool LegacyKnown() const { return legacyKnown; }
  const std::map<std::int32_t, std::int32_t>& LegacyFlags() const { return legacyFlags; }  // by client id
  const MainSocialState::QuestMask& CompletedMask() const { return completedMask; }
  std::string Notice() const;
  std::int64_t Revision() const { return revision; }

  bool operator==(const MainQuestJournalState&) const = default;

 private:
  void ApplyNotification(WireReader& reader);
  void ApplyProgress(WireReader& reader);
  void ApplySnapshot(WireReader& reader);
  void SettleAbort();
  void EndAbort(std::string text);

  std::vector<MainQuestJournalEntry> entries;
  bool snapshotKnown = false, snapshotFresh = false;
  int reportedActiveCount = 0, acceptableReported = -1;
  std::optional<MainQuestJournalNotification> lastNotification;

  Outstanding<bool> refresh{TimeoutSeconds};
  Outstanding<std::int32_t> abort{TimeoutSeconds};
  bool abortUncertain = false, cancelObserved = false;
  bool refreshSettlesAbort = false;  // the journal was asked for after its abort had become uncertain
  std::string lastNotice;

  bool legacyKnown = false;
  std::map<std::int32_t, std::int32_t> legacyFlags;
  MainSocialState::QuestMask completedMask{};

  std::int64_t snapshotRevision = 0, notificationRevision = 0, revision = 0;
};

}  // namespace orvessa
