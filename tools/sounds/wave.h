#pragma once

#include <cstdint>
#include <functional>
#include <random>
#include <vector>

namespace sounds {

inline constexpr int Rate = 24'000;

/// A value over the length of a sound, from 0 to 1.
using Course = std::function<double(double)>;

/// Through three values, smoothly, with the second in the middle.
Course Glide(double from, double over, double to);
inline Course Level(double value) { return Glide(value, value, value); }
/// A course from silence up to 1 at `peak`, and down to silence again.
Course Swell(double peak);
/// A course that starts at full level and dies away.
Course Struck();

/// One channel, to which sounds are added. Times are seconds, pitches hertz. The same calls give the same samples.
class Wave {
 public:
  explicit Wave(double seconds, std::uint32_t seed = 1) : samples(std::size_t(seconds * Rate)), dice(seed) {}

  /// A sine that has sunk to a third after `decay`.
  Wave& Ring(double start, double pitch, double decay, double loudness, double attack = 0.003);
  /// A plucked string, and a small bell.
  Wave& Pluck(double start, double pitch, double loudness);
  Wave& Bell(double start, double pitch, double decay, double loudness);
  /// A held tone with few overtones.
  Wave& Tone(double start, double seconds, const Course& pitch, const Course& shape, double loudness,
             double bright = 0);
  /// Noise around a pitch; the higher `sharpness`, the narrower.
  Wave& Hiss(double start, double seconds, const Course& pitch, double sharpness, const Course& shape, double loudness);
  /// Adds a voice: all overtones, the strongest around `mouth`. `rough`, up to 1, makes it a growl.
  Wave& Cry(double start, double seconds, const Course& pitch, double mouth, double rough, double loudness);
  /// Drops of water, scattered over a time.
  Wave& Bubbles(double start, double seconds, int count, double loudness);

  /// Adds the echo of a room that has fallen silent after `seconds`. Each `size` near 1 is another room.
  Wave& Room(double seconds, double share, double size = 1);
  /// Blends its last `seconds` into its beginning, so that it can repeat.
  Wave& Loop(double seconds);
  /// Fades out the end of the sound.
  Wave& Fade(double seconds);
  Wave& Scale(double gain);
  double Peak() const;
  double Between(double least, double most);

  std::vector<float> samples;

 private:
  /// `sample` gets the share of the time that has passed.
  Wave& Add(double start, double seconds, const std::function<double(double)>& sample);

  std::minstd_rand dice;
};

}  // namespace sounds
