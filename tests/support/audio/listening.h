#pragma once

#include "audio/bank/audio_bank.h"

namespace orvessa {

// Folder of the sample game's audio bank, as the build has made it.
FilePath SampleBankFolder();
DeclaredFile PinOf(const FilePath& folder, std::string name = "manifest.json");
AudioBank::Opened OpenSampleBank();

// A piece of the mixer's output.
struct Heard {
  std::vector<float> samples;  // left and right channel interleaved

  float Peak() const;
  float Rms() const { return std::hypot(Left(), Right()) / std::sqrt(2.f); }
  float Left() const { return RmsOf(0); }
  float Right() const { return RmsOf(1); }
  // The times, in seconds, at which something is heard after a silence of at least `gap` seconds.
  std::vector<double> Onsets(double gap = 0.02) const;
  void Add(const std::vector<float>& more) { samples.insert(samples.end(), more.begin(), more.end()); }

 private:
  float RmsOf(std::size_t channel) const;
};

}  // namespace orvessa
