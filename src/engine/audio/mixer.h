#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

#include "engine/audio/voice.h"
#include "engine/scene/object.h"

namespace engine {

class AudioSource;

/// Mixes all voices with OpenAL into memory instead of into a sound card. The output fetches the sound with Render, on
/// its own thread. Voices therefore survive a change of the output device, and tests need no sound card.
class Mixer {
 public:
  static constexpr int Rate = 48000, Channels = 2, BlockFrames = Rate / Voice::BlocksPerSecond;

  struct Playing {
    Ref<AudioSource> source;
    ObjectId clip;
    bool over;     // plays on top of the source's own clip
    float volume;  // of this voice alone
    std::unique_ptr<Voice> voice;
  };

  /// NotSupportedError when OpenAL cannot mix into memory.
  Mixer();
  Mixer(const Mixer&) = delete;
  Mixer& operator=(const Mixer&) = delete;
  ~Mixer();

  /// Calls `use` with the list of playing voices, while nothing is mixed.
  template <class F>
  auto Locked(F use) {
    const std::lock_guard lock(gate);
    return use(playing);
  }
  /// Mixes the next frames; each has one sample for each channel. Silence while paused.
  void Render(std::span<float> samples);
  /// Seconds of sound that Render has mixed so far. Pauses do not count.
  double Clock() const { return double(framesMixed) / Rate; }

  std::atomic<bool> paused = false;

 private:
  struct Library;

  std::unique_ptr<Library> library;
  std::mutex gate;
  std::vector<Playing> playing;
  std::atomic<std::int64_t> framesMixed = 0;
};

}  // namespace engine
