/*
 * Builds sounds by adding voices, one after another, onto a fixed array of samples, and then
 * treats the array as a whole. Whatever would run past the end is cut off, so the length given at
 * construction must leave room for the last sound to die away. Room, Loop, Fade and Scale change
 * only what has been added before them, so their place in a chain of calls matters. The random
 * voices share one dice, so inserting a call that draws from it changes the random values of those
 * after it.
 */
#include "sounds/wave.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

namespace sounds {
namespace {

constexpr double Pi = std::numbers::pi, Turn = 2 * Pi;
// Also well below half of Rate, above which a sine would come back as a false lower tone. Ring
// drops such sines silently, so a high Pluck simply has fewer overtones.
constexpr double HighestPitch = 7000;  // all above would only be shrill
constexpr double Inaudible = 1e-5;

double Smooth(double share) { return share * share * (3 - 2 * share); }

// A delay whose output, a little duller each time, goes in again.
class Echo {
 public:
  // The delay must come to at least one sample, because an empty line would still be read. The
  // feedback must stay below 1 or the echo would grow.
  Echo(double seconds, double feedback) : line(std::size_t(seconds * Rate)), feedback(feedback) {}

  double Ringing(double in) {
    // The oldest value is read before Push overwrites its place and moves on.
    const double out = line[at];
    dull += 0.45 * (out - dull);
    Push(in + feedback * dull);
    return out;
  }
  // An all-pass filter, which spreads the sound in time without changing its colour.
  double Scattering(double in) {
    const double held = line[at], fed = in + feedback * held;
    Push(fed);
    return held - feedback * fed;
  }

 private:
  void Push(double value) {
    line[at] = value + 1e-20;  // denormal numbers are slow
    if (++at == line.size()) at = 0;
  }

  std::vector<double> line;
  std::size_t at = 0;
  double feedback, dull = 0;
};

}  // namespace

// Smooth is flat at both ends, so the two halves meet at `over` without a kink.
Course Glide(double from, double over, double to) {
  return
      [=](double t) { return t < 0.5 ? std::lerp(from, over, Smooth(2 * t)) : std::lerp(over, to, Smooth(2 * t - 1)); };
}

Course Swell(double peak) {
  return [=](double t) { return Smooth(t < peak ? t / peak : (1 - t) / (1 - peak)); };
}

// The rise over the first fortieth avoids a click, and the factor (1 - t) brings the end to
// exactly zero.
Course Struck() {
  return [](double t) { return std::min(t * 40, 1.0) * std::exp(-4 * t) * (1 - t); };
}

double Wave::Between(double least, double most) { return std::lerp(least, most, double(dice()) / dice.max()); }

// Calls `sample` once for each sample, in order, with shares from 0 up to but not including 1.
// Tone, Hiss and Cry rely on this, as they carry a phase or filter state from call to call.
// `start` must not be negative.
Wave& Wave::Add(double start, double seconds, const std::function<double(double)>& sample) {
  const auto first = std::size_t(start * Rate), count = std::size_t(seconds * Rate);
  for (std::size_t i = 0; i < count && first + i < samples.size(); ++i)
    samples[first + i] += float(sample(double(i) / double(count)));
  return *this;
}

Wave& Wave::Ring(double start, double pitch, double decay, double loudness, double attack) {
  if (pitch > HighestPitch) return *this;
  // Multiplying by this turns the point by one sample's share of the pitch and shrinks it a
  // little, which saves a sine and an exponential for each sample.
  const std::complex<double> step = std::polar(std::exp(-1 / (decay * Rate)), Turn * pitch / Rate);
  const auto first = std::size_t(start * Rate);
  // Stops once the sine has sunk to about Inaudible. A loudness of 0.3 with a decay of 1 second
  // lasts ln(30001), about 10.3 seconds.
  const auto end = std::min(samples.size(), first + std::size_t(decay * Rate * std::log(1 + loudness / Inaudible)));
  std::complex<double> point = loudness;
  for (std::size_t i = first; i < end; ++i, point *= step)
    samples[i] += float(Smooth(std::min(double(i - first) / (attack * Rate), 1.0)) * point.imag());
  return *this;
}

Wave& Wave::Pluck(double start, double pitch, double loudness) {
  // Higher strings die away sooner: 0.9 seconds at 220 Hz, 0.45 at 880 Hz.
  const double decay = 0.9 * std::sqrt(220 / pitch);
  for (int overtone = 1; overtone <= 5; ++overtone)
    Ring(start, pitch * overtone, decay / std::pow(overtone, 0.8), loudness / std::pow(overtone, 1.7), 0.006);
  return *this;
}

Wave& Wave::Bell(double start, double pitch, double decay, double loudness) {
  return Ring(start, pitch, decay, loudness)
      .Ring(start, pitch * 2.003, decay / 2, loudness / 5)
      .Ring(start, pitch * 4.07, decay / 6, loudness / 12);
}

Wave& Wave::Tone(double start, double seconds, const Course& pitch, const Course& shape, double loudness,
                 double bright) {
  double phase = 0;
  return Add(start, seconds, [&](double t) {
    // Summed up step by step, so that a changing pitch bends the wave without a jump.
    phase += Turn * pitch(t) / Rate;
    const double sine = std::sin(phase), cosine = std::cos(phase);
    // The sines of twice and three times the phase, derived from the one sine and cosine.
    const double second = 2 * sine * cosine, third = sine * (3 - 4 * sine * sine);
    return loudness * shape(t) * (sine + bright * (second + 0.4 * third));
  });
}

// Two resonators in a row: one alone lets too much sharpness through.
Wave& Wave::Hiss(double start, double seconds, const Course& pitch, double sharpness, const Course& shape,
                 double loudness) {
  double low[2] = {}, band[2] = {};
  return Add(start, seconds, [&](double t) {
    // The pitch must stay above zero and below half of Rate, where the tangent runs off to
    // infinity.
    const double centre = pitch(t), g = std::tan(Pi * centre / Rate), k = 1 / sharpness;
    // A narrower band lets less noise through, and this factor makes up for it.
    double signal = Between(-1, 1) * std::sqrt(Rate * sharpness / centre);
    for (int stage = 0; stage < 2; ++stage) {
      const double through = (band[stage] + g * (signal - low[stage])) / (1 + g * (g + k));
      band[stage] = 2 * through - band[stage];
      low[stage] += 2 * g * through;
      signal = k * through;
    }
    return loudness * shape(t) * signal;
  });
}

Wave& Wave::Cry(double start, double seconds, const Course& pitch, double mouth, double rough, double loudness) {
  const Course shape = Swell(0.25);
  double phase = 0, tremor = 0;
  return Add(start, seconds, [&](double t) {
    // Noise smoothed into a slow wavering around zero. It shakes pitch and loudness together, in
    // proportion to `rough`.
    tremor += 0.02 * (Between(-8, 8) - tremor);
    const double base = pitch(t) * (1 + 0.12 * rough * tremor), opening = mouth * (0.7 + 0.3 * shape(t));
    phase += Turn * base / Rate;
    double sum = 0;
    for (int overtone = 1; overtone <= 16; ++overtone) {
      // The distance from the mouth's opening in octaves. An overtone one octave away keeps
      // exp(-1.6), about a fifth of its strength.
      const double off = std::log2(overtone * base / opening);
      sum += std::sin(overtone * phase) * std::exp(-1.6 * off * off) / std::sqrt(overtone);
    }
    return loudness * shape(t) * sum * (1 + rough * tremor);
  });
}

Wave& Wave::Bubbles(double start, double seconds, int count, double loudness) {
  for (int i = 0; i < count; ++i) {
    // Squaring the strength below makes most drops faint. One that starts late can sound up to
    // 0.12 seconds past the given time.
    const double at = start + Between(0, seconds), pitch = Between(380, 1300), strength = Between(0.2, 1);
    Tone(at, 45 / pitch, Glide(pitch, 1.25 * pitch, 1.7 * pitch), Struck(), loudness * strength * strength);
  }
  return *this;
}

Wave& Wave::Room(double seconds, double share, double size) {
  std::vector<Echo> walls;
  // Each wall's feedback is chosen so that all fall to a thousandth after `seconds`. A delay of
  // 0.05 with 2.5 seconds makes 50 rounds at 0.871 each.
  for (const double delay : {0.0371, 0.0437, 0.0503, 0.0569, 0.0641, 0.0733})
    walls.emplace_back(delay * size, std::pow(0.001, delay * size / seconds));
  Echo corners[] = {{0.0123 * size, 0.6}, {0.0051 * size, 0.6}, {0.0017 * size, 0.6}};
  for (float& sample : samples) {
    double echo = 0;
    for (Echo& wall : walls) echo += wall.Ringing(sample);
    for (Echo& corner : corners) echo = corner.Scattering(echo);
    sample += float(share * echo / double(walls.size()));
  }
  return *this;
}

Wave& Wave::Loop(double seconds) {
  // The wave becomes shorter by `seconds`, which must be at most half of its length. Otherwise the
  // blend would read samples it has already changed, or `kept` would wrap around.
  const auto count = std::size_t(seconds * Rate), kept = samples.size() - count;
  for (std::size_t i = 0; i < count; ++i) {
    // The squares of sine and cosine add up to 1, which keeps the loudness even. At i = 0 only the
    // old tail counts, so the beginning follows on from the new last sample.
    const double angle = Pi / 2 * double(i) / double(count);
    samples[i] = float(std::sin(angle) * samples[i] + std::cos(angle) * samples[kept + i]);
  }
  samples.resize(kept);
  return *this;
}

Wave& Wave::Fade(double seconds) {
  const auto count = std::min(samples.size(), std::size_t(seconds * Rate));
  for (std::size_t i = 0; i < count; ++i) samples[samples.size() - 1 - i] *= float(Smooth(double(i) / double(count)));
  return *this;
}

Wave& Wave::Scale(double gain) {
  for (float& sample : samples) sample *= float(gain);
  return *this;
}

double Wave::Peak() const {
  // Needs at least one sample.
  const auto [lowest, highest] = std::ranges::minmax(samples);
  return std::max(-lowest, highest);
}

}  // namespace sounds
