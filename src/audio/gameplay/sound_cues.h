#pragma once

#include "audio/playback/game_audio_playback.h"
#include "audio/sound_scene.h"

namespace orvessa {

class WorldState;

// Queue of sounds that are due later. A sound is dropped if its actor has died, revived or gone meanwhile; but the
// killing blow is still heard.
class SoundCues {
 public:
  static constexpr std::size_t MostPending = 64, MostSkillSounds = 32;
  static constexpr double LatestSeconds = 1.5;
  static constexpr float Earshot = 60;

  struct Cue {
    std::int32_t actor = 0;  // actor at whose position it sounds
    double due = 0;
    GameAudioChannel channel = GameAudioChannel::Combat;
    float volume = 1, radius = GameSound::UsualRadius;
    std::int32_t skill = 0;
    std::int32_t owner = 0;  // who caused the sound; 0: `actor`
    bool afterDeath = false, lethalImpact = false;
  };

  SoundCues(const WorldState& world, const SoundScene& scene) : world(world), scene(scene) {}

  // `name` must stay valid until the cue has been played or cleared.
  void QueueAudio(std::string_view name, Cue cue);
  // Drops the queued sounds of the caster's skills; those that are playing end with the next update.
  void CancelSkills(std::int32_t caster);
  // Call once a frame, while the player is in the world.
  void Update(double now, GameAudioPlayback& playback);
  void ClearPendingAudio() { pending.clear(); }
  // Call when the playback has ended, since its keys mean nothing to the next one.
  void ForgetPlaying() { skillSounds.clear(); }

  // Returns the index of the next take, for a sound that has `count` of them.
  std::size_t NextVariant(std::size_t count) { return variation++ % count; }

 private:
  struct PendingAudio : Cue {
    std::string_view name;
    std::int64_t lifetime, ownerLifetime;
  };
  struct SkillSound {
    std::int32_t owner;
    std::int64_t ownerLifetime;
    GameAudioPlayback::Key key;
    bool cancelled = false;
  };

  bool AudioCueCurrent(std::int32_t id, std::int64_t lifetime, const Cue& cue) const;
  void Play(const PendingAudio& cue, GameAudioPlayback& playback);

  const WorldState& world;
  const SoundScene& scene;
  std::vector<PendingAudio> pending;
  std::vector<SkillSound> skillSounds;
  std::size_t variation = 0;
};

}  // namespace orvessa
