/*
 * Loads, checks and stores the choices of graphics and power, and derives the values in force from
 * them. On first access a custom setup reads its own keys, while any other preset is computed from
 * the device's memory and GPU. Store writes the choices, raises the revision, updates the engine
 * and then tells the listeners. The effective values are computed on each call and never written
 * back, so the player's choice returns when the battery saver or the heat no longer limits it.
 */
#include "settings/graphics/game_graphics_settings.h"

#include <algorithm>
#include <set>

#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/render/drawing.h"
#include "measure/perf_flags.h"
#include "runtime/reset.h"
#include "runtime/text.h"
#include "settings/power/battery_saver_policy.h"
#include "settings/power/thermal_governor.h"
#include "settings/stored.h"

namespace orvessa {
namespace {

using Settings = GameGraphicsSettings;

constexpr std::string_view FrameRateKey = "mobile.fps";
constexpr StoredFlag StoredBatterySaver{"mobile.graphics.battery-saver", false};
constexpr StoredFlag StoredIdleSaver{"mobile.graphics.idle-fps", true};
constexpr int LowFrameRate = 30, UsualFrameRate = 60, HighestFrameRate = 480;

std::string Key(std::string_view name) { return Concat("mobile.graphics.", name); }

bool ReadFlag(std::string_view name, bool otherwise) { return Prefs().GetInt(Key(name), otherwise) != 0; }

// 0 leaves the limit to the device and must escape the clamp. Other values are forced into the
// range: 5 becomes 16, 1000 becomes 256.
int ValidCharacterLimit(int limit) {
  return limit == 0 ? 0 : Clamp(limit, Settings::MinimumCharacterLimit, Settings::MaximumCharacterLimit);
}

// Only the ends of the list matter here: 20 stays 20, 100 becomes 64.
int ValidAnimationDetail(int count) {
  return Clamp(count, Settings::AnimationDetailLimits.front(), Settings::AnimationDetailLimits.back());
}

// Without an engine, default facts stand in. They are static so that the returned reference stays
// valid.
const DeviceFacts& Facts() {
  static const DeviceFacts none;
  return Engine::Exists() ? Engine::Current().device.facts : none;
}

// The highest useful frame rate. A PC's screen may be set to less than it supports, and rendering more frames than that
// would only look like an overloaded GPU.
int MostFramesShown() {
  if (Facts().isPhone) return HighestFrameRate;
  const int rate = Settings::ScreenRefreshRate();
  // Only 59 to 61 snap to 60; 75 or 144 pass unchanged.
  return std::abs(rate - UsualFrameRate) <= 1 ? UsualFrameRate : rate;  // 59.94 may come as 59
}

// Returns the rate if it is valid, otherwise the default: on a phone the one that saves battery.
int ValidFrameRate(int rate) {
  const bool phone = Facts().isPhone;
  // On a phone 30 is below the accepted range but is also the default, so 30 still results in 30,
  // as does 45. On a PC both are accepted as they are.
  if (rate >= (phone ? UsualFrameRate : LowFrameRate) && rate <= HighestFrameRate) return rate;
  return phone ? LowFrameRate : std::min(UsualFrameRate, MostFramesShown());
}

// The first number behind the family's name; 0 without one.
int ModelNumber(std::string_view name, std::string_view family) {
  int number = 0;
  // If the family is missing, the search starts at npos and finds nothing, so the result is 0.
  // "Adreno (TM) 650" gives 650.
  std::size_t at = name.find_first_of("0123456789", FindNoCase(name, family));
  // The limit on the number stops the loop at six significant digits, long before an int could
  // overflow.
  for (; at < name.size() && name[at] >= '0' && name[at] <= '9' && number <= 99999; ++at)
    number = 10 * number + (name[at] - '0');
  return number;
}

template <class T>
T ByChoice(auto choice, std::initializer_list<T> values) {
  // Uses the enum's number as an index without a bounds check, so each list needs one value per
  // possible choice, in the enum's order.
  return values.begin()[int(choice)];
}

}  // namespace

// Clears everything but the revision. Since loaded becomes false, the next Get loads again.
void Settings::Reset() { state = {.revision = state.revision}; }

void Settings::Load() {
  AddRuntimeReset(Reset);
  // Must be set before DefaultWeather is called below: that goes through Get, which would
  // otherwise call Load again without end.
  state.loaded = true;
  // Memory and GPU tier come before the weather and the preset, because both are derived from
  // them.
  state.memoryMegabytes = Facts().memoryMb;
  state.lowTierGpu = IsLowTierGpu(Facts().gpu);
  state.preset = ReadChoice(Key("preset"), GraphicsPreset::Auto, GraphicsPreset::Custom);
  state.frameRate = ValidFrameRate(Prefs().GetInt(FrameRateKey));
  state.dayNight = ReadFlag("daynight", true);
  state.skyBodies = ReadFlag("sky-bodies", true);
  state.weather = ReadChoice(Key("weather"), DefaultWeather(), WeatherQuality::Full);
  state.batterySaver = StoredBatterySaver();
  state.idleSaver = StoredIdleSaver();
  // Applies a preset again at every start, for the current device.
  state.preset == GraphicsPreset::Custom ? LoadCustom() : ApplyPreset();
}

// Runs only for the Custom preset. The last argument of each ReadChoice is the enum's last value
// and has to follow when a value is appended.
void Settings::LoadCustom() {
  state.resolution = ReadChoice(Key("resolution"), RenderResolution::Dynamic, RenderResolution::Scale55);
  state.msaa = ReadFlag("msaa", false);
  state.anisotropic = ReadFlag("aniso", false);
  state.clouds = ReadFlag("clouds", true);
  state.glows = ReadFlag("glows", true);
  state.textures = ReadChoice(Key("textures"), TextureQuality::High, TextureQuality::Low);
  state.drawDistance = ReadChoice(Key("distance"), DrawDistance::Auto, DrawDistance::Far);
  state.shadows = ReadChoice(Key("shadows"), ShadowQuality::Off, ShadowQuality::Far);
  state.effects = ReadChoice(Key("effects"), EffectsQuality::All, EffectsQuality::Off);
  state.nameplates = ReadChoice(Key("nameplates"), NameplateRange::Normal, NameplateRange::Far);
  state.streaming = ReadChoice(Key("streaming"), StreamingPace::Balanced, StreamingPace::Fast);
  state.characterLimit = ValidCharacterLimit(Prefs().GetInt(Key("characters")));
  state.animationDetail = ValidAnimationDetail(Prefs().GetInt(Key("animation"), 32));
}

void Settings::ApplyPreset() {
  using enum GraphicsPreset;
  // The level is what Auto resolves to on this device; state.preset itself stays Auto, so it is
  // resolved again at the next start.
  GraphicsPreset level = state.preset;
  if (level == Auto) {
    // With 3072 MB or less the level is Low whatever the GPU. 4096 MB gives Medium, and 8192 MB
    // gives High, or Medium with a low-tier GPU.
    const bool middling = state.memoryMegabytes <= MidMemoryMegabytes || state.lowTierGpu;
    level = state.memoryMegabytes <= LowMemoryMegabytes ? Low : middling ? Medium : High;
  }
  state.resolution = RenderResolution::Dynamic;
  // Tests the chosen preset, not the level: Auto that resolves to High leaves MSAA off, though it
  // turns anisotropic filtering on.
  state.msaa = state.preset == High;
  state.anisotropic = level == High;
  state.clouds = true;
  state.glows = level != Low;
  state.textures = level == Low ? TextureQuality::Medium : TextureQuality::High;
  // Also goes by the chosen preset, so Auto keeps an automatic distance. The list has no entry for
  // Custom, which must not reach this function.
  state.drawDistance =
      ByChoice(state.preset, {DrawDistance::Auto, DrawDistance::Near, DrawDistance::Medium, DrawDistance::Far});
  state.shadows = ShadowQuality::Off;
  state.effects = EffectsQuality::All;
  state.nameplates = NameplateRange::Normal;
  state.streaming = StreamingPace::Balanced;
  // High stores 0 and so leaves the limit to the device.
  state.characterLimit = level == Low ? 64 : level == Medium ? 128 : 0;
  state.animationDetail = level == Low ? 16 : 32;
}

// Writes the single values under a named preset too, so that all keys are filled when one change
// turns it into Custom. The two savers are not written here; their setters do that.
void Settings::Store() {
  const auto write = [](std::string_view name, auto value) { Prefs().Set(Key(name), int(value)); };
  write("preset", state.preset);
  Prefs().Set(FrameRateKey, state.frameRate);
  write("resolution", state.resolution);
  write("msaa", state.msaa);
  write("aniso", state.anisotropic);
  write("clouds", state.clouds);
  write("glows", state.glows);
  write("daynight", state.dayNight);
  write("sky-bodies", state.skyBodies);
  write("weather", state.weather);
  write("textures", state.textures);
  write("distance", state.drawDistance);
  write("shadows", state.shadows);
  write("effects", state.effects);
  write("nameplates", state.nameplates);
  write("streaming", state.streaming);
  write("characters", state.characterLimit);
  write("animation", state.animationDetail);
  Prefs().Save();
  // Raised before the listeners are told, so they already see the new revision.
  ++state.revision;
  ApplyThermal();
}

void Settings::SetPreset(GraphicsPreset value) {
  // Choosing the current preset again does nothing, except for Auto: RestoreDefaults relies on
  // that call to store the other values it has changed. Preset() also loads the state before it is
  // used directly below.
  if (value == GraphicsPreset::Custom || (value == Preset() && value != GraphicsPreset::Auto)) return;
  state.preset = value;
  ApplyPreset();
  Store();
}

void Settings::SetCharacterLimit(int value) { Customize(Get().characterLimit, ValidCharacterLimit(value)); }

void Settings::SetAnimationDetail(int value) { Customize(Get().animationDetail, ValidAnimationDetail(value)); }

// A rate outside the valid range is replaced by the default, not by the nearest limit: 500 on a
// phone gives 30.
void Settings::SetFrameRate(int value) { Change(Get().frameRate, ValidFrameRate(value)); }

// Writes only its own key instead of going through Store. The effective frame rate depends on it,
// so the engine has to be updated as well.
void Settings::SetBatterySaver(bool value) {
  if (std::exchange(Get().batterySaver, value) == value) return;
  StoredBatterySaver.Set(value);
  ++state.revision;
  ApplyThermal();
}

// Nothing that Apply passes on depends on this flag, so only the revision is raised, without an
// event.
void Settings::SetIdleSaver(bool value) {
  if (std::exchange(Get().idleSaver, value) == value) return;
  StoredIdleSaver.Set(value);
  ++state.revision;
}

void Settings::RestoreDefaults() {
  // 0 is never a valid rate, so this yields the device's default. Get also loads the state for the
  // direct accesses that follow.
  Get().frameRate = ValidFrameRate(0);
  state.dayNight = state.skyBodies = true;
  state.weather = DefaultWeather();
  SetPreset(GraphicsPreset::Auto);
}

Event<>& Settings::Changed() {
  static auto& event = *new Event<>;
  return event;
}

void Settings::Apply() {
  if (!Engine::Exists()) return;
  Engine::Current().targetFrameRate = EffectiveFrameRate();
  Engine::Current().drawing.quality.anisotropy = Anisotropic();
}

// Updates the engine first, so listeners find the new values there.
void Settings::ApplyThermal() {
  Apply();
  Changed().Raise();
}

bool Settings::IsLowTierGpu(std::string_view name) {
  if (FindNoCase(name, "PowerVR") != name.npos || FindNoCase(name, "Mali-T") != name.npos) return true;
  // A model number of 0 means the name is of another family, and the check goes on to Mali-G.
  // Adreno 619 is low tier, 640 is not.
  if (const int model = ModelNumber(name, "Adreno")) return model < 640;
  const int model = ModelNumber(name, "Mali-G");
  // Mali-G57 is low tier, Mali-G78 is not. A name of no known family gives 0 and does not count as
  // low tier.
  return model >= 1 && model <= 77;
}

WeatherQuality Settings::DefaultWeather() {
  return Get().memoryMegabytes <= LowMemoryMegabytes || LowTierGpu() ? WeatherQuality::Simple : WeatherQuality::Full;
}

WeatherQuality Settings::EffectiveWeather() {
  return BatterySaver() || ThermalGovernor::Level() > 1 ? WeatherQuality::Off : Weather();
}

float Settings::FixedRenderScale() {
  const float scale = ByChoice(Resolution(), {0.f, 1.f, 0.85f, 0.7f, 0.55f});
  return BatterySaver() ? BatterySaverPolicy::SaverRenderScale(scale) : scale;
}

bool Settings::EffectiveCloudShadows() { return Clouds() && !BatterySaver() && PerfFlags::cloudShadows; }

bool Settings::EffectiveGlows() { return Glows() && !BatterySaver() && PerfFlags::glows; }

bool Settings::EffectiveFogGlow() { return DayNight() && !BatterySaver() && PerfFlags::fogGlow; }

// The saver only narrows All to Mine; Mine and Off stay as chosen.
EffectsQuality Settings::EffectiveEffects() {
  return BatterySaver() && Effects() == EffectsQuality::All ? EffectsQuality::Mine : Effects();
}

float Settings::CameraDrawDistance() {
  return ByChoice(Distance(), {AutoCameraDrawDistance(Get().memoryMegabytes), 128.f, 288.f, 512.f});
}

// Both limits are inclusive: 3072 MB gives 128 metres and 6144 MB gives 288. Above that a low-tier
// GPU still gets 288, others 512.
float Settings::AutoCameraDrawDistance(int memory) {
  return memory <= LowMemoryMegabytes ? 128 : memory <= MidMemoryMegabytes || LowTierGpu() ? 288 : 512;
}

double Settings::StreamingViewRadius() { return ByChoice(Distance(), {0.0, 192.0, 288.0, 384.0}); }

float Settings::StreamingBudgetFactor() { return ByChoice(Streaming(), {0.5f, 1.f, 2.f}); }

float Settings::ShadowDistance() { return BatterySaver() ? 0 : ByChoice(Shadows(), {0.f, 24.f, 48.f}); }

float Settings::NameplateDistance() {
  return std::min(ByChoice(Nameplates(), {5.f, 8.f, 15.f}), ThermalPolicy::NameplateCap(ThermalGovernor::Level()));
}

int Settings::ThermalFrameRate() {
  return std::min(FrameRate(), ThermalPolicy::FrameRateCap(ThermalGovernor::Level()));
}

int Settings::EffectiveFrameRate() {
  // The benchmark flag lifts only the saver's limit; heat and the screen still cap the rate.
  const bool saving = BatterySaver() && !PerfFlags::bench;
  const int rate = std::min(ThermalFrameRate(), MostFramesShown());
  return saving ? std::min(rate, BatterySaverPolicy::FrameRate) : rate;
}

int Settings::ThermalAnimationDetail() {
  return std::min(AnimationDetail(), ThermalPolicy::AnimationDetailCap(ThermalGovernor::Level()));
}

int Settings::EffectiveAnimationDetail() {
  const int detail = ThermalAnimationDetail();
  return BatterySaver() ? std::min(detail, BatterySaverPolicy::AnimationDetail) : detail;
}

int Settings::EffectiveCharacterLimit(int deviceDefault) {
  const int chosen = CharacterLimit();
  // A choice can lower the device's limit but not raise it: with a default of 100, 64 stays 64 and
  // 128 becomes 100. The minimum of 16 applies to the default only when the player has chosen a
  // limit.
  const int limit = chosen != 0 ? std::min(chosen, std::max(deviceDefault, MinimumCharacterLimit)) : deviceDefault;
  return std::min(limit, ThermalPolicy::CharacterCap(ThermalGovernor::Level()));
}

// Takes the first listed rate as the screen's. An empty list or a rate outside 30 to 480 counts as
// 60.
int Settings::ScreenRefreshRate() {
  const std::vector<float>& rates = Facts().refreshRates;
  const bool known = !rates.empty() && rates.front() >= LowFrameRate && rates.front() <= HighestFrameRate;
  return known ? RoundTo<int>(rates.front()) : UsualFrameRate;
}

std::vector<int> Settings::SupportedRefreshRates() {
  // The set sorts the rates and merges those that round to the same number, such as 59.94 and 60.
  // Rounding comes before the range check, so 29.97 counts as 30.
  std::set<int> rates;
  for (const float exact : Facts().refreshRates) {
    if (const float rate = RoundEven(exact); rate >= LowFrameRate && rate <= HighestFrameRate) rates.insert(int(rate));
  }
  return {rates.begin(), rates.end()};
}

std::vector<int> Settings::FrameRateChoices() {
  std::vector<int> choices = SupportedRefreshRates();
  if (choices.empty()) choices = {90, 120};
  // Removes everything up to 61, because 30 and 60 are then put in front as fixed choices. The
  // list stays sorted.
  std::erase_if(choices, [](int rate) { return rate <= UsualFrameRate + 1; });
  choices.insert(choices.begin(), {LowFrameRate, UsualFrameRate});
  const int most = MostFramesShown();
  std::erase_if(choices, [&](int rate) { return rate > most; });
  // On a 50 Hz PC screen 60 has just been removed, so this turns the remaining 30 into 30 and 50.
  // The list can't be empty here, since the highest rate is never below 30.
  if (choices.back() < most && !Facts().isPhone) choices.push_back(most);
  return choices;
}

}  // namespace orvessa
