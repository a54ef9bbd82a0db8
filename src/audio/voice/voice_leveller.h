#pragma once

#include <cstdint>
#include <span>

namespace orvessa {

// Brings one speaker to the loudness of all others: quickly down, slowly up, and pauses are not made loud.
class VoiceLeveller {
 public:
  // The gain for this frame.
  float Next(std::span<const std::int16_t> samples);
  float Current() const { return current; }
  // Bends what is too loud, so that it stays below 1.
  static float Limit(float sample);

 private:
  float gain = 1, current = 1;
  bool voiced = false;
};

}  // namespace orvessa
