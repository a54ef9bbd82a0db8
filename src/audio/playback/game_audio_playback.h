#pragma once

#include <array>
#include <set>

#include "audio/playback/game_audio_clip_cache.h"
#include "engine/scene/scene_object.h"
#include "settings/sound/game_audio_settings.h"

namespace orvessa {

struct PlaySound;

// A sound to be played. `name` is read only during the call.
struct GameSound {
  static constexpr float SmallestRadius = 8, UsualRadius = 30, LargestRadius = 80;

  std::string_view name;
  GameAudioChannel channel = GameAudioChannel::Combat;
  Vec3 at{};
  int objectId = 0;  // actor that the sound follows
  float volume = 1, radius = UsualRadius, pitch = 1;
  bool loop = false, asMusic = false;
  bool important = false;  // may replace an ordinary sound
};

// Plays one piece of music and up to eight effects, on sources that it keeps. Main thread.
class GameAudioPlayback final : public MainTasks {
 public:
  static constexpr int MaximumEffects = 8;
  static constexpr double MaximumEffectAge = 3, RequestSeconds = 120;

  using Key = std::int32_t;  // 0 names no sound
  using PositionOf = std::function<std::optional<Vec3>(int objectId)>;

  GameAudioPlayback(std::shared_ptr<AudioBank> bank, Clock& clock, int systemMemoryMegabytes, PositionOf position);
  ~GameAudioPlayback();

  // Returns 0 if the sound was not started. Music on a silent channel waits until the player turns the channel on.
  Key Play(const GameSound& sound);
  // Plays a sound that the server ordered `age` seconds ago.
  void Observe(const PlaySound& sound, double age);
  // Also true while the sound is still being loaded.
  bool IsPlaying(Key key) const;
  bool MusicPlaying() const { return music.key != 0; }
  void Stop(Key key);
  void StopMusic();

  // Call once a frame: moves sounds with their actors, applies the volumes, and frees the voices of sounds that have
  // ended.
  void Tick();
  // In the background effects are dropped, and the music is paused.
  void SetPaused(bool value);

  // Called with the name of each sound when it begins.
  std::function<void(std::string_view)> started;

 private:
  // A sound with all that is needed to start it again.
  struct Order {
    std::string name;
    GameSound sound;  // with an empty name
    bool spatial = false;
    int priority = 0;  // the lower the more important
    double age = 0;
  };
  // Plays one sound at a time; free while its key is 0.
  struct Voice {
    Key key = 0;
    Order order;
    double launched = 0;
    std::optional<CancelSource> request;  // set while the sound is being loaded
    bool tracked = false;                 // its actor has been found
    bool mixPaused = false;               // its channel is silent
    AudioBankClip stream;
    GameAudioClipCache::Lease pinned;
    Ref<AudioSource> source;
  };

  Key Begin(const GameSound& sound, bool spatial, int priority, double age);
  Voice* AdmitEffect(GameAudioChannel channel, int priority, double age);
  Key Launch(Voice& voice);
  Task<> StartWhenLoaded(Voice* voice, CancelToken token);
  void Sound(Voice& voice, AudioClip* clip);
  void Report(const std::string& name, const std::exception& error);
  bool Finished(Voice& voice);
  void Release(Voice& voice);
  Task<> WarmUp();

  const std::shared_ptr<AudioBank> bank;
  Clock& clock;
  const PositionOf position;
  GameAudioClipCache cache;
  const Owned<SceneObject> parent{&SceneObject::Create("GameSounds")};
  Voice music;
  std::array<Voice, MaximumEffects> effects;
  bool musicWaits = false;  // `music.order` is to start as soon as it can be heard
  std::set<std::string, OrderNoCase> reported;
  Key nextKey = 0;
  bool paused = false;
  const CancelSource preload;
  const Subscription lowMemory;
};

}  // namespace orvessa
