#pragma once

#include <algorithm>
#include <limits>

namespace orvessa {

// Levels count from 0 to 1; a negative one is unknown.
struct BatterySaverPolicy {
  static constexpr float PromptLevel = 0.3f, ChargedRise = 0.05f;
  static constexpr double DeclineSeconds = 10800, PromptSeconds = 20, IdleSeconds = 20, HitQuietSeconds = 10;
  static constexpr int IdleFrameRate = 20, UnfocusedFrameRate = 15;
  // Limits while the battery saver is on.
  static constexpr int FrameRate = 30, AnimationDetail = 16;
  static constexpr float RenderScale = 0.7f;

  static bool ShouldOffer(float level, bool charging, bool saverOn, bool declineHolds) {
    return level >= 0 && level <= PromptLevel + 0.0001f && !charging && !saverOn && !declineHolds;
  }

  // True while the player's refusal of the battery saver still applies. Times are Unix seconds; 0 means that nothing
  // was declined.
  static bool DeclineHolds(double declinedAtUtc, float declinedLevel, double nowUtc, float level, bool charging) {
    if (declinedAtUtc <= 0 || charging || declinedAtUtc > nowUtc) return false;
    if (level >= 0 && declinedLevel >= 0 && level >= declinedLevel + ChargedRise) return false;
    return nowUtc - declinedAtUtc < DeclineSeconds;
  }

  static int FrameRateCap(bool focused, bool idle) {
    return !focused ? UnfocusedFrameRate : idle ? IdleFrameRate : std::numeric_limits<int>::max();
  }

  // 0 asks for a scale that adapts.
  static float SaverRenderScale(float requested) {
    return requested > 0 ? std::min(requested, RenderScale) : RenderScale;
  }
};

}  // namespace orvessa
