/*
 * Plays a spectator's visit to the arena through the real windows against the sandbox server. The
 * list of matches is obtained by talking to Ярек; a tap on a row then moves the player to a seat,
 * shows the observation bar and draws the camera back, and leaving undoes all three. The tests
 * compare positions before and after, and mute chosen packets to see how each wait ends. Rig time
 * has to be advanced after a request, or the answer and the timeouts don't come.
 */
#include "activities/olympiad/olympiad_window.h"
#include "sandbox/packets/journey_packets.h"
#include "sandbox/packets/message_packets.h"
#include "session/senders/inventory_senders.h"
#include "support/client/window_rig.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

constexpr int WithTheMaster = 20;

struct Olympiad : testing::Test {
  // The window can't ask for the first list itself: until this talk has taken place its refresh
  // button is disabled.
  void AskForMatches() {
    rig.Command("talk Ярек");
    rig.Tap("Какие бои идут на арене?");
  }
  WorldPosition Here() const { return rig.client.stores.world.Player()->position; }

  WindowRig rig{{}, WithTheMaster};
};

// The quest and the scroll are obtained before the seat is taken, because each of them is needed
// later as a way out that has to fail.
TEST_F(Olympiad, NeitherAQuestNorAHuntingGroundNorAScrollTakesAwayWhoWatches) {
  constexpr int ScrollOfReturn = 9401;
  rig.Command(Concat("give ", ScrollOfReturn, " 1"));
  rig.Command("talk Корт");
  rig.Visit("quest_take 101");
  rig.Advance(1);
  AskForMatches();
  rig.Tap("#olympiad-watch-0");
  rig.Advance(1);
  // Read after the journey to the arena; every later check compares with this place, not with the
  // town.
  const WorldPosition seat = Here();

  rig.Open(GameWindowKind::Quests);
  rig.Tap("#quest-journal-row-10101");
  rig.Tap("#quest-journal-teleport");
  rig.Advance(1);
  EXPECT_EQ(Here(), seat);
  rig.Open(GameWindowKind::RaidTimers);
  rig.Tap("#raid-tab-zones");
  rig.Tap("#raid-zone-enter-1");
  rig.Advance(1);
  EXPECT_EQ(Here(), seat);

  const auto scrolls = [this] {
    return std::ranges::count_if(*rig.client.stores.inventorySkills.Items(),
                                 [](const auto& entry) { return entry.second->itemId == ScrollOfReturn; });
  };
  // Goes straight to the sender, past any button that a window might disable, so the refusal is
  // tested behind the interface.
  for (const auto& [id, item] : *Snapshot<ItemMap>(rig.client.stores.inventorySkills.Items()))
    if (item->itemId == ScrollOfReturn) senders::UseInventoryItem(*rig.client.session, id).Detach();
  rig.Advance(1);
  EXPECT_EQ(Here(), seat);
  // A refused scroll must not be used up either.
  EXPECT_EQ(scrolls(), 1);
}

TEST_F(Olympiad, AMatchIsWatchedAndLeft) {
  // Place and camera distance are noted before watching, since leaving has to restore both
  // exactly.
  const WorldPosition before = Here();
  const GameCamera& camera = rig.features.view.Orbit();
  const float distance = camera.DesiredDistance();
  AskForMatches();
  EXPECT_TRUE(rig.Sees("Эйра  —  Торвин") && rig.Sees("бой не начат"));
  rig.Tap("#olympiad-watch-0");
  rig.Advance(1);
  EXPECT_FALSE(rig.windows.IsOpen());
  EXPECT_TRUE(rig.Sees("Наблюдение · арена 1") && rig.Sees(".cw-fighter-name"));
  EXPECT_NE(Here(), before);
  EXPECT_GT(camera.DesiredDistance(), distance);
  // On a phone, too, the bar leaves the middle of the screen free, where the fighters stand.
  rig.Resize(800, 360, 1);
  // A target puts its own panel on the screen, so the bar is measured with both shown. Its lower
  // edge has to stay above 155 of 360, short of the middle at 180.
  rig.Command("target Торвин");
  ASSERT_TRUE(rig.Sees("#hud-target"));
  EXPECT_LT(rig.player.Get("#observation-bar")->PanelRect().MaxY(), 155);
  rig.Open(GameWindowKind::Olympiad);
  EXPECT_TRUE(rig.Sees("Вы наблюдаете за ареной 1") && rig.Sees("Вы здесь"));
  rig.Tap("#window-close");

  // A spectator can only watch.
  const auto money = [this] { return rig.client.stores.inventorySkills.Ostra(); };
  const WorldPosition seat = Here();
  // The purse is watched besides the place: a refused teleport must cost nothing.
  const std::int64_t purse = money();
  rig.Command("foe");
  rig.Tap("#hud-primary-action");
  rig.Advance(3);
  EXPECT_EQ(Here(), seat);
  rig.Open(GameWindowKind::Teleport);
  rig.Tap("#teleport-confirm");
  rig.Advance(3);
  EXPECT_EQ(Here(), seat);
  EXPECT_EQ(money(), purse);
  rig.windows.Close();
  rig.Tap("#observation-leave");
  rig.Advance(1);
  EXPECT_FALSE(rig.Sees("#observation-bar"));
  EXPECT_EQ(Here(), before);
  EXPECT_EQ(camera.DesiredDistance(), distance);
}

TEST_F(Olympiad, AFailedExitCanBeRepeatedOrHidden) {
  rig.Command("talk Ярек");
  rig.Tap("Посмотреть со стены");
  ASSERT_TRUE(rig.Sees("#observation-bar"));
  // Mutes the answer to the exit request, so the button stays disabled until the wait runs out.
  // Two taps give two packets, and after the second silence the bar can be dismissed without the
  // server.
  rig.Mute("c1");
  rig.Tap("#observation-leave");
  EXPECT_FALSE(rig.Enabled("#observation-leave"));
  rig.Advance(5.5);
  EXPECT_TRUE(rig.Sees("Сервер не ответил. Можно повторить"));
  rig.Tap("#observation-leave");
  EXPECT_THAT(rig.Sent("c1"), ElementsAre("c1", "c1"));
  rig.Advance(5.5);
  rig.Tap("#observation-dismiss");
  EXPECT_FALSE(rig.Sees("#observation-bar"));
}

TEST_F(Olympiad, TheListIsRefreshedBehindTheMastersPage) {
  rig.Open(GameWindowKind::Olympiad);
  EXPECT_TRUE(rig.Sees("Список боёв выдаёт Распорядитель") && !rig.Enabled("#olympiad-refresh"));
  AskForMatches();
  // Empties the record of sent packets, so that the count below covers the refresh alone.
  rig.Sent();
  rig.Tap("#olympiad-refresh");
  rig.Advance(1);
  EXPECT_THAT(rig.Sent("23"), SizeIs(2));  // the manager's page, and then the list
  EXPECT_TRUE(rig.Sees("#olympiad-watch-0"));
  rig.Tap("#olympiad-manager");
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Dialogue);
}

TEST_F(Olympiad, SilenceEndsTheWaits) {
  AskForMatches();
  // Comes after the list has arrived, because asking for it takes the same packets. Watching and
  // refreshing then both run into silence, and the first wait must free the other rows again.
  rig.Mute("23");
  rig.Tap("#olympiad-watch-0");
  EXPECT_FALSE(rig.Enabled("#olympiad-watch-1"));
  rig.Advance(6.5);
  EXPECT_TRUE(rig.Sees("Арена не открылась") && rig.Enabled("#olympiad-watch-1"));
  rig.Tap("#olympiad-refresh");
  rig.Advance(6.5);
  EXPECT_TRUE(rig.Sees("Список арен не пришёл"));
}

}  // namespace
}  // namespace orvessa
