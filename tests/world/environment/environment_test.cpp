/*
 * Drives the whole world environment through simulated time and reads back what it leaves in the
 * scene, the shader globals, the audio mix and the screen. Tests set a preview weather or minute,
 * move the eye, pass time in small steps and then compare. The environment, the fixture and the
 * tests share one engine, so a value such as the fog or the sun can be written by either side.
 * Effects fade or wait for probes, so the time passed before a comparison is part of what is
 * tested. The sea map at the end is checked by itself, without the engine.
 */
#include <gmock/gmock.h>

#include "../surfaces/chunk_fixture.h"
#include "engine/audio/audio.h"
#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "runtime/workers.h"
#include "settings/sound/game_audio_settings.h"
#include "support/allocations.h"
#include "support/engine/near.h"
#include "support/engine/scripted_services.h"
#include "world/ground/world_surface_chunk.h"
#include "world/world_features.h"

namespace orvessa {
namespace {

using Graphic = GameGraphicsSettings;

// Member order matters: world is built from clock, and around, weather and state are references
// into world, so they must come after it. The eye with its camera is declared last and is
// therefore destroyed first.
class Environment : public ChunkFixture {
 protected:
  Environment() {
    clock.SetUtc(FromUnix(1'751'371'200));  // 1 July 2025, noon
    engine.scene.mainCamera = camera;
    weather.preview = 0;
    GameDisplaySettings::SetPreset(PicturePreset::Standard);
  }

  // Rounding is needed because 1.2 / 0.1 comes out just below 12 in binary floating point; plain
  // truncation would lose a step.
  void Pass(double seconds) { Step(int(std::lround(seconds / 0.1)), 0.1); }
  void ShowMinute(float minute) {
    around.sky.previewMinute = minute;
    Pass(1.2);
  }
  Vec4 Global(std::string_view name) const { return engine.drawing.globals.Vector(PropertyId(name)); }

  ManualClock clock;
  WorldFeatures world{engine, clock};
  WorldEnvironment& around = world.environment;
  WorldWeather& weather = around.weather;
  const WeatherState& state = weather.State();
  Surroundings& scene = engine.drawing.surroundings;
  Owned<SceneObject> eye{SceneObject::Create("eye")};
  Camera& camera = eye->Add<Camera>();
};

TEST_F(Environment, RainEndsBeforeSnowBeginsAndSwitchingOffGivesTheLightBack) {
  weather.preview = 2;
  Pass(9);
  EXPECT_EQ(std::tuple(state.region, state.rain, state.storm), std::tuple(2'006'006, 1.0f, true));
  // The angle is measured from +y towards +x, so 294 degrees at strength 2.4 is about (-2.19,
  // 0.98).
  EXPECT_TRUE(
      Near(Vec3(state.wind, 0), Vec3(std::sin(glm::radians(294.0f)), std::cos(glm::radians(294.0f)), 0) * 2.4f));
  StepUntil([&] { return std::ranges::max(engine.audio.Mix(2000)) > 0.05f; });
  EXPECT_FLOAT_EQ(weather.Voice().RainVolume(), 0.6f * GameAudioSettings::Gain(GameAudioChannel::Ambience));

  weather.preview = 7;
  // Stops at the first step with snow, the moment when leftover rain would still be visible.
  StepUntil([&] { return state.snowing; });
  EXPECT_LT(state.rain, 0.01f);
  Pass(5);
  EXPECT_EQ(std::tuple(state.blizzard, scene.fog.start, camera.farPlane), std::tuple(1.0f, 1.0f, 45.0f));
  EXPECT_NEAR(weather.SunScale(), 0.62f, 0.01f);
  EXPECT_NEAR(weather.AmbientScale(), 0.82f, 0.01f);
  EXPECT_FLOAT_EQ(Global("_OVRainFall").w, 0.042f);

  // Ten steps pass after switching off, yet the revision may rise by one only: the light is given
  // back once, not step by step.
  const int revision = weather.Revision();
  Graphic::SetWeather(WeatherQuality::Off);
  Pass(1);
  EXPECT_EQ(std::tuple(weather.Revision(), weather.SunScale(), Global("_OVSnow").x),
            std::tuple(revision + 1, 1.0f, 0.0f));
}

TEST_F(Environment, ARoofSheltersAndWallsMakeAHouse) {
  Put("roof", {{0, 5, 0}, {}, {9, 0.2f, 9}}, stone);
  Await(WorldSurfaceChunk::Build(anchor, {}));
  Pass(4);
  EXPECT_EQ(std::tuple(state.sheltered, state.covered, around.motes.Shown()),
            std::tuple(true, false, WorldMotes::Mode::Dust));

  eye->SetPosition({0, -11, 0});  // now it is the roof of a hall
  // The roof is now 16 above the eye instead of 5. Shelter ends first, covered follows after a
  // further probe, and the motes change last, about four seconds after shelter ends.
  StepUntil([&] { return !state.sheltered; });
  EXPECT_FALSE(state.covered) << "one probe is not enough";
  Pass(2);
  EXPECT_EQ(std::tuple(state.covered, state.cover, around.motes.Shown()),
            std::tuple(true, 0.0f, WorldMotes::Mode::Dust));
  Pass(2);
  EXPECT_EQ(around.motes.Shown(), WorldMotes::Mode::Cellar);
}

TEST_F(Environment, SunAndMoonKeepTheirHours) {
  around.sky.baseLightForward = {0, -1, -1};
  // Sunrise is at minute 360 and sunset at 1440, so the sun is highest halfway, at 900, with an
  // elevation of 55 degrees (sine 0.8192). It is lowest at 180, halfway through the shorter night.
  for (const auto& [minute, sun] : {std::pair{360, Vec3(1, 0, 0)},
                                    {900, {0, 0.8192f, 0.5736f}},
                                    {1440, {-1, 0, 0}},
                                    {180, {0, -0.8192f, -0.5736f}}}) {
    ShowMinute(float(minute));
    EXPECT_TRUE(Near(around.sky.SunDirection(), sun)) << minute;
    // The light must point downwards even at minute 180, when the sun itself is below the horizon.
    EXPECT_LT((scene.sun.rotation * Vec3(0, 0, 1)).y, -0.23f) << "the light never grazes";
  }
  // The moon's time runs across midnight, from 15 minutes before sunset to 15 minutes after
  // sunrise.
  for (const auto& [minute, up] : {std::pair{1424, false}, {1425, true}, {374, true}, {375, false}}) {
    ShowMinute(float(minute));
    EXPECT_EQ(Global("_OVIceMoon").w > 0, up) << minute;
  }
  ShowMinute(360);
  EXPECT_NEAR(around.sky.Now().day, 0.118f, 0.001f);
  EXPECT_NEAR(around.sky.Night(), 0.017f, 0.001f);
  const int revision = around.sky.Revision();
  Pass(5);
  EXPECT_EQ(around.sky.Revision(), revision);

  Graphic::SetDayNight(false);
  Step();
  EXPECT_EQ(std::tuple(scene.probe, scene.sun.rotation, Global("_OVFogGlow")),
            std::tuple(BaseLight().probe, BaseLight().sun.rotation, Vec4(0)));
}

TEST_F(Environment, FogBlendsAcrossABorderAndFollowsHazeAndWater) {
  // Just the first entry is usable. The others have a colour of two parts, an end equal to the
  // start, or a one-digit tile name; they are skipped without an error, while a wrong schema
  // version throws.
  around.fog.zones = ZoneFog::Parse(R"({"schema_version":1,"tiles":[
    {"tile":"21_18","color":[255,128,256],"start":1000,"end":5000},
    {"tile":"20_18","color":[1,2],"start":1,"end":2}, {"tile":"20_18","color":[1,2,3],"start":2,"end":2},
    {"tile":"9_20","color":[1,2,3],"start":1,"end":2}]})");
  EXPECT_EQ(around.fog.zones.For(920), Fog{});
  EXPECT_THROW(ZoneFog::Parse(R"({"schema_version":2,"tiles":[]})"), DataError);
  Step();
  EXPECT_EQ(std::pair(scene.fog.start, scene.fog.end), std::pair(30.0f, 150.0f));
  eye->SetPosition({-327.7f, 0, 0});
  Pass(0.5);
  // The end of 5000 in the file becomes a far plane of 100.
  EXPECT_NEAR(camera.farPlane, 100, 0.01f);
  EXPECT_EQ(around.fog.StreamingFarClip(), 50);
  GameDisplaySettings::SetHaze(0);
  Pass(0.6);
  // The colour part 256 wraps to 0 as a byte, hence no blue.
  EXPECT_EQ(std::pair(scene.fog.start, scene.fog.color), std::pair(40.0f, Color{1, 128 / 255.0f, 0}));

  eye->SetPosition({-825, -39, 1520});  // in the harbour
  Pass(0.4);
  EXPECT_EQ(std::pair(scene.fog.start, scene.fog.end), std::pair(0.0f, 9.0f));
  camera.SetEnabled(false);
  Step();
  EXPECT_FALSE(scene.fog.on || scene.sky || state.active);
}

TEST_F(Environment, LightDoesNotCreepAndTakesWhatOthersWrite) {
  GameDisplaySettings::SetAmbient(2);
  GameDisplaySettings::SetSun(1.6f);
  ShowMinute(900);
  // This must be a copy: scene refers to the live object, which changes in the loop below.
  const Surroundings first = scene;
  EXPECT_FLOAT_EQ(first.sun.intensity, BaseLight().sun.intensity * 1.6f);
  // An hour of one-second steps runs through two and a half previewed days. The comparison
  // afterwards is exact, so a light scaled from its own last value, instead of from a kept base,
  // would fail.
  for (int second = 0; second < 3600; ++second) {
    around.sky.previewMinute = float(second % 1440);
    Step(1, 1);
  }
  ShowMinute(900);
  EXPECT_EQ(std::tuple(scene.probe, scene.sun.intensity, scene.sun.color),
            std::tuple(first.probe, first.sun.intensity, first.sun.color));

  // An intensity written from outside counts as the new base, so 1 becomes 1.6 under the sun
  // setting. Three overwrites give one log line.
  for (int turn = 0; turn < 3; ++turn) {
    scene.ambient = {0.1f * float(turn + 1), 0, 0};
    scene.sun.intensity = 1;
    Pass(1);
  }
  EXPECT_EQ(std::tuple(scene.probe, scene.sun.intensity), std::tuple(first.probe, 1.6f));
  EXPECT_EQ(log.Count("[OVDisplay] scene lighting was overwritten"), 1);
}

TEST_F(Environment, ThePicturePassRunsOnlyWhenNeededAndTheBacklightIsWrittenAgain) {
  const auto screen = std::make_shared<ScriptedScreen>();
  engine.device.screen = screen;
  EXPECT_FALSE(engine.drawing.picture.on);
  GameDisplaySettings::SetColorVision(ColorVision::Deuteranopia);
  GameDisplaySettings::SetCustomBacklight(true);
  GameDisplaySettings::SetBacklight(0.4f);
  Step();
  EXPECT_TRUE(engine.drawing.picture.on);
  EXPECT_TRUE(Near(engine.drawing.picture.mixer * Vec3(1, 0, 0), {1, 0.16279f, 0.45469f}));

  screen->brightness = 1;
  Step();
  // A step alone does not fight a brightness set elsewhere; the resume event below brings 0.4
  // back.
  EXPECT_EQ(screen->brightness, 1);
  engine.pauseChanged.Raise(false);
  Step();
  EXPECT_EQ(screen->brightness, 0.4f);
}

TEST_F(Environment, GlowsAreRankedMergedAndStrongerAtNight) {
  // Report takes sums together with their weight, so colour and place are multiplied by the same 9
  // and average out to the values given.
  const auto offer = [&](Vec3 place, float extent, Vec3 color = {1, 0.5f, 0}) {
    around.glows.Report(color * 9.0f, 9, place * 9.0f, extent, &Texture::White(), false);
  };
  ShowMinute(900);
  // Offers are repeated in each step because a glow has to be reported anew to stay.
  StepUntil([&] { return offer({}, 0.1f), around.glows.Drawn() > 0; });
  Step();
  for (const auto& [apart, glows] : {std::pair{0.29f, 1}, {0.31f, 2}}) {
    offer({0, 0, 1}, 0.2625f);  // half a metre
    offer({apart, 0, 1}, 0.2f);
    Step();
    EXPECT_EQ(around.glows.Drawn(), glows);
  }
  const float byDay = engine.drawing.globals.Vectors(PropertyId("_OVGlows"))[1].r;
  ShowMinute(180);
  for (int i = 70; i > 0; --i) offer({0, 0, i}, 0.2625f);
  Step();
  const std::span<const Vec4> glows = engine.drawing.globals.Vectors(PropertyId("_OVGlows"));
  // A glow takes two vectors, place then colour, so index 62 is the place of the 32nd glow.
  // Offered from far to near, 70 glows must come out nearest first.
  EXPECT_TRUE(Near({glows[0].z, glows[62].z, glows[1].r / byDay}, {1, 32, 0.9f / 0.32f}));
}

TEST_F(Environment, OnceWarmItAllocatesNothing) {
  weather.preview = 4;
  eye->SetPosition({-825, -36, 1500});
  ShowMinute(100);
  StepUntil([&] { return weather.Settled() && engine.drawing.globals.Holds(PropertyId("_OVRainFall")); });
  Pass(20);
  // Background work has to end before counting starts, or its allocations would fall into the
  // measured ten seconds.
  StepUntil([&] { return WorkersAreIdle(); });
  Pass(1);
  const support::Allocations allocations;
  Pass(10);
  EXPECT_EQ(allocations.Count(), 0);
}

TEST(SeaMap, OnlyLargeBodiesAreSea) {
  constexpr int Tile = 32768;
  // Two bodies of water that cover 2.3 tiles together.
  const auto sea = [](int step) {
    // The boxes cover 4096 / 32768 = 0.125 and 71270 / 32768 = 2.175 tiles. Surfaces up to 60
    // apart count as one body of 2.3; at 61 the larger stands alone.
    return SeaMap::Of(std::array<WaterZones::Box, 2>{{{0, 0, 4096, Tile, -900, 0}, {-71270, 0, 0, Tile, -900, step}}});
  };
  EXPECT_NEAR(sea(60).largestTiles, 2.3, 0.001);
  EXPECT_NEAR(sea(61).largestTiles, 2.175, 0.001);
  EXPECT_NEAR(sea(0).ExposureAt({300, 2, 100}), 0.5f, 0.001f);
  EXPECT_NEAR(sea(0).ExposureAt({300, 6, 100}), 0.25f, 0.001f);
  EXPECT_EQ(sea(0).ExposureAt({300, 0, -20}), 0);
  // Half a tile of water is too little to be sea, so no cells are kept.
  EXPECT_TRUE(SeaMap::Of(std::array<WaterZones::Box, 1>{{{0, 0, Tile / 2, Tile, -900, 0}}}).cells.empty());
}

}  // namespace
}  // namespace orvessa
