#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/audio/sound.h"
#include "engine/math.h"

namespace engine {

struct VoiceSettings {
  float gain = 1, pitch = 1;
  bool loop = false, spatial = false;
  Vec3 position{};  // as the listener sees it
  float nearDistance = 1, farDistance = 30;

  bool operator==(const VoiceSettings&) const = default;
};

/// A sound that is playing: an OpenAL source that is kept a few chunks ahead. Used under the mixer's lock.
class Voice {
 public:
  static constexpr float LowestPitch = 0.25f, HighestPitch = 3;
  /// Blocks per second of sound. The output is mixed, and sounds are read, one block at a time.
  static constexpr int BlocksPerSecond = 100;

  /// NotSupportedError when OpenAL has no source left.
  explicit Voice(std::shared_ptr<const Sound> sound);
  Voice(const Voice&) = delete;
  Voice& operator=(const Voice&) = delete;
  ~Voice();

  const VoiceSettings& Settings() const { return settings; }
  void Apply(const VoiceSettings& settings);
  void SetPaused(bool paused);
  bool IsPaused() const { return paused; }
  bool HasEnded() const;
  /// Queues the next chunks. Called right before each block is mixed.
  void Feed();

 private:
  // One block at the highest pitch needs that many chunks; the spare ones are the chunk already begun and one for the
  // resampler to look ahead into.
  static constexpr int SpareChunks = 2, MostChunks = int(HighestPitch) + SpareChunks;

  void Configure();
  void TakeBackPlayed();
  std::size_t ReadChunk();
  void QueueChunk();
  int Ask(int what) const;

  std::shared_ptr<const Sound> sound;
  std::unique_ptr<SoundReader> reader;
  VoiceSettings settings;
  std::vector<float> read, converted;
  unsigned source = 0;
  std::array<unsigned, MostChunks> buffers{};  // a ring
  int firstQueued = 0, queued = 0;
  bool paused = false, exhausted = false;
};

}  // namespace engine
