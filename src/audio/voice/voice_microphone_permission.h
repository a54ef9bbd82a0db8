#pragma once

#include "runtime/clock.h"
#include "settings/base.h"

namespace orvessa {

// The system's leave to record. A device that knows no permissions has given it. Process-wide, main thread.
struct VoiceMicrophonePermission {
  // A refusal for good that comes faster than this was the system's own: the player has seen no question.
  static constexpr double SilentAnswerSeconds = 0.6;
  static constexpr double PollSeconds = 0.5;

  enum class Outcome { None, Granted, Denied, Blocked };

  static bool Granted(double now);
  static bool Pending();
  // Asks for it; once the player has refused for good, opens the app's page in the system's settings instead.
  static void Enable(Clock& clock = Clock::System());
  static void OpenSettings();
  // Once a frame. Each answer is given once.
  static Outcome Poll();
};

}  // namespace orvessa
