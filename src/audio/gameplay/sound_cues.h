#pragma once

#include "audio/playback/game_audio_playback.h"
#include "audio/sound_scene.h"

namespace orvessa {

class WorldState;

// Sounds that wait for their moment. One whose actor has died, come back or gone meanwhile is dropped; the blow that
// kills is still heard.
class SoundCues {
 public:
  static constexpr std::size_t MostPending = 64, MostSkillSounds = 32;
  static constexpr double LatestSeconds = 1.5;
  static constexpr float Earshot = 60;

  struct Cue {
    std::int32_t actor = 0;  // where it sounds
    double due = 0;
    GameAudioChannel channel = GameAudioChannel::Combat;
    float volume = 1, radius = GameSound::UsualRadius;
    std::int32_t skill = 0;
    std::int32_t owner = 0;  // who caused it; 0: the actor
    bool afterDeath = false, lethalImpact = false;
  };

  SoundCues(const WorldState& world, const SoundScene& scene) : world(world), scene(scene) {}

  // The name must last until the cue is played or cleared.
  void QueueAudio(std::string_view name, Cue cue);
  // What the caster's skills have queued is dropped, and what they play ends with the next update.
  void CancelSkills(std::int32_t caster);
  // Once a frame, in a world that has its player.
  void Update(double now, GameAudioPlayback& playback);
  void ClearPendingAudio() { pending.clear(); }
  // The playback has ended: its keys mean nothing to the next.
  void ForgetPlaying() { skillSounds.clear(); }

  // Sounds that have several takes use them in turn.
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
