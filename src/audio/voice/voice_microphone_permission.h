#pragma once

#include "runtime/clock.h"
#include "settings/base.h"

namespace orvessa {

// The system's permission to record. Always granted on a device without permissions. Process-wide, main thread.
struct VoiceMicrophonePermission {
  // If a permanent refusal comes faster than this, the system has answered by itself, without asking the player.
  static constexpr double SilentAnswerSeconds = 0.6;
  static constexpr double PollSeconds = 0.5;

  enum class Outcome { None, Granted, Denied, Blocked };

  static bool Granted(double now);
  static bool Pending();
  // Requests the permission; after a permanent refusal, opens the app's page in the system's settings instead.
  static void Enable(Clock& clock = Clock::System());
  static void OpenSettings();
  // Call once a frame. Returns each answer once.
  static Outcome Poll();
};

}  // namespace orvessa
