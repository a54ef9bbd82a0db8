/*
 * Checks the traces that actors leave in snow and on water. Footprints are made by stepping
 * SnowFootprints by hand, while ripples come from ActorTracks, which observes an actor's medium
 * and movement. The weather is declared before the tracks that are built from it.
 */
#include <gmock/gmock.h>

#include "effects/tracks/actor_tracks.h"
#include "state/world/world_entity.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/near.h"
#include "world/weather/world_weather.h"

namespace orvessa {
namespace {

using enum SnowFootprints::Gait;

class Footprints : public EngineFixture {
 protected:
  Footprints() { prints.Tick(0, 0, {}, true); }

  WeatherState weather{.snowCover = 0.2f};
  SnowFootprints prints{engine.drawing, weather};
};

TEST_F(Footprints, AlternateAtEveryStrideAndNeverCatchUp) {
  // Small steps cover 1.01 in all. Prints fall near 0.26, 0.52 and 0.78, and a fourth would need
  // about 1.04.
  for (int i = 0; i <= 100; ++i) prints.Step(1, {0, 0, float(i) * 0.0101f}, Walking);
  ASSERT_EQ(prints.Alive(), 3);
  EXPECT_TRUE(Near(prints.Prints()[0].at, {0.02f, 0.006f, 0.26f}, 0.01f));
  EXPECT_TRUE(Near(prints.Prints()[1].at, {-0.02f, 0.006f, 0.52f}, 0.01f));
  // These three calls add one print between them, though the first alone spans more than five
  // strides.
  prints.Step(1, {0, 0, 2.5f}, Walking);  // a long frame
  prints.Step(1, {0, 0, 2.7f}, Walking);
  prints.Step(1, {0, 0, 5}, Walking);  // a jump
  EXPECT_EQ(prints.Alive(), 4);
  for (int i = 0; i < 1100; ++i) prints.Step(1, {i % 2, 0, 5}, Running);
  EXPECT_EQ(prints.Alive(), 1024);
  prints.Tick(0, 0, {}, false);
  EXPECT_EQ(prints.Alive(), 0);
}

TEST_F(Footprints, ABlizzardCoversThemAndIndoorsThereAreNone) {
  for (const float z : {0.0f, 0.3f}) prints.Step(1, {0, 0, z}, Walking);
  weather = {.rain = 1, .blizzard = 1, .snowCover = 1, .snowing = true, .covered = true};
  prints.Tick(19.9f, 1, {}, true);
  // The print survives 19.9 seconds of blizzard and is gone after 20.1.
  EXPECT_EQ(std::pair(prints.Alive(), prints.Active()), std::pair(1, false));
  prints.Tick(0.2f, 2, {0, 0, -1150}, true);  // the cold zone
  EXPECT_EQ(std::pair(prints.Alive(), prints.Active()), std::pair(0, true));
}

class Ripples : public EngineFixture {
 protected:
  static constexpr Vec3 Harbour{-825, -38, 1520};

  int RingsAfter(double seconds) {
    // Clearing first makes the result the number of new rings alone.
    tracks.ripples.Clear();
    Step(1, seconds);
    tracks.Observe(actor, Harbour, Harbour, actor.moving);
    return int(tracks.ripples.Rings().size());
  }

  ServerWeather server{Clock::System()};
  WorldWeather weather{engine.drawing, server};
  Vec3 player = Harbour;
  ActorTracks tracks{engine.drawing, engine.frame, weather, [this] { return player; }};
  WorldEntity actor;
};

TEST_F(Ripples, ASwimmerSplashesAndThenKeepsHisRhythm) {
  EXPECT_EQ(RingsAfter(0.1), 0);
  actor.movementMedium = WorldEntity::WaterMedium;
  EXPECT_EQ(RingsAfter(0.1), 3);
  EXPECT_FLOAT_EQ(tracks.ripples.Rings()[0].center.y, -37.8f);
  // Braces evaluate the calls from left to right, which the running rhythm needs. At rest the
  // first ring comes between 0.39 and 0.41 seconds after the splash; once he moves, the gap is
  // between 0.31 and 0.33.
  EXPECT_THAT((std::array{RingsAfter(0.39), RingsAfter(0.02), RingsAfter(1.39)}), testing::ElementsAre(0, 1, 0));
  actor.moving = true;
  EXPECT_THAT((std::array{RingsAfter(0.02), RingsAfter(0.31), RingsAfter(0.02)}), testing::ElementsAre(1, 0, 1));
  player.x += 40;
  EXPECT_EQ(RingsAfter(1), 0);
  player = Harbour;
  actor.movementMedium = 0;
  EXPECT_THAT((std::array{RingsAfter(0.1), RingsAfter(5)}), testing::ElementsAre(3, 0));
}

TEST_F(Ripples, TheOneNearestToItsEndMakesRoom) {
  WaterRipples& ripples = tracks.ripples;
  // Ring 7 has 0.1 seconds left after the first tick, so the new ring replaces it. The other 31
  // are then at half their life, with the radius 0.8125, and end together in the second tick.
  for (int i = 0; i < 32; ++i) ripples.Spawn({}, 1, i == 7 ? 0.6f : 1);
  ripples.Tick(0.5f);
  ripples.Spawn({}, 1, 1);
  EXPECT_EQ(std::ranges::count(ripples.Rings(), 0.8125f, &WaterRipples::Ring::Radius), 31);
  ripples.Tick(0.5f);
  EXPECT_EQ(ripples.Rings().size(), 1u);
}

}  // namespace
}  // namespace orvessa
