#pragma once

#include "engine/audio/audio_clip.h"
#include "engine/scene/component.h"

namespace engine {

struct VoiceSettings;

/// Plays clips. A source that is not running is silent, and does not resume by itself when it runs again. Numbers that
/// are not finite are ignored.
class AudioSource final : public Component {
 public:
  /// A Ref<AudioClip> whose change stops the old clip inside the assignment.
  class ClipSlot : public Ref<AudioClip> {
   public:
    ClipSlot& operator=(Ref<AudioClip> other);
    ClipSlot& operator=(const ClipSlot& other) { return *this = Ref<AudioClip>(other); }

   private:
    friend class AudioSource;
    explicit ClipSlot(AudioSource& source) : source(source) {}

    AudioSource& source;
  };

  ClipSlot clip{*this};
  bool loop = false, muted = false;
  bool spatial = false;         // sounds from its object's position, mixed down to one channel
  float volume = 1, pitch = 1;  // the pitch from 0.25 to 3
  float nearDistance = 1;       // full volume up to this distance
  float farDistance = 30;       // silent from this distance on

  /// Plays the clip from its beginning.
  void Play();
  /// Plays `other` once, on top of the source's clip. Stop, Pause, Resume and IsPlaying apply to it, too.
  void PlayOver(AudioClip& other, float volume);
  void Stop();
  void Pause() { SetPaused(true); }
  void Resume() { SetPaused(false); }
  /// False while paused.
  bool IsPlaying() const;

  Component* CloneTo(SceneObject& target, const CloneMap& map) const override;
  void OnDisable() override { Stop(); }

 private:
  friend class Audio;

  void Start(AudioClip& played, bool over, float ownVolume);
  template <class F>
  void WithVoices(F use) const;
  void StopOwnClip();
  void SetPaused(bool paused);
  VoiceSettings Settings(bool over, float ownVolume);

  struct {
    float volume = 1, pitch = 1, nearDistance = 1, farDistance = 30;
  } lastFinite;
};

}  // namespace engine
