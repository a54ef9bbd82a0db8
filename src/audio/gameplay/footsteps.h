#pragma once

#include "audio/gameplay/sound_cues.h"

namespace orvessa {

// Plays the footsteps and swimming strokes of the player's character, by the distance that its body has covered.
class Footsteps {
 public:
  // Call once a frame; `at` is where the body is drawn.
  void Update(const WorldEntity& player, Vec3 at, double now, SoundCues& cues, GameAudioPlayback& playback);

 private:
  std::optional<Vec3> lastPosition;
  std::optional<bool> wasInWater;
  float distance = 0;  // since the last step
  double lastSound = -INFINITY;
};

}  // namespace orvessa
