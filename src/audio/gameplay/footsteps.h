#pragma once

#include "audio/gameplay/sound_cues.h"

namespace orvessa {

// The own character's steps and strokes, by the distance that its body has covered.
class Footsteps {
 public:
  // Once a frame; `at` is where the body is drawn.
  void Update(const WorldEntity& player, Vec3 at, double now, SoundCues& cues, GameAudioPlayback& playback);

 private:
  std::optional<Vec3> lastPosition;
  std::optional<bool> wasInWater;
  float distance = 0;  // since the last step
  double lastSound = -INFINITY;
};

}  // namespace orvessa
