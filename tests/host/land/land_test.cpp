/*
 * Draws four views of the sample land offscreen, and checks that each takes a moderate number of
 * draw calls and that the host's ground agrees with the server's floor around it.
 */
#include "support/engine/engine_fixture.h"
#include "support/engine/pictures.h"
#include "support/host/land_tour.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

class SampleLand : public EngineFixture {
 protected:
  SampleLand() : EngineFixture({Graphics::Offscreen, 640, 360}) {}
  support::LogLines log;
};

TEST_F(SampleLand, IsDrawnWithinItsBudgetAndCarriesWhereTheServerSays) {
  LandTour tour(engine);
  for (const LandTour::View& view : LandTour::Views) {
    if (!std::set<std::string_view>{"square", "harbour", "towpath", "pass"}.contains(view.name)) continue;
    SCOPED_TRACE(view.name);
    tour.Visit(view);
    KeepPicture(Concat("land-small-", view.name));
    EXPECT_THAT(engine.drawing.statistics.counts.draws, testing::AllOf(testing::Gt(50), testing::Lt(500)));
    // A grid of 20 by 20 places around the view: x runs from 1307 units below it to 1182 above.
    for (int i = 0; i < 400; ++i) {
      const int x = view.at.x + (i % 20 - 10) * 131 + 3, y = view.at.y + (i / 20 - 10) * 127 + 3;
      const double z = sample::FloorZ(x, y, view.at.z);
      if (sample::IsBlocked(x, y, z)) continue;
      const std::optional<float> ground = tour.host.World().TryGround(EnginePosition({x, y, int(z)}));
      // Missing ground counts as height 0, which fails unless the floor is within 6 units of 0.
      EXPECT_NEAR(ground.value_or(0) * ServerUnitsInMetre, z, 6) << x << " " << y;
    }
  }
  EXPECT_THAT(log.All(LogLevel::Warning), testing::IsEmpty());
}

}  // namespace
}  // namespace orvessa
