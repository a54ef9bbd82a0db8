/*
 * Synthesizes the chat's chimes by adding decaying tones into one buffer. Each case of
 * SynthesizeChime sets a length, layers its tones by chained calls and ends with Finish, which
 * scales the sum, fades the tail and moves the buffer out, so it must be the last call on a Chime.
 */
#include "audio/playback/chimes.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

namespace orvessa {
namespace {

constexpr double Turn = 2 * std::numbers::pi, AttackSeconds = 0.003;
constexpr float Peak = 0.8f;
constexpr int FadesPerSecond = 100;

// Times are in seconds, frequencies in hertz.
class Chime {
 public:
  // Rounds up to whole samples: 1 ms at 44100 Hz gives 45, not 44.
  Chime(int milliseconds, int rate) : rate(rate), samples((std::size_t(milliseconds) * rate + 999) / 1000) {}

  // Adds a decaying sine. Multiplying a complex number at every sample is fast enough to be done within a frame.
  Chime& Partial(double start, double frequency, double decay, double amplitude) {
    // Each multiplication turns the point by one sample's phase and shrinks it, so that the
    // amplitude falls to 1/e after `decay` seconds. The imaginary part is the sine, which starts
    // at 0.
    const std::complex<double> step = std::polar(std::exp(-1 / (decay * rate)), Turn * frequency / rate);
    std::complex<double> point = amplitude;
    const auto first = std::size_t(start * rate);
    for (std::size_t i = first; i < samples.size(); ++i, point *= step)
      samples[i] += float(Attack(double(i - first) / rate) * point.imag());
    return *this;
  }

  Chime& Note(double start, double frequency, double decay, double amplitude, double second = 0, double third = 0) {
    return Partial(start, frequency, decay, amplitude)
        .Partial(start, 2 * frequency, 0.5 * decay, second * amplitude)
        .Partial(start, 3 * frequency, 0.33 * decay, third * amplitude);
  }

  Chime& Bell(double frequency) {
    return Partial(0, frequency, 0.45, 1)
        .Partial(0, 2 * frequency, 0.30, 0.35)
        .Partial(0, 2.76 * frequency, 0.22, 0.40)
        .Partial(0, 5.4 * frequency, 0.09, 0.15);
  }

  // The first two tones lie 0.4% apart and beat against each other: at 2093 Hz, about 8 times a
  // second.
  Chime& Glass(double start, double frequency, double amplitude) {
    return Partial(start, frequency, 0.30, amplitude)
        .Partial(start, 1.004 * frequency, 0.30, 0.70 * amplitude)
        .Partial(start, 4.2 * frequency, 0.05, 0.12 * amplitude);
  }

  // Adds a tone whose pitch glides upwards.
  Chime& Drop() {
    double phase = 0;
    for (std::size_t i = 0; i < samples.size(); ++i) {
      const double t = double(i) / rate;
      // The phase is summed because the pitch changes: sin(frequency * t) would bend it wrongly.
      // The pitch rises from 520 Hz towards 1770 Hz and is near 1310 Hz after 0.035 s.
      phase += Turn * (520 + 1250 * (1 - std::exp(-t / 0.035))) / rate;
      samples[i] += float(std::exp(-t / 0.055) * Attack(t) * std::sin(phase));
    }
    return *this;
  }

  std::vector<float> Finish() {
    float loudest = 0;
    for (const float sample : samples) loudest = std::max(loudest, std::abs(sample));
    // Scaling by the loudest sample lets the amplitudes above be mere proportions; a silent buffer
    // gets 0 instead of a division by zero.
    const float gain = loudest > 0 ? Peak / loudest : 0;
    const auto fade = float(std::min<std::size_t>(samples.size(), rate / FadesPerSecond));
    std::size_t after = samples.size();
    // `after` counts the samples still to come. At 48000 Hz the fade covers 480 samples: with 240
    // left the factor is 0.5, and the last sample is 0, which avoids a click.
    for (float& sample : samples) sample *= gain * std::min(float(--after) / fade, 1.f);
    return std::move(samples);
  }

 private:
  // A linear rise over 3 ms, so that a tone does not begin with a click.
  static double Attack(double t) { return std::min(t / AttackSeconds, 1.0); }

  const int rate;
  std::vector<float> samples;
};

}  // namespace

std::vector<float> SynthesizeChime(int choice, int rate) {
  switch (choice) {
    case 0: return Chime(120, rate).Note(0, 1400, 0.035, 1).Finish();
    case 1: return Chime(200, rate).Drop().Finish();
    case 2: return Chime(280, rate).Note(0, 880, 0.045, 1, 0.2).Note(0.13, 1318.5, 0.05, 1, 0.2).Finish();
    case 3: return Chime(1100, rate).Bell(1046.5).Finish();
    case 4: return Chime(850, rate).Glass(0, 2093, 1).Glass(0.09, 2637, 0.7).Finish();
    default:
      return Chime(950, rate)
          .Note(0, 523.25, 0.32, 1, 0.4, 0.15)
          .Note(0.07, 659.25, 0.32, 0.9, 0.4, 0.15)
          .Note(0.14, 783.99, 0.38, 0.85, 0.4, 0.15)
          .Finish();
  }
}

}  // namespace orvessa
