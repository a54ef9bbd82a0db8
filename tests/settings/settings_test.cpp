/*
 * Checks settings, heat throttling and battery estimates through their public calls. The settings
 * cases share the fixture's Engine, whose device facts they rewrite, and static settings classes
 * that keep their values in Prefs. A case changes facts or stored values, calls Restart where they
 * must be read anew, and compares the chosen value with the effective one or with what reached the
 * engine. The battery forecast and decline cases need no engine and pass their times in as
 * numbers.
 */
#include <gmock/gmock.h>

#include "engine/audio/audio.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "measure/perf_flags.h"
#include "settings/controls/control_settings.h"
#include "settings/graphics/game_display_settings.h"
#include "settings/graphics/game_graphics_settings.h"
#include "settings/power/battery_forecast.h"
#include "settings/power/battery_saver_policy.h"
#include "settings/power/thermal_governor.h"
#include "settings/sound/game_audio_settings.h"
#include "settings/sound/voice_chat_preferences.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

using Graphic = GameGraphicsSettings;
using Display = GameDisplaySettings;

// With no thermal status and no headroom, the governor has just the battery temperature to judge
// by, so celsius alone steers its level.
struct HotBattery final : Power {
  BatteryFigures Battery() override {
    if (broken) throw IoError("no sensor");
    return {.celsius = celsius};
  }
  bool IsSaving() override { return false; }
  std::optional<int> ThermalStatus() override { return {}; }
  std::optional<float> ThermalHeadroom(int) override { return {}; }
  float celsius = 30;
  bool broken = false;
};

// The device is a phone, unless a case says otherwise.
class Settings : public testing::Test {
 protected:
  Settings() { engine.device.facts.isPhone = true; }
  // Plays a new start of the app on the given device: what was written to Prefs stays. The facts
  // must be set before the resets, since automatic values depend on them. Leaving out gpu clears
  // the previous name.
  void Restart(int memoryMb, std::string gpu = {}) {
    engine.device.facts.memoryMb = memoryMb;
    engine.device.facts.gpu = std::move(gpu);
    Graphic::Reset();
    Display::Reset();
  }

  Engine engine{{.graphics = Graphics::None}};
};

TEST_F(Settings, AutoSuitsTheDevice) {
  struct Case {
    int memory;
    const char* gpu;
    int characters;
    float distance;
    WeatherQuality weather;
  };
  // Memory picks the tier and a weaker GPU holds it down: 4096 MB gives distance 288 and 6145 MB
  // with a Mali-G710 gives 512, but 8192 MB with an Adreno 618 stays at 288.
  for (const Case& c : {Case{3072, "", 64, 128, WeatherQuality::Simple},
                        {4096, "Adreno (TM) 650", 128, 288, WeatherQuality::Full},
                        {8192, "Adreno (TM) 618", 128, 288, WeatherQuality::Simple},
                        {8192, "mali-g57 MC2", 128, 288, WeatherQuality::Simple},
                        {6145, "Mali-G710", 0, 512, WeatherQuality::Full}}) {
    Restart(c.memory, c.gpu);
    EXPECT_EQ(std::tuple(Graphic::CharacterLimit(), Graphic::CameraDrawDistance(), Graphic::Weather()),
              std::tuple(c.characters, c.distance, c.weather))
        << c.memory << c.gpu;
    EXPECT_FALSE(Graphic::Msaa());
  }
  Graphic::SetPreset(GraphicsPreset::High);
  EXPECT_TRUE(Graphic::Msaa());
}

TEST_F(Settings, AChangedValueOutlivesARestartAndBadOnesAreMended) {
  Restart(8192);
  Graphic::SetShadows(ShadowQuality::Far);
  Graphic::SetCharacterLimit(8);
  Graphic::SetFrameRate(144);
  EXPECT_EQ(engine.targetFrameRate, 144);
  Prefs().Set("mobile.graphics.weather", 7);
  Prefs().Set("mobile.graphics.animation", 100);
  Restart(2048);
  EXPECT_EQ(Graphic::Preset(), GraphicsPreset::Custom);
  EXPECT_EQ(Graphic::ShadowDistance(), 48);
  EXPECT_EQ(Graphic::CharacterLimit(), 16);
  EXPECT_EQ(Graphic::AnimationDetail(), 64);
  EXPECT_EQ(Graphic::Weather(), WeatherQuality::Simple);

  // The saver lowers what is in effect, not what was chosen: the 144 set above still stands, and
  // the bench flag below brings it out again.
  Graphic::SetBatterySaver(true);
  EXPECT_EQ(std::tuple(engine.targetFrameRate, Graphic::ShadowDistance(), Graphic::FixedRenderScale(),
                       Graphic::EffectiveAnimationDetail(), Graphic::EffectiveEffects()),
            std::tuple(30, 0, 0.7f, 16, EffectsQuality::Mine));
  PerfFlags::Set("bench", 1);
  EXPECT_EQ(Graphic::EffectiveFrameRate(), 144);
  Graphic::RestoreDefaults();
  EXPECT_EQ(std::tuple(Graphic::Shadows(), Graphic::FrameRate(), Graphic::BatterySaver()),
            std::tuple(ShadowQuality::Off, 30, true));
}

TEST_F(Settings, FrameRatesAreThoseOfTheScreen) {
  // A phone's rates are rounded, sorted and freed of repeats, with 30 added: 59.94 and 60 become
  // one 60, and 1000 is dropped. On a PC the first rate bounds the list, so {90, 60, 144} stops at
  // 90, while 59 is offered as 60.
  const std::tuple<bool, std::vector<float>, std::vector<int>> table[] = {
      {true, {}, {30, 60, 90, 120}},
      {true, {59.94f, 60}, {30, 60}},
      {true, {144, 60, 90, 1000}, {30, 60, 90, 144}},
      {true, {60, 144}, {30, 60, 144}},
      {false, {}, {30, 60}},
      {false, {59, 60, 144}, {30, 60}},
      {false, {90, 60, 144}, {30, 60, 90}},
      {false, {50, 60}, {30, 50}}};
  for (const auto& [phone, rates, choices] : table) {
    engine.device.facts.isPhone = phone;
    engine.device.facts.refreshRates = rates;
    EXPECT_EQ(Graphic::FrameRateChoices(), choices);
  }
}

TEST_F(Settings, APcBeginsWithSixtyFramesAndMakesNoneThatItsScreenDoesNotShow) {
  engine.device.facts.isPhone = false;
  engine.device.facts.refreshRates = {50};
  Restart(8192);
  EXPECT_EQ(Graphic::FrameRate(), 50);
  engine.device.facts.refreshRates = {144, 60};
  Restart(8192);
  EXPECT_EQ(Graphic::EffectiveFrameRate(), 60);
  Graphic::SetFrameRate(30);
  Restart(8192);
  EXPECT_EQ(Graphic::EffectiveFrameRate(), 30);
  Graphic::SetFrameRate(144);
  EXPECT_EQ(Graphic::EffectiveFrameRate(), 144);
  engine.device.facts.refreshRates = {60};  // the window is moved to another monitor
  EXPECT_EQ(Graphic::EffectiveFrameRate(), 60);
}

TEST_F(Settings, HeatHoldsBackAtOnceAndLetsGoSlowly) {
  Graphic::SetFrameRate(120);
  HotBattery battery;
  // Heat acts on the first reading, cooling one level at a time. The wait begun by 40.9 at 20 s is
  // broken by 41 at 100 s, or level 1 would come at 110. The next wait starts at 110: 80 s are too
  // few, 90 s give level 1 at 200, and another 90 give 0 at 290.
  const std::tuple<double, float, int> course[] = {{0, 42.6f, 2},  {10, 41.5f, 2}, {20, 40.9f, 2}, {100, 41, 2},
                                                   {110, 38.f, 2}, {190, 38.f, 2}, {200, 38.f, 1}, {290, 38.f, 0}};
  for (const auto& [now, celsius, level] : course) {
    battery.celsius = celsius;
    ThermalGovernor::Tick(now, &battery);
    EXPECT_EQ(ThermalGovernor::Level(), level) << now;
    EXPECT_EQ(engine.targetFrameRate, level == 2 ? 30 : level == 1 ? 60 : 120);
  }
  battery.celsius = 50;
  ThermalGovernor::Tick(300, &battery);
  EXPECT_EQ(std::tuple(Graphic::NameplateDistance(), Graphic::EffectiveCharacterLimit(256)), std::tuple(5, 32));
  ThermalGovernor::SetEnabled(false);
  ThermalGovernor::Tick(310, &battery);
  EXPECT_EQ(engine.targetFrameRate, 120);
}

TEST_F(Settings, ABrokenSensorDoesNotThrottleForGood) {
  const support::LogLines log;
  HotBattery battery;
  battery.celsius = 41;
  ThermalGovernor::Tick(0, &battery);
  ASSERT_EQ(ThermalGovernor::Level(), 1);
  battery.broken = true;
  // A failed reading must not stand for the last known 41: after the 90 s from 10 to 100 the level
  // is let go. Three failures leave one log line.
  for (const double now : {10, 50, 100}) ThermalGovernor::Tick(now, &battery);
  EXPECT_EQ(ThermalGovernor::Level(), 0);
  EXPECT_EQ(log.Count("OVThermal probes unavailable: no sensor"), 1);
}

TEST_F(Settings, ThePictureIsSavedOnceAfterItsLastEdit) {
  EXPECT_EQ(Display::Current().ambient, 1.41f);
  EXPECT_FALSE(Display::NeedsPostProcessing());
  Display::SetPreset(PicturePreset::Vivid);
  engine.Step(0.4);
  Display::SetSaturation(-150);
  Display::SetSun(NAN);
  engine.Step(0.9);
  // The wait counts from the last edit: 0.9 s after it is too early, though the preset was set 1.3
  // s ago, and 1.1 s is enough. After that nothing is pending.
  EXPECT_FALSE(Display::FlushIfDue(false));
  engine.Step(0.2);
  EXPECT_TRUE(Display::FlushIfDue(false));
  EXPECT_FALSE(Display::FlushIfDue(true));

  Restart(4096);
  EXPECT_EQ(
      std::tuple(Display::Preset(), Display::Current().contrast, Display::Current().saturation, Display::Current().sun),
      std::tuple(PicturePreset::Custom, 15, -100, 1.05f));
  EXPECT_TRUE(Display::NeedsPostProcessing());
  Display::SetCompare(true);
  EXPECT_FALSE(Display::NeedsPostProcessing());
  Prefs().Set("mobile.display.preset", 9);
  Restart(4096);
  EXPECT_EQ(Display::Current(), Display::Picture());
}

TEST_F(Settings, TheMasterVolumeActsThroughTheListener) {
  using Audio = GameAudioSettings;
  Audio::SetMaster(0.5f, true);
  Audio::Set(GameAudioChannel::Combat, 0.8f, true);
  // Gain leaves the master out: the listener already scales by 0.5, and 0.4 here would apply it
  // twice.
  EXPECT_EQ(std::tuple(engine.audio.volume, Audio::Gain(GameAudioChannel::Combat)), std::tuple(0.5f, 0.8f));
  EXPECT_EQ(Prefs().GetFloat("mobile.audio.Combat.volume"), 0.8f);
  const int revision = Audio::Revision();
  for (int twice = 0; twice < 2; ++twice) Audio::SetMaster(NAN, false);
  EXPECT_EQ(std::tuple(Audio::Revision(), Audio::Master(), engine.audio.volume, Audio::Gain(GameAudioChannel::Combat)),
            std::tuple(revision + 1, 0.5f, 0, 0));
}

TEST_F(Settings, PlainChoicesReadWithinTheirRange) {
  Prefs().Set("mobile.ui.left", 1);
  EXPECT_FALSE(ControlSettings::LoadLeftHanded());
  ControlSettings::leftHanded.Set(true);
  EXPECT_TRUE(ControlSettings::LoadLeftHanded());
  Prefs().Set("mobile.controls.camera-mode", 2);
  Prefs().Set("mobile.controls.joystick-size", 9.f);
  EXPECT_EQ(ControlSettings::cameraMode(), CameraControlMode::Fast);
  EXPECT_EQ(ControlSettings::joystickSize(), 1.2f);
  for (const auto [stored, routes] : {std::pair(0, 1), {16, 1}, {11, 11}, {31, 15}}) {
    Prefs().Set("mobile.voice.routes", stored);
    // 16 names none of the four low bits, so SetRoutes must leave the stored value alone. Reading
    // masks with 15 and turns an empty result into 1: 31 gives 15, 16 gives 1.
    VoiceChatPreferences::SetRoutes(16);
    EXPECT_EQ(VoiceChatPreferences::Routes(), routes);
  }
}

TEST(BatteryForecast, FollowsThePaceOfTheSteps) {
  BatteryForecast forecast;
  const auto sample = [&](int second, float level) { forecast.Sample(second, {level, BatteryStatus::Discharging}); };
  // The integer division drops the level one percent every 180 s, like a coarse gauge: 3 percent
  // in 540 s is 20 an hour, and 50 percent lasts 2.5 hours. Without further steps the pace sinks,
  // to 3 percent in 1080 s, or 10 an hour.
  for (int second = 0; second <= 540; ++second) sample(second, 0.53f - float(second / 180) / 100);
  EXPECT_NEAR(forecast.TryEstimate(540).value().hours, 2.5, 0.01);
  for (int second = 541; second <= 1080; ++second) sample(second, 0.5f);
  EXPECT_NEAR(forecast.TryEstimate(1080).value().percentPerHour, 10, 0.05);
  sample(1093, 0.5f);
  EXPECT_FALSE(forecast.TryEstimate(1093));
}

TEST(BatteryForecast, TakesWhatTheDeviceMeasures) {
  BatteryForecast forecast;
  // -450 counts as milliamps, not microamps: 3,000,000 microampere hours are 3000 mAh, which last
  // 6.67 hours.
  forecast.Sample(
      0, {.level = 0.75f, .status = BatteryStatus::Discharging, .microamps = -450, .microampHours = 3'000'000});
  EXPECT_NEAR(forecast.TryEstimate(0).value().hours, 3000.0 / 450, 0.01);
  forecast.Sample(
      1, {.level = 0.75f, .status = BatteryStatus::Charging, .microamps = 900'000, .microampHours = 3'000'000});
  EXPECT_FALSE(forecast.TryEstimate(1));
  forecast.Sample(2, {.level = 0.75f, .status = BatteryStatus::Charging, .secondsToFull = 1800});
  EXPECT_NEAR(forecast.TryEstimate(2).value().percentPerHour, 50, 0.01);
}

TEST(BatterySaverPolicy, ADeclineHoldsForThreeHoursUnlessTheBatteryWasCharged) {
  // A decline at second 1000 still holds 7200 s later. It ends when the level has risen from 0.25
  // to 0.31, after 14400 s, or when the clock reads 900, before the decline itself.
  EXPECT_TRUE(BatterySaverPolicy::DeclineHolds(1000, 0.25f, 8200, 0.24f, false));
  EXPECT_FALSE(BatterySaverPolicy::DeclineHolds(1000, 0.25f, 8200, 0.31f, false));
  EXPECT_FALSE(BatterySaverPolicy::DeclineHolds(1000, 0.25f, 15400, 0.24f, false));
  EXPECT_FALSE(BatterySaverPolicy::DeclineHolds(1000, 0.25f, 900, 0.24f, false));
}

}  // namespace
}  // namespace orvessa
