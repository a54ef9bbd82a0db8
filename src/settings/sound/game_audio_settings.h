#pragma once

#include <string>

#include "runtime/event.h"
#include "settings/base.h"

namespace orvessa {

enum class GameAudioChannel { Music, Ambience, Combat, Footsteps, Voices, Interface, Notifications };

// The player's sound levels, from 0 to 1. Process-wide, main thread.
class GameAudioSettings {
 public:
  static constexpr int ChannelCount = 7;

  static float Master();
  static bool MasterEnabled();
  static float Level(GameAudioChannel channel);
  static bool Enabled(GameAudioChannel channel);
  // Factor for the volume of a sound; at 0 the sound is not started. The master volume is applied to the listener.
  static float Gain(GameAudioChannel channel);
  static int Revision();
  static std::string Label(GameAudioChannel channel);

  // A value that is no number keeps the volume.
  static void SetMaster(float value, bool on);
  static void Set(GameAudioChannel channel, float value, bool on);
  static void RestoreDefaults();
  static void ApplyMaster();

  // Called by every control when it is pressed; the code that plays the interface's sounds listens to the event.
  static void Click() { InterfaceClicked().Raise(); }
  static Event<>& InterfaceClicked();
};

}  // namespace orvessa
