/*
 * Works out a gain for each frame from its RMS, and bends loud samples with a soft limit.
 */
#include "audio/voice/voice_leveller.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/audio/sound.h"

namespace orvessa {
namespace {

constexpr float TargetRms = 0.125f, MaximumGain = 6, MinimumGain = 0.5f, SilenceRms = 0.004f, SilenceGain = 1.5f;
constexpr float Attack = 0.5f, Release = 0.08f, LimitKnee = 0.8f;

}  // namespace

float VoiceLeveller::Next(std::span<const std::int16_t> samples) {
  if (samples.empty()) return current;
  double squares = 0;
  for (const double sample : samples) squares += sample * sample;
  const float rms = float(std::sqrt(squares / double(samples.size()))) / engine::PcmScale;
  // A pause leaves `gain` alone, so speech resumes at its old level; a learned gain of 4 plays as
  // 1.5 meanwhile.
  if (rms < SilenceRms) return current = std::min(gain, SilenceGain);
  const float target = std::clamp(TargetRms / rms, MinimumGain, MaximumGain);
  // The first voiced frame jumps to its target: an RMS of 0.25 gives 0.125 / 0.25 = 0.5.
  gain = std::exchange(voiced, true) ? std::lerp(gain, target, target < gain ? Attack : Release) : target;
  return current = gain;
}

float VoiceLeveller::Limit(float sample) {
  const float excess = std::abs(sample) - LimitKnee, room = 1 - LimitKnee;
  return excess <= 0 ? sample : std::copysign(LimitKnee + room * std::tanh(excess / room), sample);
}

}  // namespace orvessa
