#pragma once

#include <optional>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// The strikes of a thunderstorm, each within the player's sight.
class Lightning {
 public:
  struct Sky {
    bool storm = false, covered = false;
    bool hurried = false;  // for a preview: strikes come more often
  };

  // Falls from 1 to 0 over its length, and is 0 outside it.
  static float Pulse(float t, float start, float length);

  // Gives the brightness of the flash.
  float Step(const Sky& sky, Vec3 viewDirection, double now);
  void Reset();

  bool BoltVisible(double now) const { return now - strikeAt < 0.45; }
  bool ThunderIsComing() const { return thunderAt.has_value(); }
  // Returns the loudness of the thunder, once, when its sound has arrived.
  std::optional<float> TakeThunder(double now);

  Vec2 boltDirection{0, 1};
  float boltSeed = 0, boltTop = 0.2f;

 private:
  static constexpr double LongAgo = -100;

  void Strike(bool covered, Vec3 viewDirection, double now);

  double nextStrike = 0, strikeAt = LongAgo;
  std::optional<double> thunderAt;
  float thunderGain = 0, strikeScale = 1;
};

float RandomBetween(float least, float most);

}  // namespace orvessa
