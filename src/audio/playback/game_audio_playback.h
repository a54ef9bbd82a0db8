#pragma once

#include <array>
#include <set>

#include "audio/playback/game_audio_clip_cache.h"
#include "engine/scene/scene_object.h"
#include "settings/sound/game_audio_settings.h"

namespace orvessa {

struct MainPlaySound;

// What is to be played. The name is read during the call only.
struct GameSound {
  static constexpr float SmallestRadius = 8, UsualRadius = 30, LargestRadius = 80;

  std::string_view name;
  GameAudioChannel channel = GameAudioChannel::Combat;
  Vec3 at{};
  int objectId = 0;  // whom it follows
  float volume = 1, radius = UsualRadius, pitch = 1;
  bool loop = false, asMusic = false;
  bool important = false;  // it may take the place of an ordinary sound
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

  // 0 when it is not started. Music on a silent channel waits until the player turns that on.
  Key Play(const GameSound& sound);
  // The server ordered it `age` seconds ago.
  void Observe(const MainPlaySound& sound, double age);
  // Also while it is still being loaded.
  bool IsPlaying(Key key) const;
  bool MusicPlaying() const { return music.key != 0; }
  void Stop(Key key);
  void StopMusic();

  // Once a frame: sounds follow their actors and the volumes, and those that have ended make room.
  void Tick();
  // In the background effects are dropped, and the music holds its place.
  void SetPaused(bool value);

  // With its name, in the moment in which a sound begins.
  std::function<void(std::string_view)> started;

 private:
  // A sound with all that is needed to start it again.
  struct Order {
    std::string name;
    GameSound sound;  // but for its name
    bool spatial = false;
    int priority = 0;  // the lower the more important
    double age = 0;
  };
  // A place for one sound; it is free while its key is 0.
  struct Voice {
    Key key = 0;
    Order order;
    double launched = 0;
    std::optional<CancelSource> request;  // while it is being loaded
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
