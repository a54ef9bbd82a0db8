/*
 * Opens the sample audio bank with its manifest pinned by hash and size, and measures the loudness
 * and the onsets of interleaved stereo output.
 */
#include "support/audio/listening.h"

#include "engine/audio/mixer.h"
#include "runtime/crypto.h"

namespace orvessa {

FilePath SampleBankFolder() { return SAMPLE_BANK; }

DeclaredFile PinOf(const FilePath& folder, std::string name) {
  const Bytes bytes = ReadFile(folder / name, Mebibyte);
  return {std::move(name), Hex(Sha256::Of(bytes)), std::ssize(bytes)};
}

AudioBank::Opened OpenSampleBank() { return AudioBank::OpenLocal(SampleBankFolder(), PinOf(SampleBankFolder()), {}); }

float Heard::Peak() const {
  float peak = 0;
  for (const float sample : samples) peak = std::max(peak, std::abs(sample));
  return peak;
}

float Heard::RmsOf(std::size_t channel) const {
  double squares = 0;
  for (std::size_t i = channel; i < samples.size(); i += 2) squares += samples[i] * samples[i];
  // The size counts both channels, so twice the squares over it is the mean of one; there must be
  // samples.
  return float(std::sqrt(2 * squares / double(samples.size())));
}

std::vector<double> Heard::Onsets(double gap) const {
  constexpr float Audible = 0.001f;
  std::vector<double> onsets;
  double last = -INFINITY;
  for (std::size_t i = 0; i < samples.size(); ++i) {
    if (std::abs(samples[i]) < Audible) continue;
    const double now = double(i / 2) / Mixer::Rate;
    // Each audible sample moves `last`, so the gap is measured from the end of the previous sound.
    if (now - std::exchange(last, now) >= gap) onsets.push_back(now);
  }
  return onsets;
}

}  // namespace orvessa
