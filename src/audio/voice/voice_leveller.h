#pragma once

#include <cstdint>
#include <span>

namespace orvessa {

// Brings one speaker to the same loudness as all others: quickly down, slowly up, and without making pauses loud.
class VoiceLeveller {
 public:
  // Returns the gain for this frame.
  float Next(std::span<const std::int16_t> samples);
  float Current() const { return current; }
  // Compresses loud samples, so that they stay below 1.
  static float Limit(float sample);

 private:
  float gain = 1, current = 1;
  bool voiced = false;
};

}  // namespace orvessa
