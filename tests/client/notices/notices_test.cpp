/*
 * Tests two users of the device's notice service: one shows how far a download has come, the other
 * words and paces the state of a character left in the background. DownloadProgressNotice posts
 * some time after Report returns, so its tests poll the scripted service until a deadline.
 * BackgroundStatusPoster is given the time as an argument and posts within Show, so its steps can
 * be checked at once and need no waiting.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

#include "client/notices/background_status_poster.h"
#include "client/notices/download_progress_notice.h"
#include "support/engine/scripted_services.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

// Pauses between posts, in seconds. Brief lets a test see each state soon, while Hour rules out
// that a second post comes merely because time has passed.
constexpr double Brief = 0.001, Hour = 3600;

// Asks once more after the deadline, so a condition that came true during the last sleep still
// counts.
bool Eventually(const std::function<bool()>& done) {
  const double end = Clock::System().Now() + 60;
  while (!done() && Clock::System().Now() < end) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  return done();
}

class DownloadNoticeTest : public testing::Test {
 protected:
  bool Shows(const std::string& status) {
    return Eventually([&] { return service->Calls().back() == "SetStatus Карты " + status + " 0"; });
  }
  // Lasts thirty of the Brief pauses, long enough for an unwanted post to show itself.
  static void GiveItTime() { std::this_thread::sleep_for(std::chrono::milliseconds(30)); }

  support::LogLines log;
  const std::shared_ptr<engine::ScriptedNotice> service = std::make_shared<engine::ScriptedNotice>();
};

TEST_F(DownloadNoticeTest, ShowsEachNewStateOnceAndTriesARefusedOneAgain) {
  DownloadProgressNotice notice(service, "Карты", Brief);
  // A total of 0 means that the size is unknown: there are no figures, and the progress is -1.
  notice.Report("Ищем", 5, 0);
  EXPECT_TRUE(Shows("Ищем  -1"));
  // One byte short of 1 GB. Everything is rounded down, to 1023 МБ, 99% and 999 per mille, so an
  // unfinished download does not claim to be complete.
  notice.Report("Север", (1 << 30) - 1, 1 << 30);
  EXPECT_TRUE(Shows("1023 МБ из 1,00 ГБ · 99% Север 999"));

  const auto before = service->Calls();
  // One byte less gives the same words and the same per mille, so there is nothing new to post.
  notice.Report("Север", (1 << 30) - 2, 1 << 30);
  GiveItTime();
  EXPECT_EQ(service->Calls(), before);

  service->failing = true;
  // More than the total, 3 MB of 2 MB, is held at 100% and 1000. The state is reported while the
  // service refuses it, and must appear after the recovery without another Report.
  notice.Report("Юг", 3 << 20, 2 << 20);
  EXPECT_TRUE(Eventually([&] { return log.Count("OVDownloadNotice setStatus · The service failed") > 0; }));
  service->failing = false;
  EXPECT_TRUE(Shows("3 МБ из 2 МБ · 100% Юг 1000"));
}

TEST_F(DownloadNoticeTest, ReportsDoNotShortenThePauseButTheEndDoes) {
  DownloadProgressNotice notice(service, "Карты", Hour);
  notice.Report("Ищем", 0, -1);
  ASSERT_TRUE(Shows("Ищем  -1"));
  // All of these are new states, yet none may cut the hour short.
  for (int i = 0; i < 1000; ++i) notice.Report(Concat(i), i, 1000);
  GiveItTime();
  // Has to return without waiting for the rest of the hour. The second call must add nothing to
  // the list below.
  notice.Dispose();
  notice.Dispose();
  EXPECT_THAT(service->Calls(),
              ElementsAre(StartsWith("Retain"), StartsWith("SetStatus"), "ClearStatus", StartsWith("Release")));
}

TEST_F(DownloadNoticeTest, EachDownloadHoldsTheServiceByItselfAndNoneNeedsIt) {
  DownloadProgressNotice first(service, "Карты"), second(service, "Карты");
  first.Dispose();
  EXPECT_TRUE(service->IsRetained());
  second.Dispose();
  EXPECT_FALSE(service->IsRetained());

  // A missing service is accepted in silence. The failing one below logs a single line, and its
  // Report adds none.
  DownloadProgressNotice(nullptr, "Карты").Report("Ищем", 1, 2);
  service->failing = true;
  DownloadProgressNotice(service, "Карты").Report("Ищем", 1, 2);
  EXPECT_THAT(log.All(), ElementsAre("OVDownloadNotice unavailable · The service failed"));
}

using Status = BackgroundCharacterStatus;
// The fractions show the rounding: 12.5 of 100 gives 12% but 125 per mille, and 7.9 MP is written
// as 7. CP has no maximum here, so it stands alone.
const Status Mirta{.name = "Мирта", .level = 76, .hp = 12.5, .maxHp = 100, .mp = 7.9, .maxMp = 50, .cp = 3};

TEST(BackgroundStatusPoster, WordsTheCharactersState) {
  // Each text joins title, line, per mille and state, where 0 is alive, 1 dead and 2 offline.
  // Being offline outweighs being dead, and a dead character shows 0 per mille whatever his HP
  // says.
  const struct {
    std::function<void(Status&)> change;
    bool offline;
    std::string said;
  } cases[] = {
      {[](Status&) {}, false, "Мирта · ур. 76|Жив · HP 12%|125|0"},
      {[](Status& s) { s.autoFarmKnown = true; }, false, "Мирта · ур. 76|Жив · автоохота выключена · HP 12%|125|0"},
      {[](Status& s) { s.autoFarmKnown = s.autoFarm = true; }, false,
       "Мирта · ур. 76|Жив · на автоохоте · HP 12%|125|0"},
      {[](Status& s) { s.level = 0, s.hp = 150; }, false, "Мирта|Жив · HP 100%|1000|0"},
      {[](Status& s) { s = {}; }, false, "Персонаж|Жив|-1|0"},
      {[](Status& s) { s.dead = true; }, false, "Мирта · ур. 76|Погиб — нужно воскрешение|0|1"},
      {[](Status& s) { s.dead = true; }, true, "Мирта · ур. 76|Нет связи с сервером|-1|2"},
  };
  for (const auto& [change, offline, said] : cases) {
    Status status = Mirta;
    change(status);
    const auto shown = BackgroundStatusPoster::Compose(status, offline, 0);
    EXPECT_EQ(Concat(shown.title, '|', shown.line, '|', shown.perMille, '|', int(shown.state)), said);
  }

  const std::string figures = "HP 12/100 · MP 7/50 · CP 3";
  EXPECT_EQ(BackgroundStatusPoster::Compose(Mirta, true, 0).details, figures);
  // Whole minutes away are taken from 30: 59 s leaves 30, 60 s leaves 29 and 1770 s leaves 1.
  // After 2000 s the difference would be negative, so it stays at 1.
  for (const auto& [away, minutes] : {std::pair{59, 30}, {60, 29}, {1770, 1}, {2000, 1}}) {
    EXPECT_EQ(BackgroundStatusPoster::Compose(Mirta, false, away).details,
              Concat(figures, "\nСвязь закроется через ", minutes, " мин, если не вернуться в игру"));
  }
}

TEST(BackgroundStatusPoster, PacesItsPostsAndAlertsOnceForEachTurn) {
  engine::ScriptedNotice service;
  BackgroundStatusPoster poster(service);
  // A change of HP waits until about two seconds have passed since the last post: after the post
  // at 0.1, those at 1 and 2 are held back and the one at 2.2 goes out. A turn between alive, dead
  // and offline is posted at once, as at 9.2, only 0.1 s after a post. The first state is never a
  // turn, so it raises no alert.
  const struct {
    double now, hp;
    bool offline;
    std::vector<std::string> calls;
    bool holdsBack = false;
  } steps[] = {
      {0, 0, false, {"SetStatus"}},  // he was dead when the player left
      {0.1, 90, false, {"SetStatus", "ClearAlert"}},
      {1, 80, false, {}, true},
      {2, 70, false, {}, true},
      {2.2, 70, false, {"SetStatus"}},
      {9, 70, false, {}},
      {9.1, 60, false, {"SetStatus"}},
      {9.2, 0, false, {"SetStatus", "Alert Персонаж погиб Мирта · ур. 76: нужно воскрешение"}},
      {12, 0, false, {}},
      {12.1, 0, true, {"SetStatus", "Alert Связь с сервером потеряна"}},
      {99, 0, true, {}},
  };
  for (const auto& step : steps) {
    Status status = Mirta;
    status.hp = step.hp;
    status.dead = step.hp == 0;
    const std::size_t before = service.Calls().size();
    poster.Show(status, step.offline, 0, step.now);
    const auto calls = service.Calls();
    // Stops the test on a wrong count, because the loop below indexes the calls by the expected
    // number.
    ASSERT_EQ(calls.size() - before, step.calls.size()) << step.now;
    for (std::size_t i = 0; i < step.calls.size(); ++i) EXPECT_THAT(calls[before + i], StartsWith(step.calls[i]));
    EXPECT_EQ(poster.HoldsBack(), step.holdsBack) << step.now;
  }

  const support::LogLines log;
  service.failing = true;
  poster.Withdraw();
  // The second withdrawal must not log the two failures again.
  poster.Withdraw();
  EXPECT_THAT(log.All(), ElementsAre("[GameConnection] status notice clearStatus: The service failed",
                                     "[GameConnection] status notice clearAlert: The service failed"));
}

}  // namespace
}  // namespace orvessa
