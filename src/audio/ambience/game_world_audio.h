#pragma once

#include <functional>
#include <map>

#include "audio/ambience/audio_map.h"
#include "runtime/collections.h"
#include "runtime/task.h"

namespace orvessa {

class GameAudioPlayback;

// Plays up to two ambient sounds around the player, and the music of the zone. Main thread.
class GameWorldAudio final : public MainTasks {
 public:
  static constexpr double ScanSeconds = 0.4;

  // `randomUnit` returns numbers from 0 to 1; by default they are random.
  explicit GameWorldAudio(Clock& clock, std::function<float()> randomUnit = {});
  ~GameWorldAudio() { StopTasks(); }

  void SetNight(bool value) { night = value; }
  // Call once a frame. `tile` is a name like "22_22".
  void Tick(std::string_view tile, Vec3 player, GameAudioPlayback& playback);
  // `playback` is null if it has already ended.
  void SuspendAmbience(GameAudioPlayback* playback);
  void Reset(GameAudioPlayback* playback);

 private:
  struct Playing {
    int emitter, key;
  };
  // Zone and time of day for which the music was chosen.
  struct Zone {
    int id = 0, music = -1;
    bool night = false;
    bool operator==(const Zone&) const = default;
  };

  Task<> LoadMap(std::string tile);
  void UpdateAmbience(Vec3 player, GameAudioPlayback& playback);
  std::optional<int> NextEmitter(Vec3 player);
  void Rest(Playing sound, GameAudioPlayback* playback);
  double Delay(const AudioMap::Emitter& emitter);
  void UpdateMusic(Vec3 player, GameAudioPlayback& playback);

  Clock& clock;
  const std::function<float()> randomUnit;
  std::map<int, std::vector<std::string>> tracks;  // by Programme::music
  bool night = false;

  std::string requested;
  Snapshot<AudioMap> map;
  double nextScan = 0;

  std::vector<Playing> ambient;
  std::unordered_map<int, double> nextPlay;  // by index, for every emitter that has been in range
  std::vector<int> near;
  double nextTransient = 0;

  Zone zone;
  std::size_t trackCursor = 0;
  bool hadMusic = false;
  double nextMusic = 0;
};

}  // namespace orvessa
