/*
 * Takes one player through the whole tour, once for each road, and judges it afterwards by the log
 * and by what the servers counted.
 */
#include "sandbox/player/sandbox_tour.h"
#include "sandbox_stage.h"

namespace orvessa {
namespace {

using namespace testing;

class WholeRoad : public TestWithParam<SandboxRoad> {};
INSTANTIATE_TEST_SUITE_P(, WholeRoad, BothRoads, RoadName);

TEST_P(WholeRoad, FromSignInThroughALostConnectionToLeaving) {
  SandboxStage stage(GetParam());
  stage.Live(TakeSandboxTour(&stage.player, &stage.servers, "Странник"));

  const std::vector<std::string> log = stage.log.All();
  auto line = log.begin();
  for (const char* next : {"status: Выбери игровой мир", "Гарук, level 7, being deleted", "Странник, level 1",
                           "Странник is in the world at (82550, 148200) with 10 items", "stands at (82950, 147900)",
                           "Странник speaks", "goes for", "is back at attempt 1", "Странник is in the world",
                           "Странник hits", " falls", "status: Выбери персонажа", "leaves"}) {
    // Each search starts at the line found before, so the texts must come in this order, with
    // anything in between. One line may satisfy two neighbouring texts.
    line = std::find_if(line, log.end(), [next](const std::string& text) { return text.find(next) != text.npos; });
    ASSERT_NE(line, log.end()) << next << " is missing in\n" << PrintToString(log);
  }
  // No packet was dropped and no position corrected: only the cut is logged and reported.
  EXPECT_THAT(stage.log.All(LogLevel::Warning), AllOf(SizeIs(2), Each(HasSubstr("Соединение с"))));
  EXPECT_EQ(stage.log.Count("is put back"), 0);
  EXPECT_EQ(stage.log.Count("Странник falls"), 0);
  // He enters the world twice, but only the first time at the starting place.
  EXPECT_EQ(stage.log.Count("is in the world at (82550, 148200)"), 1) << "it comes back where it was";
  EXPECT_EQ(stage.log.Count(stage.servers.Password()), 0);
  // Two tunnels on the tunnelled road: one for the first entry and one after the cut.
  EXPECT_EQ(stage.servers.Reached(SandboxStep::GameTunnel), GetParam() == SandboxRoad::Tunnelled ? 2 : 0);

  // The connections must be gone before the players are counted.
  WaitUntil([&] { return stage.servers.Connections() == 0; });
  EXPECT_EQ(stage.servers.PlayersInWorld(), 0);
}

}  // namespace
}  // namespace orvessa
