/*
 * Checks the bytes of the quest requests and feeds a QuestJournalStore with snapshots, progress
 * updates and notifications. Most tests load Journal first, because progress and aborts apply only
 * to quests that are running in it. An abort or a refresh is begun with a time in seconds, later
 * times arrive through Observe, and snapshots then decide how the operation ends. The tests fix
 * which snapshot may end an abort, and what stays when a refresh brings none.
 */
#include "refusal.h"
#include "state/quests/quest_journal_requests.h"
#include "state/quests/quest_journal_store.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

// Quests 12101 and 12102 are running, 12103 is done.
const std::string Journal =
    "fe3a03 03000000 452f0000 02000000 01  462f0000 01000000 01  472f0000 00000000 02  02000000";
// The last number is the count of running quests, which has to agree with the rows: one row with
// status 01, so 1.
const std::string WithoutFirst = "fe3a03 01000000 462f0000 01000000 01 01000000";
const std::string Cancelled = "fe3803 452f0000 00000000 03";
constexpr int First = 12101, Second = 12102, Done = 12103;

struct QuestJournal : testing::Test {
  void Take(const std::string& hex) { ASSERT_TRUE(journal.Apply(FromHex(hex))) << hex; }
  QuestJournalStore journal;
};

TEST(QuestRequests, AreTheseBytes) {
  using R = QuestJournalRequests;
  // 12101 is 0x2f45, hence 452f0000. These strings hold no spaces or quoted text, so they are
  // compared with Hex directly, without Wire.
  const std::pair<Bytes, const char*> cases[] = {{R::List(), "d06f02"},
                                                 {R::Progress(), "d06e02"},
                                                 {R::Acceptable(), "d07002"},
                                                 {R::Teleport(First), "d06a02452f0000"},
                                                 {R::Abort(First), "d06c02452f0000"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), hex);
  EXPECT_THROW(R::Abort(0), RangeError);
  EXPECT_THROW(R::Teleport(0), RangeError);
}

TEST_F(QuestJournal, FollowsSnapshotsAndProgress) {
  Take(Journal);
  EXPECT_EQ(journal.Find(First)->stage, 2);
  EXPECT_EQ(journal.Find(Done)->status, QuestJournalStatus::Completed);
  EXPECT_EQ(journal.ReportedActiveCount(), 2);
  const std::int64_t before = journal.SnapshotRevision();
  // These updates have no effect: one quest is not in the journal, one has not changed, and one is done.
  Take("fe3903 03000000 01000000 01000000 452f0000 02000000 472f0000 05000000");
  EXPECT_EQ(journal.SnapshotRevision(), before);
  // Only a real change raises the revision, and by one: the stage of 12102 goes from 1 to 7.
  Take("fe3903 01000000 462f0000 07000000");
  EXPECT_EQ(journal.Find(Second)->stage, 7);
  EXPECT_EQ(journal.SnapshotRevision(), before + 1);
  // The count is zero, and the two bytes after it are tolerated.
  Take("fe3c03 00000000 ffff");
  EXPECT_EQ(journal.AcceptableReported(), 0);
  EXPECT_FALSE(journal.Apply(FromHex("fe3b03")));
}

TEST_F(QuestJournal, AnAbortEndsOnlyWithAJournalWithoutTheQuest) {
  Take(Journal);
  EXPECT_FALSE(journal.CanAbort(Done));
  ASSERT_TRUE(journal.BeginAbort(First, 10));
  // One abort at a time, even for a different quest.
  EXPECT_FALSE(journal.BeginAbort(Second, 10));
  Take(Journal);  // written before the server has read the request
  EXPECT_EQ(journal.PendingAbort(), First);
  // The notification changes the notice but does not end the abort; that takes a snapshot without
  // 12101.
  Take(Cancelled);
  EXPECT_TRUE(journal.Notice().starts_with("Сервер сообщил об отмене. Ожидаем")) << journal.Notice();
  Take(Journal);
  EXPECT_EQ(journal.PendingAbort(), First);
  Take(WithoutFirst);
  EXPECT_EQ(journal.PendingAbort(), 0);
  EXPECT_TRUE(journal.CanAbort(Second));
}

TEST_F(QuestJournal, AnUncertainAbortIsSettledByTheNextRefreshEitherWay) {
  const std::pair<std::string, const char*> cases[] = {
      {WithoutFirst, "Сервер сообщил об отмене; задание больше не активно."}, {Journal, ""}};
  for (const auto& [answer, notice] : cases) {
    journal.Reset();
    Take(Journal);
    ASSERT_TRUE(journal.BeginAbort(First, 10));
    // Exactly eight seconds after the start the abort is still certain; at 18.1 it is not.
    journal.Observe(18);
    EXPECT_FALSE(journal.AbortUncertain());
    ASSERT_TRUE(journal.BeginRefresh(18));  // too early to settle the abort
    journal.Observe(18.1);
    EXPECT_TRUE(journal.AbortUncertain());
    Take(answer);
    // This answer belongs to the refresh begun at 18, before the abort became uncertain, so it
    // settles nothing, even when the quest is missing from it.
    EXPECT_EQ(journal.PendingAbort(), First);
    // This refresh begins after the abort became uncertain, so its answer is decisive: the pending
    // abort is cleared whether 12101 is gone or still listed, and only the notice differs.
    ASSERT_TRUE(journal.BeginRefresh(19));
    Take(answer);
    EXPECT_EQ(journal.PendingAbort(), 0);
    EXPECT_EQ(journal.Notice(), notice);
    EXPECT_TRUE(journal.CanAbort(Second));
  }
}

TEST_F(QuestJournal, ARefreshThatFailsOrIsLateLeavesTheOldEntries) {
  Take(Journal);
  for (const bool fails : {true, false}) {
    ASSERT_TRUE(journal.BeginRefresh(1));
    EXPECT_FALSE(journal.BeginRefresh(2));
    // The refresh began at 1, so 9.1 is 8.1 seconds later and counts as late. Both ways out must
    // free the store for another refresh, which the second pass relies on.
    fails ? journal.RefreshFailed() : journal.Observe(9.1);
    EXPECT_FALSE(journal.RefreshPending() || journal.SnapshotFresh());
    EXPECT_EQ(journal.Entries().size(), 3u);
    EXPECT_FALSE(journal.Notice().empty());
  }
  EXPECT_THROW(journal.BeginRefresh(INFINITY), RangeError);
}

TEST_F(QuestJournal, RefusesWhatCannotBeAndSurvivesDamage) {
  // A notification holds id, stage and status: status 2 is refused with stage 3, status 1 with
  // stage 0, and status 4 altogether. The "Quest journal row" case repeats id 1.
  const std::pair<std::string, const char*> cases[] = {
      {"fe3803 01000000 03000000 02", "Quest notification fields"},
      {"fe3803 01000000 00000000 01", "Quest notification fields"},
      {"fe3803 01000000 00000000 04", "Quest notification fields"},
      {"fe3903 02000000 01000000 01000000", "Quest progress count/length"},
      {"fe3903 01000000 01000000 00000000", "Quest progress row"},
      {"fe3a03 02000000 01000000 01000000 01 01000000 01000000 01 00000000", "Quest journal row"},
      {"fe3a03 01000000 01000000 01000000 01 02000000", "Quest journal active count"},
      {"fe3a03 02000000 01000000 01000000 01 00000000", "Quest journal count/length"},
      {"fe3c03 ffffffff", "Acceptable quest count"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(journal, hex), rule) << hex;
  Take(Journal);
  // With an abort pending, the damaged packets also meet the code that handles cancellation.
  journal.BeginAbort(First, 0);
  ExpectSurvivesDamage(journal, {FromHex(Cancelled), FromHex("fe3903 01000000 462f0000 07000000"), FromHex(Journal),
                                 FromHex("fe3c03 05000000")});
}

}  // namespace
}  // namespace orvessa
