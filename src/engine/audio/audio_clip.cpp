/*
 * Makes clips from samples, an Ogg Vorbis file or a function. Each wraps a shared Sound and copies
 * its rate, channels and length, which stay readable after Dispose has dropped the sound.
 */
#include "engine/audio/audio_clip.h"

#include "engine/audio/audio.h"
#include "engine/audio/sound.h"
#include "engine/engine.h"

namespace engine {
namespace {

constexpr std::size_t LargestFile = 64 << 20;

}  // namespace

// The later members read `sound`, since `source` has been moved from; `sound` must therefore be
// declared first. 24000 frames at a rate of 48000 last 0.5 seconds.
AudioClip::AudioClip(std::string name, std::shared_ptr<const Sound> source)
    : Object(std::move(name)),
      sound(std::move(source)),
      channels(sound->channels),
      rate(sound->rate),
      length(double(sound->frames) / rate) {}

Owned<AudioClip> AudioClip::FromSamples(std::string name, int rate, std::vector<float> samples) {
  return Owned<AudioClip>(new AudioClip(std::move(name), SoundOfSamples(rate, std::move(samples))));
}

Task<Owned<AudioClip>> AudioClip::FromVorbis(FilePath file, bool streamed, CancelToken token) {
  const std::shared_ptr<const Sound> sound =
      co_await RunOnWorker([=] { return SoundOfVorbis(ReadFile(file, LargestFile), streamed, token); }, token);
  co_await ToMainThread();
  // The token may be cancelled during the switch of threads, so it is checked again before a clip
  // is made.
  token.ThrowIfCancelled();
  co_return Owned<AudioClip>(new AudioClip(file.stem().string(), sound));
}

Owned<AudioClip> AudioClip::FromFunction(std::string name, int rate, int channels,
                                         std::function<void(std::span<float>)> fill) {
  return Owned<AudioClip>(new AudioClip(std::move(name), SoundOfFunction(rate, channels, std::move(fill))));
}

void AudioClip::Dispose() {
  if (Engine::Exists()) Engine::Current().audio.StopClip(Id());
  sound.reset();
}

}  // namespace engine
