/*
 * Chooses the ambient sounds and the music around the player. When Tick sees a new tile, it stops
 * everything and has the map read on a worker; until that arrives nothing starts. After that, each
 * scan drops ambient sounds that no longer fit, starts new ones and follows the music volume at
 * the player's position. Pauses and retries are kept as clock times before which nothing may
 * start, so they take effect at the next scan that is due.
 */
#include "audio/ambience/game_world_audio.h"

#include <algorithm>
#include <random>

#include "audio/playback/game_audio_playback.h"
#include "runtime/json.h"
#include "runtime/resources.h"

namespace orvessa {
namespace {

constexpr std::string_view Folder = "Audio/World/";
constexpr std::size_t MostAmbient = 2;
constexpr double TransientGapSeconds = 3, LoopRestSeconds = 1, RetrySeconds = 30;

struct MusicRow {
  std::int32_t id = 0;
  std::vector<std::string> tracks;
};
void Fields(auto& json, MusicRow& row) {
  json("id", row.id);
  json("tracks", row.tracks);
}
struct MusicList {
  std::vector<MusicRow> rows;
};
void Fields(auto& json, MusicList& list) { json("rows", list.rows); }

std::function<float()> Chance() {
  return [numbers = std::minstd_rand(std::random_device()())]() mutable {
    return std::uniform_real_distribution<float>()(numbers);
  };
}

}  // namespace

GameWorldAudio::GameWorldAudio(Clock& clock, std::function<float()> random)
    : clock(clock), randomUnit(random ? std::move(random) : Chance()) {
  try {
    const std::string text = ReadTextResource(Concat(Folder, "music")).value_or("{}");
    for (MusicRow& row : FromJson<MusicList>(text).rows) {
      // Rows without tracks are left out, so UpdateMusic never divides by a size of 0.
      if (!row.tracks.empty()) tracks.emplace(row.id, std::move(row.tracks));
    }
  } catch (const Error& error) {
    LogWarning("OVAudio music list unusable · ", error.Message());
  }
}

void GameWorldAudio::Tick(std::string_view tile, Vec3 player, GameAudioPlayback& playback) {
  if (tile != requested) {
    Reset(&playback);
    // Set after Reset, which clears it. It stays set if loading fails, so the same tile is not
    // read again at each tick.
    requested = tile;
    LoadMap(requested).Detach();
  }
  if (!map || clock.Now() < nextScan) return;
  nextScan = clock.Now() + ScanSeconds;
  UpdateAmbience(player, playback);
  UpdateMusic(player, playback);
}

Task<> GameWorldAudio::LoadMap(std::string tile) {
  // The lambda owns its copy of the name and touches no member, since it runs on another thread. A
  // tile without a file gives a null map and stays silent.
  const auto parse = [tile]() -> Snapshot<AudioMap> {
    const std::optional<std::string> text = ReadTextResource(Concat(Folder, tile));
    return text ? std::make_shared<const AudioMap>(*text, tile) : nullptr;
  };
  try {
    map = co_await RunOnWorker(parse);
  } catch (const Error& error) {
    LogWarning("Звуки карты недоступны: ", RootCause(error).what());  // untranslated
  }
}

void GameWorldAudio::SuspendAmbience(GameAudioPlayback* playback) {
  for (const Playing sound : ambient) Rest(sound, playback);
  ambient.clear();
}

void GameWorldAudio::Reset(GameAudioPlayback* playback) {
  StopTasks();
  // Must happen while `map` is still set, because Rest looks up the emitters in it.
  SuspendAmbience(playback);
  if (playback) playback->StopMusic();
  requested.clear();
  map = nullptr;
  nextPlay.clear();
  zone = {};
  nextScan = nextTransient = 0;
  hadMusic = false;
}

void GameWorldAudio::UpdateAmbience(Vec3 player, GameAudioPlayback& playback) {
  const bool enabled = map->HasAmbience() && GameAudioSettings::Gain(GameAudioChannel::Ambience) > 0;
  // A sound goes when it has ended, when the player has left its radius, when day or night no
  // longer suits it, or when ambience is off. In each case Rest sets its next time.
  std::erase_if(ambient, [&](Playing sound) {
    const bool stays =
        enabled && map->Emitters()[sound.emitter].IsHeard(player, night) && playback.IsPlaying(sound.key);
    if (!stays) Rest(sound, &playback);
    return !stays;
  });
  // `picks` counts failed starts too, so a scan makes at most two attempts.
  for (std::size_t picks = 0; enabled && picks < MostAmbient && ambient.size() < MostAmbient; ++picks) {
    const std::optional<int> place = NextEmitter(player);
    if (!place) return;
    const AudioMap::Emitter& emitter = map->Emitters()[*place];
    const int key = playback.Play({.name = emitter.clip,
                                   .channel = GameAudioChannel::Ambience,
                                   .at = emitter.At(),
                                   .volume = emitter.volume,
                                   .radius = emitter.radius,
                                   .pitch = emitter.pitch,
                                   .loop = emitter.Loop()});
    // A key of 0 means that nothing was started. The emitter then waits 30 seconds, and the next
    // pick can fall on another one.
    if (key == 0) {
      nextPlay[*place] = clock.Now() + RetrySeconds;
      continue;
    }
    ambient.push_back({*place, key});
    if (!emitter.Loop()) nextTransient = clock.Now() + TransientGapSeconds;
  }
}

// Returns the nearest emitter that is due. Only one emitter that does not loop sounds at a time.
std::optional<int> GameWorldAudio::NextEmitter(Vec3 player) {
  const std::vector<AudioMap::Emitter>& emitters = map->Emitters();
  const double now = clock.Now();
  const bool onlyLoops = now < nextTransient ||
                         std::ranges::any_of(ambient, [&](Playing sound) { return !emitters[sound.emitter].Loop(); });
  // At equal distances the lower index wins, so the choice does not depend on the order of the
  // cells.
  const auto rank = [&](int place) { return std::pair(emitters[place].SquaredDistance(player), place); };
  std::optional<int> best;
  map->EmittersNear(player, near);
  for (const int place : near) {
    const AudioMap::Emitter& emitter = emitters[place];
    if (!emitter.IsHeard(player, night) || std::ranges::count(ambient, place, &Playing::emitter) > 0) continue;
    // A loop is due as soon as it is first met. Other emitters first get a random delay, so they
    // do not all sound on arrival.
    const auto [due, isNew] = nextPlay.try_emplace(place, now);
    if (isNew && !emitter.Loop()) due->second += Delay(emitter);
    if (now >= due->second && (emitter.Loop() || !onlyLoops) && (!best || rank(place) < rank(*best))) best = place;
  }
  return best;
}

void GameWorldAudio::Rest(Playing sound, GameAudioPlayback* playback) {
  if (playback) playback->Stop(sound.key);
  const AudioMap::Emitter& emitter = map->Emitters()[sound.emitter];
  nextPlay[sound.emitter] = clock.Now() + Delay(emitter);
  // The maximum keeps a later time that is already set.
  if (!emitter.Loop()) nextTransient = std::max(nextTransient, clock.Now() + TransientGapSeconds);
}

double GameWorldAudio::Delay(const AudioMap::Emitter& emitter) {
  if (emitter.Loop()) return LoopRestSeconds;
  // With `random` at 10 the average is 10 seconds and the delay lies between 7.5 and 12.5. At 80
  // the average would be 1.25, so it is raised to 3, as is any shorter result.
  const double average = std::max(TransientGapSeconds, 100.0 / std::max(1, emitter.random));
  return std::max(TransientGapSeconds, average * (0.75 + 0.5 * std::clamp(randomUnit(), 0.f, 1.f)));
}

void GameWorldAudio::UpdateMusic(Vec3 player, GameAudioPlayback& playback) {
  const double now = clock.Now();
  const AudioMap::Volume* volume = map->SelectVolume(player);
  const AudioMap::Programme outside{.music = Zone().music, .interval = RetrySeconds};
  const AudioMap::Programme& programme = !volume ? outside : night ? volume->night : volume->day;
  // The night is part of the zone, so music restarts at dusk and dawn even if both programmes use
  // the same list.
  if (const Zone here{volume ? volume->id : 0, programme.music, night}; here != zone) {
    playback.StopMusic();
    zone = here;
    nextMusic = now;
    hadMusic = false;
    trackCursor = 0;
  }
  if (playback.MusicPlaying()) {
    hadMusic = true;
    return;
  }
  // Runs once after a track has ended: with an interval of 60, an end noticed at 100 allows the
  // next track at 160. Later scans leave that time alone.
  if (std::exchange(hadMusic, false)) nextMusic = now + std::max(programme.interval, 0.f);

  const auto list = tracks.find(zone.music);
  if (now < nextMusic || GameAudioSettings::Gain(GameAudioChannel::Music) <= 0 || list == tracks.end()) return;
  const std::vector<std::string>& names = list->second;
  // The remainder below lets the cursor go round and catches a random value of 1: with three
  // names, 0.5 gives index 1, and 1 gives 3, which wraps to 0.
  const std::size_t choice = programme.random ? std::size_t(randomUnit() * float(names.size())) : trackCursor++;
  playback.Play(
      {.name = names[choice % names.size()], .channel = GameAudioChannel::Music, .at = player, .asMusic = true});
  // If the track has not begun by then, another is tried. If it plays, its end sets the time anew.
  nextMusic = now + RetrySeconds;
}

}  // namespace orvessa
