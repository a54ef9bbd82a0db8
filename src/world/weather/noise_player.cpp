/*
 * Computes a sound on a worker and plays it as a loop whose volume glides towards a target. Follow
 * needs regular calls: it requests the clip once the volume becomes audible, and starts the source
 * when the clip has arrived.
 */
#include "world/weather/noise_player.h"

#include "engine/audio/audio_clip.h"
#include "runtime/task.h"
#include "world/sky/air_layer.h"

namespace orvessa {

AudioClip* NoiseClip::Get() {
  if (!std::exchange(begun, true)) Make().Detach();
  return clip.Get();
}

Task<> NoiseClip::Make() {
  // The lambda holds its own copy of the synthesis, so the worker doesn't touch this object.
  std::vector<float> samples = co_await RunOnWorker([synthesis = synthesis] { return synthesis(SoundRate); });
  clip = AudioClip::FromSamples(name, SoundRate, std::move(samples));
}

NoiseLoop::NoiseLoop(SceneObject& holder, std::string name, NoiseClip::Synthesis synthesis, float rate)
    : source(holder.Add<AudioSource>()), clip(std::move(name), std::move(synthesis)), rate(rate) {
  source->loop = true;
}

void NoiseLoop::Follow(float targetVolume, float pitch, float seconds) {
  constexpr float Inaudible = 0.002f;
  const bool wasAudible = volume > Inaudible;
  volume = MoveTowards(volume, targetVolume, rate * seconds);
  if (volume <= Inaudible) {
    // Stops the source only on the step that crosses the threshold, not on every silent one.
    if (wasAudible) source->Stop();
    return;
  }
  if (!source->clip) source->clip = clip.Get();
  source->volume = volume;
  source->pitch = pitch;
  if (source->clip && !source->IsPlaying()) source->Play();
}

void NoiseLoop::Stop() {
  volume = 0;
  source->Stop();
}

}  // namespace orvessa
