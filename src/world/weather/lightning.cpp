/*
 * Times the flashes of a thunderstorm and the thunder after them. Step starts a strike when one is
 * due and returns the flash's brightness; Strike draws a random distance, which sets both the
 * brightness and the delay and loudness that TakeThunder later reports.
 */
#include "world/weather/lightning.h"

#include <algorithm>

#include "runtime/numbers.h"

namespace orvessa {

float RandomBetween(float least, float most) { return least + (most - least) * float(RandomUnit()); }

float Lightning::Pulse(float t, float start, float length) {
  return t < start || t > start + length ? 0 : 1 - (t - start) / length;
}

float Lightning::Step(const Sky& sky, Vec3 viewDirection, double now) {
  if (sky.storm && now >= nextStrike) {
    nextStrike = now + (sky.hurried ? RandomBetween(4, 9) : RandomBetween(7, 22));
    if (now - strikeAt > 1) Strike(sky.covered, viewDirection, now);
  }
  const auto t = float(now - strikeAt);
  // Three flickers, the later ones weaker. At t = 0.12 the first is over, the third has not begun,
  // and the second gives 0.6 * (1 - 0.01 / 0.06) = 0.5.
  return strikeScale *
         std::min(Pulse(t, 0, 0.07f) + 0.6f * Pulse(t, 0.11f, 0.06f) + 0.85f * Pulse(t, 0.22f, 0.16f), 1.0f);
}

void Lightning::Strike(bool covered, Vec3 viewDirection, double now) {
  constexpr float Nearest = 1.2f, Farthest = 6, SecondsPerKilometre = 2.9f;
  strikeAt = now;
  const float heading = std::atan2(viewDirection.x, viewDirection.z) + glm::radians(RandomBetween(-55, 55));
  boltDirection = {std::sin(heading), std::cos(heading)};
  boltSeed = RandomBetween(0, 97);
  boltTop = RandomBetween(0.14f, 0.3f);
  // At 3.6 kilometres closeness is 0.5: the flash scale is 0.775 under open sky, and thunder
  // follows after 10.44 seconds.
  const float kilometres = RandomBetween(Nearest, Farthest), closeness = (Farthest - kilometres) / (Farthest - Nearest);
  strikeScale = (0.55f + 0.45f * closeness) * (covered ? 0.35f : 1);
  thunderAt = now + SecondsPerKilometre * kilometres;
  thunderGain = 0.4f + 0.6f * closeness;
}

void Lightning::Reset() {
  strikeAt = LongAgo;
  thunderAt.reset();
}

std::optional<float> Lightning::TakeThunder(double now) {
  if (!thunderAt || now < *thunderAt) return {};
  thunderAt.reset();
  return thunderGain;
}

}  // namespace orvessa
