/*
 * Follows a quest from the offer through map, journal and teleport to its completion, and checks
 * the filter behind the offers on its own. Most tests take quest 101 from the sandbox server and
 * then feed further packets by hand, so that a stage or a refusal comes exactly when it is wanted.
 * The journal store drives both the window and the map's marks, which is why the tests look at the
 * two together. Taken quests carry the quest's id plus 10000 there: 101 becomes 10101.
 */
#include "activities/quests/quest_offers.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/journey_packets.h"
#include "support/client/window_rig.h"
#include "windows/map/map_window.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Kind = QuestNotificationKind;
using Status = QuestJournalStatus;

constexpr int WithTheFerryman = 19;
// The two requests are whole packets in hex, without a body, so they serve both as filter and as
// expected value.
const std::string Boots = "#quest-journal-row-10101", AskJournal = "d06f02", AskProgress = "d06e02";

struct Quests : testing::Test {
  void TakeQuest() {
    rig.Command("talk Корт");
    rig.Visit("quest_take 101");
    // Lets the server's answer arrive; without it the journal would not yet hold the quest.
    rig.Advance(1);
  }
  // Null when the map has no such mark. It is looked up afresh after each packet, because an
  // update may replace the objective.
  const WorldMapObjective* Goal() const { return rig.windows.Get<MapWindow>().map.objectives.Find("quest:10101"); }

  WindowRig rig{{}, WithTheFerryman};
};

TEST_F(Quests, LeadFromTheTownsmanByTheMapToTheReward) {
  TakeQuest();
  ASSERT_TRUE(Goal());
  EXPECT_EQ(Goal()->title, "Щипаные сапоги · Береговой краб");
  rig.Open(GameWindowKind::Quests);
  rig.Tap(Boots);
  rig.Tap("#quest-journal-map");
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Map);
  rig.Tap("#full-map-viewport");  // its middle, where the goal now lies
  EXPECT_TRUE(rig.Sees("#quest-journal-objective-title"));

  rig.Receive(packets::QuestNotification({10101, 2, Kind::Progressed}));
  // Moves the quest to stage 2, after which the goal is no longer the crab but the man who gave
  // the quest.
  rig.Receive(packets::QuestProgress({{{10101, 2, Status::Started}}}));
  EXPECT_TRUE(rig.Sees("Вернуться к паромщику"));
  EXPECT_EQ(Goal()->title, "Щипаные сапоги · Корт");
  // Completion takes the mark off the map and moves the row to the other tab.
  rig.Receive(packets::QuestJournal({{{10101, 2, Status::Completed}}}));
  EXPECT_FALSE(Goal());
  rig.Tap("#quest-journal-back");
  rig.Tap("#quest-tab-completed");
  EXPECT_TRUE(rig.Sees(Boots) && rig.Sees("Завершены [1]"));
}

TEST_F(Quests, AreGivenUpAfterAQuestionAndOnce) {
  TakeQuest();
  rig.Open(GameWindowKind::Quests);
  rig.Tap(Boots);
  rig.Tap("#quest-journal-abort-open");
  // Escape must close the question only: the open button is tapped again right afterwards in the
  // same window.
  rig.player.PressKey(Key::Escape);
  rig.Settle();
  EXPECT_FALSE(rig.Sees("#quest-journal-abort-review"));
  rig.Tap("#quest-journal-abort-open");
  rig.Sent();
  rig.Tap("#quest-journal-abort-confirm");
  // The last four bytes are the journal id, low byte first: 75 27 00 00 is 0x2775, or 10101.
  EXPECT_THAT(rig.Sent("d06c02"), ElementsAre("d06c0275270000"));
  rig.Advance(1);
  EXPECT_TRUE(rig.Sees("Нет активных заданий") && rig.Sees("Сервер сообщил об отмене; задание"));
}

TEST_F(Quests, SeveralNewsInARowAreFollowedByOneRequest) {
  TakeQuest();
  rig.Sent();
  rig.Receive(packets::QuestNotification({10101, 2, Kind::Progressed}));
  // A completion among the news calls for the whole journal; progress alone, as further down, for
  // the progress list. Two seconds leave room for the delay that gathers the news.
  rig.Receive(packets::QuestNotification({10101, 0, Kind::Completed}));
  rig.Advance(2);
  EXPECT_THAT(rig.Sent(AskJournal), ElementsAre(AskJournal));
  rig.Receive(packets::QuestNotification({10101, 2, Kind::Progressed}));
  rig.Advance(2);
  EXPECT_THAT(rig.Sent(AskProgress), ElementsAre(AskProgress));
}

TEST_F(Quests, ATeleportToTheGoalEndsWithTheJourneyOrTheWait) {
  TakeQuest();
  rig.Open(GameWindowKind::Quests);
  rig.Tap(Boots);
  // Keeps the journey from starting. The failure packet changes the text first; by the end of 8.5
  // s the button can be used again.
  rig.Mute("d06a02");
  rig.Tap("#quest-journal-teleport");
  EXPECT_TRUE(rig.Sees("Перемещение…") && !rig.Enabled("#quest-journal-abort-open"));
  rig.Receive(packets::ActionFailed());
  EXPECT_TRUE(rig.Sees("Сервер не подтвердил переход"));
  rig.Advance(8.5);
  EXPECT_TRUE(rig.Sees("Телепортация не подтверждена") && rig.Enabled("#quest-journal-teleport"));
  rig.Mute("");
  rig.Tap("#quest-journal-teleport");
  rig.Advance(1);
  EXPECT_FALSE(rig.windows.IsOpen());
  rig.Open(GameWindowKind::Quests);
  // The success closed the window, so its message waits for the next opening and is gone at the
  // one after that.
  EXPECT_TRUE(rig.Sees("Перемещение подтверждено"));
  rig.Tap("#window-close");
  rig.Open(GameWindowKind::Quests);
  EXPECT_FALSE(rig.Sees("Перемещение подтверждено"));
}

TEST_F(Quests, OffersNameTheirGiverAndTheWayThere) {
  rig.Open(GameWindowKind::Quests);
  rig.Tap("#quest-tab-offers");
  rig.Tap("#quest-offer-row-101");
  EXPECT_TRUE(rig.Sees("Рядом: Причал"));
  rig.Tap("#quest-offer-map");
  // An offer's mark has the plain id 101, unlike the mark of a taken quest.
  EXPECT_TRUE(rig.windows.Get<MapWindow>().map.objectives.Find("questnpc:101"));
  rig.Tap("#full-map-viewport");
  EXPECT_TRUE(rig.Sees("#quest-offer-name"));
  rig.Tap("#quest-offer-teleport");
  EXPECT_TRUE(rig.Sees("#teleport-row-2"));
  // The quest is taken: it is no offer any more, and its mark goes.
  TakeQuest();
  EXPECT_FALSE(rig.windows.Get<MapWindow>().map.objectives.Find("questnpc:101"));
}

TEST(QuestOffers, SuitLevelClassAndWhatIsDone) {
  std::vector<QuestDefinition> quests(6);
  // A highest level of 0 sets no upper bound, a preceding quest of 0 asks for none, and an empty
  // class list admits everybody.
  const auto define = [&](int at, int id, int from, int to, int after, std::vector<int> classes = {}) {
    quests[at] = {.id = id, .minLevel = from, .maxLevel = to, .clearedQuest = after, .classLimit = std::move(classes)};
    quests[at].title = "x";
    quests[at].stages.emplace();
  };
  define(0, 7, 20, 0, 0);
  define(1, 3, 35, 40, 0);
  define(2, 5, 35, 0, 0, {10, 12});
  define(3, 9, 1, 34, 0);
  define(4, 11, 1, 0, 7);
  define(5, 12, 1, 0, 3);
  const QuestCatalog catalog({.schemaVersion = 1, .quests = quests});
  const auto ids = [&](const QuestJournalStore& journal, QuestTaker taker) {
    std::vector<int> found;
    for (const QuestDefinition* quest : QuestOffers(catalog, journal, taker)) found.push_back(quest->id);
    return found;
  };
  QuestJournalStore journal;
  // No journal has come yet, so nothing is offered: what is done is unknown. An empty journal,
  // applied next, is an answer and opens the list.
  EXPECT_THAT(ids(journal, {35, 10}), IsEmpty());
  journal.Apply(packets::QuestJournal({}));
  // Quest 9 ends at level 34, and 11 and 12 wait for others. Quest 7 comes last although the
  // catalog has it first.
  EXPECT_THAT(ids(journal, {35, 10}), ElementsAre(3, 5, 7));
  EXPECT_THAT(ids(journal, {41, 11}), ElementsAre(7));
  const QuestJournalEntry entries[] = {{10007, 1, Status::Completed}, {10003, 1, Status::Started}};
  journal.Apply(packets::QuestJournal(entries));
  // Quest 7 is completed and opens 11; quest 3 is merely started, so 12 stays shut.
  EXPECT_THAT(ids(journal, {30, 1}), ElementsAre(9, 11));
}

}  // namespace
}  // namespace orvessa
