/*
 * Holds the choices of graphics and power in one static state and offers them as plain getters,
 * setters and derived values. Each access goes through Get, which loads the state when needed.
 * Setters for values that belong to a preset go through Customize, the independent ones through
 * Change, and both store only a real difference. The effective functions combine a choice with the
 * limits of the moment, so rendering code should read those where they exist rather than the raw
 * choice.
 */
#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "runtime/event.h"
#include "settings/base.h"

namespace orvessa {

// The values of these enums are stored as numbers in the preferences, and several serve as indexes
// into lists of values. Reordering or inserting one would change the meaning of saved choices and
// shift those lists.
enum class GraphicsPreset { Auto, Low, Medium, High, Custom };
enum class RenderResolution { Dynamic, Native, Scale85, Scale70, Scale55 };
enum class TextureQuality { High, Medium, Low };
enum class DrawDistance { Auto, Near, Medium, Far };
enum class ShadowQuality { Off, Near, Far };
enum class EffectsQuality { All, Mine, Off };
enum class NameplateRange { Near, Normal, Far };
enum class WeatherQuality { Off, Simple, Full };
enum class StreamingPace { Smooth, Balanced, Fast };

// The player's choices of graphics and power, and the values derived from them under the battery saver, heat and the
// performance flags. Code that depends on them reads them, or listens to Changed. Process-wide, main thread.
class GameGraphicsSettings {
 public:
  // Both limits are inclusive: a device with exactly 3072 MB counts as low on memory.
  static constexpr int LowMemoryMegabytes = 3072, MidMemoryMegabytes = 6144;
  static constexpr int MinimumCharacterLimit = 16, MaximumCharacterLimit = 256;
  // Keep the animation limits in ascending order, because the first and last one are used as the
  // valid range.
  static constexpr std::array CharacterLimits{32, 64, 128, 256}, AnimationDetailLimits{8, 16, 32, 64};

  // ---- Set by presets. Changing one of them makes the preset Custom.
  static GraphicsPreset Preset() { return Get().preset; }
  static RenderResolution Resolution() { return Get().resolution; }
  static bool Msaa() { return Get().msaa; }
  static bool Anisotropic() { return Get().anisotropic; }
  static bool Clouds() { return Get().clouds; }
  static bool Glows() { return Get().glows; }
  static TextureQuality Textures() { return Get().textures; }
  static DrawDistance Distance() { return Get().drawDistance; }
  static ShadowQuality Shadows() { return Get().shadows; }
  static EffectsQuality Effects() { return Get().effects; }
  static NameplateRange Nameplates() { return Get().nameplates; }
  static StreamingPace Streaming() { return Get().streaming; }
  static int CharacterLimit() { return Get().characterLimit; }  // 0: depends on the device
  static int AnimationDetail() { return Get().animationDetail; }

  static void SetPreset(GraphicsPreset value);
  // The argument Get() loads the state before Customize accesses it directly. The other setters of
  // this form rely on the same.
  static void SetResolution(RenderResolution value) { Customize(Get().resolution, value); }
  static void SetMsaa(bool value) { Customize(Get().msaa, value); }
  static void SetAnisotropic(bool value) { Customize(Get().anisotropic, value); }
  static void SetClouds(bool value) { Customize(Get().clouds, value); }
  static void SetGlows(bool value) { Customize(Get().glows, value); }
  static void SetTextures(TextureQuality value) { Customize(Get().textures, value); }
  static void SetDistance(DrawDistance value) { Customize(Get().drawDistance, value); }
  static void SetShadows(ShadowQuality value) { Customize(Get().shadows, value); }
  static void SetEffects(EffectsQuality value) { Customize(Get().effects, value); }
  static void SetNameplates(NameplateRange value) { Customize(Get().nameplates, value); }
  static void SetStreaming(StreamingPace value) { Customize(Get().streaming, value); }
  static void SetCharacterLimit(int value);
  static void SetAnimationDetail(int value);

  // ---- Independent of presets
  static int FrameRate() { return Get().frameRate; }
  static bool DayNight() { return Get().dayNight; }
  static bool SkyBodies() { return Get().skyBodies; }
  static WeatherQuality Weather() { return Get().weather; }
  static bool BatterySaver() { return Get().batterySaver; }
  static bool IdleSaver() { return Get().idleSaver; }

  static void SetFrameRate(int value);
  // Uses Change, so the preset stays as it is.
  static void SetDayNight(bool value) { Change(Get().dayNight, value); }
  static void SetSkyBodies(bool value) { Change(Get().skyBodies, value); }
  static void SetWeather(WeatherQuality value) { Change(Get().weather, value); }
  static void SetBatterySaver(bool value);
  static void SetIdleSaver(bool value);
  // Keeps the two savers.
  static void RestoreDefaults();

  // ---- Effective values. Distances are metres.
  static WeatherQuality DefaultWeather();
  static WeatherQuality EffectiveWeather();
  static bool LowTierGpu() { return Get().lowTierGpu; }
  static bool IsLowTierGpu(std::string_view name);
  // The enum's number is the result: High 0, Medium 1, Low 2.
  static int TextureMipSkip() { return int(Textures()); }
  static int TextureAnisoLevel() { return Anisotropic() ? 4 : 0; }
  static float FixedRenderScale();  // 0: the scale is adaptive
  static bool EffectiveMsaa() { return Msaa() && !BatterySaver(); }
  static bool EffectiveClouds() { return Clouds(); }
  static bool EffectiveCloudShadows();
  static bool EffectiveGlows();
  static bool EffectiveFogGlow();
  static EffectsQuality EffectiveEffects();
  static float CameraDrawDistance();
  static float AutoCameraDrawDistance(int memoryMegabytes);
  static double StreamingViewRadius();  // 0: chosen by the streaming
  static float StreamingBudgetFactor();
  static float ShadowDistance();
  // Follows the choice alone. Off gets 1024 as well; it is ShadowDistance that becomes 0 when
  // shadows are off or the battery saver is on.
  static int ShadowmapResolution() { return Shadows() == ShadowQuality::Far ? 2048 : 1024; }
  static float NameplateDistance();
  static int ThermalFrameRate();
  static int EffectiveFrameRate();
  static int ThermalAnimationDetail();
  static int EffectiveAnimationDetail();
  static int EffectiveCharacterLimit(int deviceDefault);

  // ---- The screen
  static int ScreenRefreshRate();
  // The margin keeps a screen that reports 61 from counting as a fast one.
  static bool HighRefreshScreen() { return ScreenRefreshRate() > 61; }
  static std::vector<int> SupportedRefreshRates();
  static std::vector<int> FrameRateChoices();
  // The frame rate before it is reduced for idleness; 0 until the frame loop has set it.
  static int UnthrottledFrameRate() { return Get().unthrottledFrameRate; }
  // A value of the running session: it is not stored and neither raises the revision nor an event.
  static void SetUnthrottledFrameRate(int value) { Get().unthrottledFrameRate = value; }

  // Increases with every stored change.
  static int Revision() { return Get().revision; }
  static Event<>& Changed();
  // Passes the values to the engine.
  static void Apply();
  // Applies the values and raises Changed without storing anything or raising the revision.
  static void ApplyThermal();
  // Makes the next access load the preferences and check the device again.
  static void Reset();

 private:
  // Has no initializers of its own; the static instance is zeroed, so loaded starts as false. The
  // revision and the unthrottled frame rate don't come from the preferences.
  struct State {
    GraphicsPreset preset;
    RenderResolution resolution;
    TextureQuality textures;
    DrawDistance drawDistance;
    ShadowQuality shadows;
    EffectsQuality effects;
    NameplateRange nameplates;
    StreamingPace streaming;
    WeatherQuality weather;
    bool msaa, anisotropic, clouds, glows, dayNight, skyBodies, batterySaver, idleSaver;
    int characterLimit, animationDetail, frameRate;

    bool loaded, lowTierGpu;
    int memoryMegabytes, revision, unthrottledFrameRate;
  };

  // Reset works by clearing loaded, so code that uses state directly must be sure that Get has run
  // before.
  static State& Get() {
    if (!state.loaded) Load();
    return state;
  }
  template <class T>
  static void Change(T& field, T value) {
    if (std::exchange(field, value) != value) Store();
  }
  template <class T>
  static void Customize(T& field, T value) {
    // The preset has to change first, because Change stores the whole state at once. Choosing the
    // value already in force keeps the named preset.
    if (field != value) state.preset = GraphicsPreset::Custom;
    Change(field, value);
  }
  static void Load();
  static void LoadCustom();
  static void ApplyPreset();
  static void Store();

  static inline State state{};
};

}  // namespace orvessa
