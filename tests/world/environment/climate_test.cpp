/*
 * Pins the climate, sky, sea and weather sounds to fixed results, so that a shifted forecast shows
 * up as a failed comparison. Dates become ticks through Date and go into WorldClimate, whose
 * zones, winter share, day segments and snow cover are checked as exact values and as rules over
 * many days. Clouds, giant and sea are asked by slot number or clock time. The last test feeds
 * binary timelines to ServerWeather under a hand-driven clock, where the order of Apply and Reset
 * decides the outcome.
 */
#include <gmock/gmock.h>

#include <chrono>

#include "support/hex.h"
#include "world/sky/sky_bodies.h"
#include "world/sky/sky_clouds.h"
#include "world/water/world_sea.h"
#include "world/weather/server_weather.h"
#include "world/weather/weather_sounds.h"

// The numbers here were calculated independently of the code: players with different versions must have the same
// weather.
namespace orvessa {
namespace {

using namespace std::chrono_literals;

// Gives midnight UTC, so callers add minutes to reach an hour of that day.
UtcTicks Date(std::chrono::year_month_day date) {
  return FromUnix(std::chrono::sys_seconds(std::chrono::sys_days(date)).time_since_epoch().count());
}

TEST(Climate, GivesEveryPlayerTheSameDay) {
  WorldClimate climate;
  // The minutes in a line add up to a whole day, as in 1088 + 352 = 1440, so time taken from one
  // kind must turn up under another.
  for (
      const auto& [date, tile, line] : std::initializer_list<std::tuple<std::chrono::year_month_day, int, const char*>>{
          {2025y / 7 / 1, 2514, "2025-07-01 tile 25_14 Hot winter 0.00: Clear=1088 Cloudy=352"},
          {2025y / 7 / 1, 2222,
           "2025-07-01 tile 22_22 Warm winter 0.00: Clear=687 Cloudy=625 Drizzle=41 Rain=26 Storm=61"},
          {2025y / 1 / 15, 2018,
           "2025-01-15 tile 20_18 Temperate winter 1.00: Clear=841 Cloudy=274 LightSnow=263 Snow=62"},
          {2025y / 11 / 1, 2016,
           "2025-11-01 tile 20_16 Cool winter 0.50: Clear=665 Cloudy=413 Drizzle=80 Rain=220 Downpour=24 LightSnow=38"},
          {2025y / 1 / 15, 2214,
           "2025-01-15 tile 22_14 Cold winter 1.00: Clear=37 LightSnow=419 Snow=662 Blizzard=322 blizzards 7 (28–59 "
           "min)"},
          {2025y / 7 / 1, 2214,
           "2025-07-01 tile 22_14 Cold winter 0.00: Clear=136 Cloudy=215 LightSnow=354 Snow=489 Blizzard=246 blizzards "
           "6 (24–53 min)"}})
    EXPECT_EQ(climate.DaySummary(Date(date) + 600 * TicksPerMinute, tile), line);
}

TEST(Climate, ZonesAndWinterHaveTheirBorders) {
  using enum ClimateZone;
  for (const auto& [tile, zone] :
       {std::pair{2614, Hot}, {2414, Cold}, {2017, Cool}, {2221, Temperate}, {2125, Temperate}, {2525, Warm}})
    EXPECT_EQ(WorldClimate::ZoneOf(tile), zone) << tile;
  // Winter does not fade evenly: it is still 0.4 on 10 March and gone a day later.
  for (const auto& [date, winter] : {std::pair{2025y / 2 / 28, 1.0f},
                                     {2025y / 3 / 1, 1},
                                     {2025y / 3 / 10, 0.4f},
                                     {2025y / 3 / 11, 0},
                                     {2025y / 10 / 31, 0},
                                     {2025y / 11 / 1, 0.5f}})
    EXPECT_NEAR(WorldClimate::Winter(Date(date)), winter, 1e-6);
}

TEST(Climate, EveryDayIsWhole) {
  for (int day = 0; day < 1500; ++day) {
    int minute = 0;
    // 5 zones and 3 winter shares (0, 0.5, 1) have no common factor, so 1500 days meet each of the
    // 15 pairs 100 times.
    for (const auto& segment : WorldClimate::Build({day, 7, 4, ClimateZone(day % 5)}, float(day % 3) / 2)) {
      ASSERT_EQ(segment.start, minute) << day;
      ASSERT_GT(segment.end, minute) << day;
      minute = segment.end;
    }
    ASSERT_EQ(minute, 1440) << day;
  }
}

TEST(Climate, SnowMeltsDownToTheFloorOnly) {
  const WorldClimate::Weather coldSummer{.zone = ClimateZone::Cold};
  // Melting takes 0.1 in 50 here; 5000 would go far below zero but stops at 0.35. Cover already
  // under that floor stays at 0.1 and is not lifted to it.
  EXPECT_FLOAT_EQ(WorldClimate::SnowStep(0.9f, coldSummer, 50), 0.8f);
  EXPECT_FLOAT_EQ(WorldClimate::SnowStep(0.9f, coldSummer, 5000), 0.35f);
  EXPECT_FLOAT_EQ(WorldClimate::SnowStep(0.1f, coldSummer, 50), 0.1f);
  EXPECT_FLOAT_EQ(WorldClimate::SnowStep(0.1f, {WeatherKind::Snow, 0.5f}, 10), 0.2f);
  EXPECT_FLOAT_EQ(WorldClimate::SnowStep(0.5f, {WeatherKind::Rain, 1, ClimateZone::Warm}, 10), 0.2f);
  EXPECT_GT(WorldClimate().SnowCoverAt(Date(2025y / 1 / 15), 2214), 0.55f);
}

TEST(Climate, CloudsGiantAndSeaGoByTheClock) {
  std::vector<int> kinds;
  for (int slot = 966'000; slot < 966'010; ++slot)
    kinds.push_back(SkyClouds::RegimeAt(slot, 1'007'007, ClimateZone::Warm).kind);
  EXPECT_THAT(kinds, testing::ElementsAre(0, 4, 1, 0, 1, 0, 0, 4, 0, 2));
  EXPECT_NEAR(SkyBodies::GiantPassStart(9660), 1738911217.358, 0.01);
  // Slots last 3000 seconds here, and 1500 seconds in gives the mean of two neighbouring values.
  EXPECT_NEAR(WorldSea::FairWeather(FromUnix(579'000ll * 3000 + 1500), 2222), (0.17684 + 0.37463) / 2, 1e-4);

  SkyClouds clouds;
  EXPECT_EQ(clouds.CurrentRegime(FromUnix(966'000ll * 1800 + 19 * 60), 1'007'007, ClimateZone::Warm),
            SkyClouds::RegimeAt(966'000, 1'007'007, ClimateZone::Warm));
  clouds.Forget();
  // After 29 of its 30 minutes slot 966'000, whose kind is 0, already answers with 4, the kind of
  // slot 966'001 in the list above.
  EXPECT_EQ(clouds.CurrentRegime(FromUnix(966'000ll * 1800 + 29 * 60), 1'007'007, ClimateZone::Warm).kind, 4);
}

TEST(WeatherSounds, AreTheSameEverywhere) {
  const auto rain = WeatherSounds::Rain(22050), thunder = WeatherSounds::Thunder(22050, 1);
  // 88'200 samples at 22'050 a second are 4 seconds; the thunder's 143'325 are 6.5.
  ASSERT_EQ(rain.size(), 88'200u);
  EXPECT_THAT((std::array{rain[0], rain[3000], rain[40'000], rain[88'199]}),
              testing::Pointwise(testing::FloatNear(0.002f), {-0.2969f, -0.0355f, -0.1564f, -0.346f}));
  EXPECT_EQ(thunder.size(), 143'325u);
  EXPECT_EQ(thunder.back(), 0);
  for (const auto& [samples, peak] :
       {std::pair{thunder, 0.95f}, {WeatherSounds::Wind(22050), 0.8f}, {WeatherSounds::Surf(22050), 0.8f}})
    EXPECT_FLOAT_EQ(std::max(std::ranges::max(samples), -std::ranges::min(samples)), peak);
}

// A forecast: cloudy from minute 1000, rain from 1060 to 1120.
Bytes Timeline(std::string_view version, std::string_view millis) {
  // Numbers are little-endian: e8030000 is minute 1000, 3c00 a length of 60 minutes, and the byte
  // after it the kind.
  return support::FromHex(Concat("fe 100f ", version, " 03000000 09000000 ", millis, " 0000803e 0000003f 00000000 02",
                                 "e8030000 3c00 01 00 00000000 0000 0000  24040000 3c00 03 00 0000803f 0000 0000"));
}

TEST(ServerWeather, KeepsTheLastGoodTimelineAndItsClock) {
  ManualClock clock;
  ServerWeather server(clock);
  EXPECT_TRUE(server.Apply(Timeline("02", "1027000000000000"), 0));
  EXPECT_EQ(server.Generation(), 0);
  // The time 1027000000000000 is 10'000 ms; with the 2.5 seconds passed here, UtcNow gives 12.5.
  EXPECT_TRUE(server.Apply(Timeline("01", "1027000000000000"), 2.5));
  // As signed numbers these are -1, the largest 64-bit value and 2^43. The refused calls must
  // leave the clock as it was.
  for (const char* millis : {"ffffffffffffffff", "ffffffffffffff7f", "0000000000080000"})
    EXPECT_THROW(server.Apply(Timeline("01", millis), 0), DataError);
  EXPECT_EQ(SecondsSince1970(server.UtcNow()), 12.5);

  const auto kindAt = [&](int minute, int second) {
    WorldClimate::Weather weather;
    return server.TryAt(FromUnix(minute * 60 + second), weather) ? int(weather.kind) : -1;
  };
  // A segment includes its first second and excludes its end: 1059:59 is still cloudy, 1060:00 is
  // rain, and 1120:00 has no forecast.
  EXPECT_THAT((std::array{kindAt(999, 59), kindAt(1059, 59), kindAt(1060, 0), kindAt(1120, 0)}),
              testing::ElementsAre(-1, 1, 3, -1));

  server.Reset();
  server.Reset();
  EXPECT_EQ(std::tuple(server.Generation(), server.AreaId(), server.UtcNow(), kindAt(1060, 0)),
            std::tuple(2, 0, clock.Utc(), -1));
}

}  // namespace
}  // namespace orvessa
