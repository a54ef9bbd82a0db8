/*
 * Checks raid timers and hunting zones, first through the windows and the HUD, then in the plain
 * classes that reckon and store them. A boss's death is known only as a span between the last
 * sighting alive and the first one dead, and its return is reckoned from that span and the
 * server's clock. Sightings are kept in the preferences per world and pins under one key, so a
 * test that writes them removes its keys again. The waits for the server are tested by muting it.
 */
#include "activities/raids/raid_texts.h"
#include "activities/raids/raid_window.h"
#include "runtime/preferences.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/journey_packets.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr int Wolf = 60005, Hour = 3600;
const std::string AskSpawns = "d02901";

struct Raids : testing::Test {
  void OpenZones() {
    rig.Open(GameWindowKind::RaidTimers);
    rig.Tap("#raid-tab-zones");
  }
  std::string TextOf(std::string_view selector) { return rig.player.Get<Label>(selector)->ShownText(); }

  WindowRig rig;
};

TEST_F(Raids, APinnedBossCountsDownOnTheHudInPlace) {
  rig.Open(GameWindowKind::RaidTimers);
  rig.Tap("#raid-band-1");
  EXPECT_TRUE(rig.Sees("Босс жив"));
  // The star pins the boss, which puts its timer on the HUD once the window is closed.
  rig.Tap("#raid-star-60005");
  rig.Command("slay 60005");
  rig.Advance(6);
  rig.Until([&] { return rig.player.Get("#raid-refresh")->IsEnabledInTree(); });  // once it has read the clock
  rig.Tap("#raid-refresh");
  EXPECT_TRUE(rig.Sees("Окно возрождения откроется через"));
  rig.Tap("#window-close");
  rig.Advance(1);
  const Ref<Label> time = rig.player.Get("#hud-timer-60005")->Find<Label>(".raid-hud-time");
  const std::string before = time->Text();
  // Leaves room for the time gone by since the kill: anything from 8:50:00 to 8:59:59 fits.
  EXPECT_TRUE(before.starts_with("8:5")) << before;
  // The timer follows the server's clock, which comes with the weather.
  rig.Receive(packets::Weather({.serverUtcMillis = (ToUnix(rig.clock.Utc()) + 90) * 1000}));
  // Also stops when the label has been destroyed, so that a rebuilt HUD fails at the assertion
  // below instead of waiting on.
  rig.Until([&] { return !time || time->Text() != before; });
  ASSERT_TRUE(time);  // the same element
  EXPECT_NE(time->Text(), before);
  // A timer whose text doesn't change must not allocate from frame to frame.
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);

  rig.Tap("#hud-timer-60005");
  EXPECT_TRUE(rig.Sees("#raid-pin"));
  rig.Tap("#raid-pin");
  rig.Tap("#window-close");
  rig.Advance(2);
  EXPECT_FALSE(rig.Sees("#hud-timers"));
}

TEST_F(Raids, AHuntingZoneIsEnteredShownAndLeft) {
  OpenZones();
  rig.Tap("#raid-zone-enter-1");
  rig.Advance(1);
  EXPECT_FALSE(rig.windows.IsOpen());
  EXPECT_TRUE(rig.Sees("#hud-timer-zone") && rig.Sees("Туманный луг"));
  OpenZones();
  // While one zone is running the window offers leaving in place of entering.
  EXPECT_TRUE(rig.Sees("Вы уже в другой зоне."));
  rig.Tap("#raid-zone-leave");
  rig.Advance(1);
  EXPECT_TRUE(rig.Sees("#raid-zone-enter-1") && !rig.Sees("#hud-timer-zone"));

  // It also ends when the player travels.
  rig.Tap("#raid-zone-enter-1");
  rig.Advance(1);
  EXPECT_TRUE(rig.Sees("#hud-timer-zone"));
  rig.Command("teleport square");
  rig.Advance(1);
  EXPECT_FALSE(rig.Sees("#hud-timer-zone"));
}

TEST_F(Raids, SilenceAndRefusalsEndTheWaits) {
  // Covers the spawn list and the zone requests alike, as both begin with these digits.
  rig.Mute("d0");
  OpenZones();
  EXPECT_THAT(rig.Sent(AskSpawns).size(), 1u);
  rig.Advance(8.5);
  rig.Tap("#raid-tab-bosses");
  rig.Tap("#raid-refresh");
  // Exactly one again: the record was emptied by the previous reading, and the first wait is over,
  // so the refresh may ask.
  EXPECT_THAT(rig.Sent(AskSpawns).size(), 1u);
  EXPECT_FALSE(rig.Enabled("#raid-refresh"));
  rig.Advance(8.5);
  EXPECT_TRUE(rig.Sees("Сервер не ответил. Обновите список") && rig.Enabled("#raid-refresh"));

  // The muted server sends no zones, so the test supplies one that any level may enter and that
  // has its full minute left.
  const TimedHuntingZone zone{
      .zoneId = 1, .minLevel = 1, .maxLevel = 999, .initialSeconds = 60, .remainingSeconds = 60};
  rig.Tap("#raid-tab-zones");
  rig.Receive(packets::HuntingZones({{zone}}));
  rig.Tap("#raid-zone-enter-1");
  rig.Tap("#raid-zone-enter-1");
  // Two taps, one request: the second falls into the wait. The body is zone 1 with its low byte
  // first.
  EXPECT_THAT(rig.Sent("d08001"), ElementsAre("d0800101000000"));
  rig.Receive(packets::ActionFailed());
  EXPECT_TRUE(rig.Sees("Войти не удалось") && rig.Enabled("#raid-zone-enter-1"));
  rig.Tap("#raid-zone-enter-1");
  rig.Advance(6.5);
  EXPECT_TRUE(rig.Sees("Сервер не ответил на запрос зоны.") && rig.Enabled("#raid-zone-enter-1"));
}

TEST(RaidWatch, ReckonsWhenABossComesBack) {
  const RaidBossEntry boss{.id = Wolf, .respawn = 12 * Hour, .random = 3 * Hour};
  // The respawn time may vary by three hours either way: 12 - 3 = 9 and 12 + 3 = 15 hours after
  // the death.
  const std::int64_t died = 1'000'000, earliest = died + 9 * Hour, latest = died + 15 * Hour;
  const struct {
    std::string seen;  // as it is stored
    std::int64_t now;
    RaidTimer timer;
  } cases[] = {
      {"", died, {}},
      {"60005:999:0:0;", died, {}},
      {"60005:0:1000000:1000000;", earliest - 5, {RaidPhase::Waiting, 5}},
      {"60005:0:1000000:1000000;", earliest, {RaidPhase::Window, 6 * Hour}},
      {"60005:0:1000000:1000000;", latest, {RaidPhase::Window, 0}},
      {"60005:0:1000000:1000000;", latest + 1, {RaidPhase::Overdue}},
      {"60005:0:978400:1000000;", died, {RaidPhase::Waiting, 3 * Hour}},
      {"60005:0:978399:1000000;", died, {RaidPhase::Dead}},
      {"60005:x:1000000:5;60005:1;;-7:1:1:1;", earliest, {RaidPhase::Window, 6 * Hour}},
  };
  for (const auto& one : cases) {
    // Has to be written before Enter, which loads the sightings of that world.
    Prefs().Set("mobile.raid.sightings.1", one.seen);
    RaidWatch watch;
    watch.Enter(1);
    EXPECT_EQ(watch.TimerOf(boss, one.now), one.timer) << one.seen << " at " << one.now;
  }
  Prefs().Remove("mobile.raid.sightings.1");
}

TEST(RaidWatch, KeepsWhatWasSeenForEachWorldAndGivesOldNewsToTheFirst) {
  const RaidBossEntry boss{.id = Wolf, .respawn = Hour};
  // The key without a world's number. The first world entered takes these sightings over, so world
  // 4 must find nothing.
  Prefs().Set(RaidWatch::SightingsKey, "60005:0:100:100;");
  RaidWatch watch;
  watch.Enter(3);
  EXPECT_EQ(watch.TimerOf(boss, 200).phase, RaidPhase::Waiting);
  watch.Enter(4);
  EXPECT_EQ(watch.TimerOf(boss, 200).phase, RaidPhase::Unknown);
  const RaidBossSpawn alive[] = {{Wolf, RaidBossSpawn::Alive}}, dead[] = {{Wolf, RaidBossSpawn::Dead}};
  // Alive at 500 and dead at 560 put the death between the two.
  watch.Observe(alive, nullptr, 500);
  watch.Observe(dead, nullptr, 560);
  EXPECT_EQ(watch.Find(Wolf)->deadFrom, 500);
  EXPECT_EQ(watch.Find(Wolf)->deadTo, 560);
  watch.Leave();
  watch.Enter(3);
  EXPECT_EQ(watch.Find(Wolf)->deadTo, 100);
  watch.Enter(4);
  // The times survive leaving and coming back, but the reported state does not: it has to be heard
  // anew.
  EXPECT_EQ(*watch.Find(Wolf), (RaidSighting{RaidSighting::NotReported, 500, 500, 560}));
  for (const char* key : {"mobile.raid.sightings.3", "mobile.raid.sightings.4"}) Prefs().Remove(key);
}

TEST(RaidWatch, HasRoomForTwelvePins) {
  // Words, gaps, negative ids and repetitions are dropped, which leaves two pins. Ten more make
  // twelve, and the next is refused until one is taken out.
  Prefs().Set(RaidWatch::PinsKey, "5,x,,-3,5,6");
  RaidWatch watch;
  EXPECT_THAT(watch.Pins(), ElementsAre(5, 6));
  for (int id = 10; id < 20; ++id) EXPECT_TRUE(watch.TogglePin(id));
  EXPECT_FALSE(watch.TogglePin(20));
  EXPECT_TRUE(watch.TogglePin(5) && watch.TogglePin(20));
  EXPECT_EQ(Prefs().GetText(RaidWatch::PinsKey), "6,10,11,12,13,14,15,16,17,18,19,20");
  Prefs().Remove(RaidWatch::PinsKey);
}

TEST(RaidTexts, NameTimes) {
  // Negative time shows as zero. Hours appear from 3600 s on, and from a whole day on minutes and
  // seconds give way to days and hours.
  const std::pair<int, const char*> clocks[] = {
      {-5, "00:00"},       {59, "00:59"},       {1930, "32:10"},     {5045, "1:24:05"},
      {36000, "10:00:00"}, {86399, "23:59:59"}, {86400, "1 д 00 ч"}, {2 * 86400 + 5 * Hour, "2 д 05 ч"}};
  for (const auto& [seconds, text] : clocks) EXPECT_EQ(RaidClock(seconds), text);
  // Whole days and whole hours are named as such; 5400 s is neither and falls back to minutes.
  const std::pair<int, const char*> spans[] = {{7200, "2 ч"}, {5400, "90 мин"}, {2 * 86400, "2 д"}, {0, "0 ч"}};
  for (const auto& [seconds, text] : spans) EXPECT_EQ(RaidHours(seconds), text);
}

}  // namespace
}  // namespace orvessa
