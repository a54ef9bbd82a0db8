#pragma once

#include "runtime/event.h"
#include "settings/base.h"

namespace orvessa {

enum class PicturePreset { Standard, Bright, Vivid, Sunlight, Night, Custom };
enum class ColorVision { Normal, Protanopia, Deuteranopia, Tritanopia };

// The player's adjustments of the picture. It only stores them and computes derived values. Process-wide, main thread.
class GameDisplaySettings {
 public:
  struct Picture {
    float exposure = 0;  // in stops
    float contrast = 0, saturation = 0, shadowDetail = 0;
    float ambient = 1, sun = 1, shadowStrength = 1, haze = 1;  // factors
    float warmth = 0;
    bool operator==(const Picture&) const = default;
  };

  static constexpr float MinExposure = -1, MaxExposure = 1, MinContrast = -50, MaxContrast = 50;
  static constexpr float MinSaturation = -100, MaxSaturation = 50, MinAmbient = 1, MaxAmbient = 2.5f;
  static constexpr float MinSun = 0.6f, MaxSun = 1.6f, MinBacklight = 0.05f, FirstRunBacklight = 1;
  static constexpr double SaveDelaySeconds = 1;

  static PicturePreset Preset();
  static const Picture& Current();
  static ColorVision Vision();
  static bool CustomBacklight();
  static float Backlight();
  // While this is on, the picture is shown unadjusted. It is not stored.
  static bool Compare();
  static void SetCompare(bool on);

  static const Picture& Effective();
  static ColorVision EffectiveVision();
  // True when the picture needs a post-processing pass. Ambient, sun, shadow strength and haze change the light
  // instead, and need none.
  static bool NeedsPostProcessing();
  // The brightness of the window; -1 leaves it to the system.
  static float WindowBrightness();

  static void SetPreset(PicturePreset value);
  // These make the preset Custom.
  static void SetExposure(float value) { Edit(&Picture::exposure, value); }
  static void SetContrast(float value) { Edit(&Picture::contrast, value); }
  static void SetSaturation(float value) { Edit(&Picture::saturation, value); }
  static void SetShadowDetail(float value) { Edit(&Picture::shadowDetail, value); }
  static void SetAmbient(float value) { Edit(&Picture::ambient, value); }
  static void SetSun(float value) { Edit(&Picture::sun, value); }
  static void SetShadowStrength(float value) { Edit(&Picture::shadowStrength, value); }
  static void SetHaze(float value) { Edit(&Picture::haze, value); }
  static void SetWarmth(float value) { Edit(&Picture::warmth, value); }
  static void SetColorVision(ColorVision value);
  static void SetCustomBacklight(bool value);
  static void SetBacklight(float value);
  static void RestoreDefaults();

  static int Revision();
  static Event<>& Changed();
  // Called in every frame: saves the many steps of a slider together, a second after the last one. True when it has
  // saved.
  static bool FlushIfDue(bool force);
  static void Reset();

 private:
  static void Edit(float Picture::* field, float value);
};

}  // namespace orvessa
