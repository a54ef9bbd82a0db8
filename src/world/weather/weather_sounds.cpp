/*
 * Computes sounds sample by sample from noise with fixed seeds, so the same rate gives the same
 * sound on every run. Followers of different speed split the noise into bands: noise minus a
 * follower leaves the hiss, and a slow follower the rumble. Rain, Wind and Surf pass through Loop
 * to repeat without a seam, while Thunder fades out. Normalize comes last, so the factors in a
 * voice set the balance of its parts and not the final peak.
 */
#include "world/weather/weather_sounds.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "world/weather/weather_dice.h"

namespace orvessa {
namespace {

using Samples = WeatherSounds::Samples;

constexpr double Tau = 2 * std::numbers::pi;
constexpr float LoopPeak = 0.8f, ThunderPeak = 0.95f;
constexpr std::uint32_t WaterSeed = 0x2545F491, WindSeed = 0x6C8E9CF5;

float Noise(WeatherDice& dice) { return 2 * dice.Next() - 1; }
float Saturate(float value) { return std::clamp(value, 0.0f, 1.0f); }
// One step of a low pass.
float Follow(float& value, float target, float share) { return value += (target - value) * share; }

// Makes `fade` additional samples, and blends them into the beginning.
template <class Voice>
Samples Loop(int length, int fade, Voice sampleAt) {
  // Voices keep state between samples, so they must be called in order. At i = 0 the blend is
  // purely samples[length], the natural successor of the last sample kept, which hides the seam.
  Samples samples(length + fade);
  for (int i = 0; i < length + fade; ++i) samples[i] = sampleAt(i);
  for (int i = 0; i < fade; ++i) {
    const float share = float(i) / float(fade);
    samples[i] = share * samples[i] + (1 - share) * samples[length + i];
  }
  samples.resize(length);
  return WeatherSounds::Normalize(std::move(samples), LoopPeak);
}

}  // namespace

// A hiss, with now and then the plink of a drop.
Samples WeatherSounds::Rain(int rate) {
  WeatherDice dice{WaterSeed};
  float drop = 0, fast = 0, slow = 0;
  double phase = 0, step = 0;
  return Loop(4 * rate, rate / 4, [&](int) {
    const float noise = Noise(dice);
    // A new drop waits until the last has faded. At 22050 samples per second the chance of 0.0018
    // then means a wait of about 25 milliseconds on average.
    if (drop < 0.01f && dice.Next() < 0.0018f) {
      drop = 0.15f + 0.25f * dice.Next();
      step = Tau * (1800 + 2600 * dice.Next()) / rate;
    }
    phase += step;
    Follow(slow, Follow(fast, noise, 0.22f), 0.08f);
    const float sample = (noise - fast) * 0.14f + 0.5f * fast + 0.9f * slow + 0.5f * drop * float(std::sin(phase));
    drop *= 0.9975f;
    return sample;
  });
}

// A band of noise with a howl that wanders.
Samples WeatherSounds::Wind(int rate) {
  WeatherDice dice{WindSeed};
  float level = 0.5f, gust = 0.5f, fast = 0, slow = 0;
  double phase = 0;
  return Loop(6 * rate, rate / 2, [&](int i) {
    const float noise = Noise(dice);
    if (i % (rate / 2) == 0) gust = 0.3f + 0.7f * dice.Next();
    Follow(level, gust, 0.00012f);
    Follow(slow, Follow(fast, noise, 0.06f), 0.02f);
    // The phase is accumulated because the pitch moves with the level; computing it from i would
    // make the howl jump.
    phase += Tau * (420 + 120 * level) / rate;
    return level * (fast - slow) * (1.6f + 0.9f * float(std::sin(phase)));
  });
}

// A crack, and a long rumble.
Samples WeatherSounds::Thunder(int rate, int variant) {
  constexpr float CrackSeconds = 0.14f, AttackSeconds = 0.18f;
  // Unsigned arithmetic wraps, so variant 0 gives the seed 2654435769. A seed of 0 would leave the
  // dice at 0 for good.
  WeatherDice dice{std::uint32_t(variant) * 1663821227u - 1640531527u};
  const int length = int((variant == 0 ? 5.5 : 6.5) * rate), tail = rate / 2;
  const float decaySeconds = variant == 0 ? 1.5f : 2;
  float rumble = 0, roll = 1, sum = 0, low = 0;
  Samples samples(length);
  for (int i = 0; i < length; ++i) {
    const float noise = Noise(dice), t = float(i) / float(rate);
    if (i % (rate / 3) == 0) roll = 0.35f + 0.65f * dice.Next();
    // A leaky sum turns the noise into low rumble; the factor below 1 keeps it from wandering off.
    sum = (sum + 0.06f * noise) * 0.996f;
    Follow(low, sum, 0.12f);
    Follow(rumble, roll, 0.0004f);
    const float crack = Saturate(1 - t / CrackSeconds) * noise * 0.22f;
    samples[i] = 3 * low * std::exp(-t / decaySeconds) * Saturate(t / AttackSeconds) * rumble + crack;
  }
  // The last sample has j = 0 and becomes silent, so the sound ends without a click.
  for (int j = 0; j < tail; ++j) samples[length - 1 - j] *= float(j) / float(tail);
  return Normalize(std::move(samples), ThunderPeak);
}

// Three waves that rise, break and hiss away.
Samples WeatherSounds::Surf(int rate) {
  struct Wave {
    float arrives, weight;
  };
  constexpr std::array<Wave, 3> Waves{{{0, 1}, {4.4f, 0.7f}, {8.3f, 0.85f}}};
  constexpr float CycleSeconds = 12, RiseSeconds = 1.4f;
  WeatherDice dice{WaterSeed};
  float fast = 0, sum = 0, low = 0;
  return Loop(int(CycleSeconds) * rate, rate / 2, [&](int i) {
    const float t = std::fmod(float(i) / float(rate), CycleSeconds);
    float body = 0, foam = 0;
    for (const Wave& wave : Waves) {
      // A wave that has yet to arrive in this cycle is still the one from the cycle before: at t =
      // 1 the wave of 8.3 has the age 1 - 8.3 + 12 = 4.7.
      const float age = t - wave.arrives + (t < wave.arrives ? CycleSeconds : 0), broken = age - RiseSeconds;
      // Both branches give 1 at the moment of breaking, so the swell has no step there. The foam
      // is held at 0 until then.
      body += wave.weight * (broken < 0 ? age * age / (RiseSeconds * RiseSeconds) : std::exp(-broken / 1.2f));
      foam += wave.weight * std::exp(-broken / 2.4f) * Saturate(4 * broken);
    }
    const float noise = Noise(dice);
    Follow(fast, noise, 0.35f);
    sum = (sum + 0.05f * noise) * 0.997f;
    Follow(low, sum, 0.08f);
    return (noise - fast) * (0.3f * foam + 0.04f) + low * (2.2f * body + 1.2f);
  });
}

Samples WeatherSounds::Normalize(Samples samples, float peak) {
  // Starting above 0 prevents a division by zero when all samples are silent.
  float loudest = 0.000001f;
  for (const float sample : samples) loudest = std::max(loudest, std::abs(sample));
  for (float& sample : samples) sample = sample / loudest * peak;
  return samples;
}

}  // namespace orvessa
