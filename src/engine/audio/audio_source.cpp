/*
 * Starts, stops and pauses the voices of a source and turns its fields into voice settings. The
 * source keeps no voices itself: Start puts them into the mixer's list, and the other calls find
 * them there by the source's id, under the mixer's lock. The `over` flag separates voices of
 * PlayOver from that of the source's own clip, so that Play and a change of `clip` replace only
 * the latter.
 */
#include "engine/audio/audio_source.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/audio.h"
#include "engine/audio/mixer.h"
#include "engine/engine.h"
#include "engine/scene/scene_object.h"

namespace engine {
namespace {

using PlayingList = std::vector<Mixer::Playing>;

Audio& TheAudio() { return Engine::Current().audio; }

float Finite(float value, float& last) { return std::isfinite(value) ? last = std::max(value, 0.f) : last; }

}  // namespace

AudioSource::ClipSlot& AudioSource::ClipSlot::operator=(Ref<AudioClip> other) {
  // Assigning the clip that is already set lets it play on.
  if (other.Id() != Id()) source.StopOwnClip();
  Ref<AudioClip>::operator=(other);
  return *this;
}

void AudioSource::Play() {
  StopOwnClip();
  if (clip) Start(*clip, false, 1);
}

void AudioSource::PlayOver(AudioClip& other, float ownVolume) {
  // A single call has no earlier volume to fall back on, so 1 stands in for one that is not
  // finite.
  float otherwise = 1;
  Start(other, true, Finite(ownVolume, otherwise));
}

void AudioSource::Start(AudioClip& played, bool over, float ownVolume) {
  if (!IsRunning() || played.IsDying()) return;
  Mixer& mixer = TheAudio().EnsureMixer();
  auto voice = std::make_unique<Voice>(played.sound);
  // The voice is made and set up before the lock is taken. The audio thread then waits only for
  // the insertion and never meets a voice without its settings.
  voice->Apply(Settings(over, ownVolume));
  mixer.Locked(
      [&](PlayingList& playing) { playing.push_back({this, played.Id(), over, ownVolume, std::move(voice)}); });
}

template <class F>
void AudioSource::WithVoices(F use) const {
  // Without a mixer nothing has been started, so none is made just to search it.
  if (Mixer* mixer = TheAudio().mixer.get()) mixer->Locked(use);
}

void AudioSource::Stop() {
  WithVoices([&](PlayingList& playing) {
    std::erase_if(playing, [&](const Mixer::Playing& entry) { return entry.source.Id() == Id(); });
  });
}

void AudioSource::StopOwnClip() {
  WithVoices([&](PlayingList& playing) {
    std::erase_if(playing, [&](const Mixer::Playing& entry) { return entry.source.Id() == Id() && !entry.over; });
  });
}

void AudioSource::SetPaused(bool paused) {
  WithVoices([&](PlayingList& playing) {
    for (Mixer::Playing& entry : playing) {
      if (entry.source.Id() == Id()) entry.voice->SetPaused(paused);
    }
  });
}

bool AudioSource::IsPlaying() const {
  bool plays = false;
  WithVoices([&](const PlayingList& playing) {
    plays = std::ranges::any_of(playing, [&](const Mixer::Playing& entry) {
      return entry.source.Id() == Id() && !entry.voice->IsPaused() && !entry.voice->HasEnded();
    });
  });
  return plays;
}

VoiceSettings AudioSource::Settings(bool over, float ownVolume) {
  Audio& audio = TheAudio();
  VoiceSettings settings{
      .gain = muted ? 0 : Finite(volume, lastFinite.volume) * ownVolume * Finite(audio.volume, audio.lastVolume),
      .pitch = std::clamp(Finite(pitch, lastFinite.pitch), Voice::LowestPitch, Voice::HighestPitch),
      .loop = loop && !over,
      .spatial = spatial,
      .nearDistance = Finite(nearDistance, lastFinite.nearDistance),
      .farDistance = Finite(farDistance, lastFinite.farDistance)};
  if (!spatial) return settings;
  settings.position = Owner().Position();
  if (const SceneObject* listener = audio.Listener()) {
    // Moves the position into the listener's frame; the conjugate undoes a unit rotation. An
    // unturned listener at x = 5 hears a source at x = 8 from x = 3. Without a listener the world
    // position stays.
    settings.position = glm::conjugate(listener->Rotation()) * (settings.position - listener->Position());
  }
  return settings;
}

// Voices are not copied, so the copy is silent until it is played.
Component* AudioSource::CloneTo(SceneObject& target, const CloneMap&) const {
  auto& copy = target.Add<AudioSource>();
  copy.clip = clip;
  copy.loop = loop;
  copy.muted = muted;
  copy.spatial = spatial;
  copy.volume = volume;
  copy.pitch = pitch;
  copy.nearDistance = nearDistance;
  copy.farDistance = farDistance;
  return &copy;
}

}  // namespace engine
