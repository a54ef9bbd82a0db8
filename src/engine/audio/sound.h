#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "engine/base.h"
#include "runtime/bytes.h"
#include "runtime/cancel.h"

namespace engine {

/// Reads the samples of a sound for one playback. Used on the audio thread.
class SoundReader {
 public:
  virtual ~SoundReader() = default;

  /// Fills the front of `samples` with whole frames, and says with how many samples; 0 at the end.
  virtual std::size_t Read(std::span<float> samples) = 0;
  virtual void Rewind() = 0;
};

/// The immutable samples behind a clip. It must outlive its readers.
class Sound {
 public:
  static constexpr int LowestRate = 1000, HighestRate = 384000;

  /// ArgumentError for a rate out of range, and for other than one or two channels.
  Sound(int rate, int channels, std::int64_t frames);
  virtual ~Sound() = default;

  virtual std::unique_ptr<SoundReader> Open() const = 0;

  const int rate, channels;
  const std::int64_t frames;  // 0: endless
};

// These may be called on any thread.
std::shared_ptr<const Sound> SoundOfSamples(int rate, std::vector<float> samples);
std::shared_ptr<const Sound> SoundOfPcm(int rate, int channels, std::vector<std::int16_t> samples);
std::shared_ptr<const Sound> SoundOfFunction(int rate, int channels, std::function<void(std::span<float>)> fill);
std::shared_ptr<const Sound> SoundOfVorbis(Bytes file, bool streamed, const CancelToken& token);

/// Divisor that turns 16-bit samples into floats from -1 to 1.
inline constexpr float PcmScale = 32768;

}  // namespace engine
