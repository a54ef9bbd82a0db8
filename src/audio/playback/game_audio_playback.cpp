/*
 * Turns requests for sounds into voices that play. Play and Observe both go through Begin, which
 * picks a voice, stores an order in it and hands it to Launch; that plays a clip from the cache at
 * once or starts a load that finishes in StartWhenLoaded. A nonzero key marks a voice as taken,
 * and a set request marks it as loading. Release cancels that request, so a load that resumes
 * later leaves the voice to its next sound. Tick frees ended voices and starts music that has
 * waited for its channel.
 */
#include "audio/playback/game_audio_playback.h"

#include <algorithm>

#include "audio/sound_names.h"
#include "audio/sound_scene.h"
#include "measure/memory_pressure.h"
#include "state/messages/play_sound.h"

namespace orvessa {
namespace {

using enum GameAudioChannel;
using Key = GameAudioPlayback::Key;

// Lower is more important. A sound at 128 can replace ambience at 220, but not another sound at
// 128, since AdmitEffect demands a strictly less important victim.
constexpr int InterfacePriority = 32, ImportantPriority = 64, UsualPriority = 128, AmbiencePriority = 220;
// Bounds both the set of names and the log: after 32 different names, further failures are not
// logged.
constexpr std::size_t MostReported = 32;

// No prefix here begins another, so their order does not matter.
// "SkillSound.critical_hit.critical_hit" goes to Combat, while "StepSound.water.Water_In" matches
// none and goes to Notifications.
constexpr std::pair<std::string_view, GameAudioChannel> ServerChannels[] = {
    {"ChrSound", Voices},   {"MonSound", Voices},   {"InterfaceSound", Interface},
    {"AmbSound", Ambience}, {"SkillSound", Combat},
};

// Sounds that are needed in every stay in the world.
constexpr std::pair<std::string_view, GameAudioChannel> Preloaded[] = {
    {SoundNames::Click, Interface},        {SoundNames::RunSteps[0], Footsteps},  {SoundNames::RunSteps[1], Footsteps},
    {SoundNames::RunSteps[2], Footsteps},  {SoundNames::WalkSteps[0], Footsteps}, {SoundNames::WalkSteps[1], Footsteps},
    {SoundNames::WalkSteps[2], Footsteps}, {SoundNames::SoulshotCast, Combat},    {SoundNames::SpiritshotCast, Combat},
};

GameAudioChannel ChannelOf(std::string_view name) {
  for (const auto& [prefix, channel] : ServerChannels) {
    if (StartsWithNoCase(name, prefix)) return channel;
  }
  return Notifications;
}

// The channel is tested before the flag, so an interface sound stays at 32 even if it is marked as
// important, whereas important ambience rises from 220 to 64.
int PriorityOf(const GameSound& sound) {
  if (sound.channel == Interface) return InterfacePriority;
  if (sound.important) return ImportantPriority;
  return sound.channel == Ambience ? AmbiencePriority : UsualPriority;
}

// Decides between the cache and a stream. The size limit is that of the cache, whose Acquire
// throws for a longer file.
bool IsShort(const AudioBankFile& file) {
  return !AudioBankData::ShouldStream(file) &&
         AudioBankData::DecodedBytes(file) <= GameAudioClipCache::MaximumClipBytes;
}

bool IsAudible(GameAudioChannel channel) { return GameAudioSettings::Gain(channel) > 0; }

}  // namespace

// The parameter is called `opened` because it is moved from: `bank` in the later initializers then
// means the member, which is declared, and so initialized, before the cache.
GameAudioPlayback::GameAudioPlayback(std::shared_ptr<AudioBank> opened, Clock& clock, int systemMemoryMegabytes,
                                     PositionOf position)
    : bank(std::move(opened)),
      clock(clock),
      position(std::move(position)),
      cache(bank, systemMemoryMegabytes, clock),
      lowMemory(MemoryPressure::Trim().Subscribe([this] { cache.TrimIdle(); })) {
  if (!bank) throw NullArgumentError("bank");
  const auto makeSource = [&] { return &SceneObject::Create("GameSound", parent.Get()).Add<AudioSource>(); };
  music.source = makeSource();
  for (Voice& voice : effects) voice.source = makeSource();
  WarmUp().Detach();
}

// Releasing the voices cancels their loads and gives back their leases while the cache still
// exists, as a lease requires.
GameAudioPlayback::~GameAudioPlayback() {
  StopTasks();
  preload.Cancel();
  Release(music);
  for (Voice& voice : effects) Release(voice);
}

Key GameAudioPlayback::Play(const GameSound& wanted) {
  if (wanted.name.empty()) return 0;
  GameSound sound = wanted;
  // Out-of-range values are corrected, not refused: a radius of 200 becomes 80, and a volume of -1
  // becomes 0. The pitch is passed on as it is.
  sound.radius = std::clamp(sound.radius, GameSound::SmallestRadius, GameSound::LargestRadius);
  sound.volume = std::clamp(sound.volume, 0.f, 1.f);
  const bool spatial = !sound.asMusic && sound.channel != Interface && sound.channel != Notifications;
  return Begin(sound, spatial, PriorityOf(sound), 0);
}

// Every sound from the server gets the usual priority, whatever its channel, and the default
// radius and volume. The key is not returned, so the caller cannot stop such a sound by it.
void GameAudioPlayback::Observe(const PlaySound& sound, double age) {
  const bool isMusic = sound.type == PlaySound::MusicType;
  Begin({.name = sound.name,
         .channel = isMusic ? Music : ChannelOf(sound.name),
         .at = SoundPlace(sound.position),
         .objectId = sound.bindToObject ? sound.objectId : 0,
         .asMusic = isMusic},
        sound.bindToObject, UsualPriority, age);
}

Key GameAudioPlayback::Begin(const GameSound& sound, bool spatial, int priority, double age) {
  if (paused) return 0;
  // The former piece ends even if the new one has to wait for a silent channel. This comes first
  // because it also clears `musicWaits`, which may be set again below.
  if (sound.asMusic) StopMusic();
  Voice* voice = sound.asMusic ? &music : AdmitEffect(sound.channel, priority, age);
  if (!voice) return 0;
  Order& order = voice->order;
  order.name = sound.name;
  order.sound = sound;
  // The order outlives the call, but the view in the request does not. The text lives on in
  // `order.name`.
  order.sound.name = {};
  order.spatial = spatial;
  order.priority = priority;
  order.age = age;
  if (IsAudible(sound.channel)) return Launch(*voice);
  musicWaits = true;  // must be music: no effect is admitted to a silent channel
  return 0;
}

GameAudioPlayback::Voice* GameAudioPlayback::AdmitEffect(GameAudioChannel channel, int priority, double age) {
  if (age > MaximumEffectAge || !IsAudible(channel)) return nullptr;
  // Frees voices whose sounds have ended since the last frame, so that no running sound is
  // replaced needlessly.
  Tick();
  if (const auto free = std::ranges::find(effects, 0, &Voice::key); free != effects.end()) return &*free;
  // Replaces the least important effect, or the oldest of several such.
  const auto dispensability = [](const Voice& voice) { return std::pair(voice.order.priority, -voice.key); };
  // For voices (128, key 5), (220, key 9) and (220, key 7) the greatest pair is (220, -7), so the
  // sound with key 7 goes.
  Voice& victim = *std::ranges::max_element(effects, {}, dispensability);
  if (victim.order.priority <= priority) return nullptr;
  Release(victim);
  return &victim;
}

Key GameAudioPlayback::Launch(Voice& voice) {
  if (!voice.source) return 0;  // the scene is ending
  const GameSound& sound = voice.order.sound;
  // Each launch gets a new key, so a key kept from an earlier sound does not match the voice's
  // next one.
  voice.key = ++nextKey;
  voice.launched = clock.Now();
  AudioSource& source = *voice.source;
  source.spatial = voice.order.spatial;
  source.farDistance = sound.radius;
  source.pitch = sound.pitch;
  source.loop = sound.loop;
  source.Owner().SetPosition(sound.at);

  // A lease is tried only for a file that is already known. Music takes the other path, since it
  // is streamed.
  if (const AudioBank::Track file = bank->TryGetKnownGameEvent(voice.order.name); file && !sound.asMusic)
    voice.pinned = cache.TryPin(file->id);
  if (voice.pinned)
    Sound(voice, voice.pinned.Clip());
  else
    StartWhenLoaded(&voice, voice.request.emplace().Token()).Detach();
  return voice.key;
}

// Once the token is cancelled, `voice` belongs to another sound.
Task<> GameAudioPlayback::StartWhenLoaded(Voice* voice, CancelToken token) {
  // A copy, because the voice may be given another order during the waits below.
  const Order order = voice->order;
  try {
    const AudioBank::Track file = co_await bank->ResolveGameEvent(order.name, token);
    AudioBankClip stream;
    GameAudioClipCache::Lease lease;
    if (order.sound.asMusic || !IsShort(*file))
      stream = co_await bank->Load(file->id, token, AudioBank::Decoding::Streamed);
    else
      lease = co_await cache.Acquire(file, token);
    // The voice must not be touched after a cancellation, and Acquire shares its decoding with
    // other requests, so the token is checked once more after the waits.
    token.ThrowIfCancelled();
    const bool lasts = order.sound.asMusic || order.sound.loop;
    // An effect that comes too late is dropped without a message: ordered 2 s ago and loaded in
    // 1.5 s, it is 3.5 s old and exceeds the limit of 3. Music and loops may start at any age.
    if (voice->source && (lasts || order.age + clock.Now() - voice->launched <= MaximumEffectAge)) {
      voice->stream = std::move(stream);
      voice->pinned = std::move(lease);
      Sound(*voice, voice->pinned ? voice->pinned.Clip() : voice->stream.clip.Get());
    }
  } catch (const CancelledError&) {
  } catch (const std::exception& error) {
    if (!token.IsCancelled()) Report(order.name, error);
  }
  // Ends the loading state after a failure or a dropped effect too. Tick then finds the source not
  // playing and frees the voice. After a cancellation the request may already be that of another
  // sound.
  if (!token.IsCancelled()) voice->request.reset();
}

// The source gets a plain pointer, so the clip's lease or stream must already be stored in the
// voice.
void GameAudioPlayback::Sound(Voice& voice, AudioClip* clip) {
  voice.source->volume = voice.order.sound.volume * GameAudioSettings::Gain(voice.order.sound.channel);
  voice.source->clip = clip;
  voice.source->Play();
  if (started) started(voice.order.name);
}

void GameAudioPlayback::Report(const std::string& name, const std::exception& error) {
  // The size is tested first, so a full set takes no more names. Names that differ only in case
  // count as one.
  if (reported.size() < MostReported && reported.insert(name).second)
    LogWarning("Звук недоступен: ", name, ": ", error.what());  // untranslated
}

bool GameAudioPlayback::IsPlaying(Key key) const {
  return key != 0 && (music.key == key || std::ranges::count(effects, key, &Voice::key) > 0);
}

void GameAudioPlayback::Stop(Key key) {
  // Free voices have the key 0, and so has waiting music: without this check, Stop(0) would make
  // that music forget to start.
  if (key == 0) return;
  if (music.key == key) StopMusic();
  if (const auto found = std::ranges::find(effects, key, &Voice::key); found != effects.end()) Release(*found);
}

void GameAudioPlayback::StopMusic() {
  Release(music);
  musicWaits = false;
}

void GameAudioPlayback::Tick() {
  if (paused) return;
  // Waiting music starts from its stored order as soon as the channel has a gain above 0.
  if (musicWaits && IsAudible(music.order.sound.channel)) {
    musicWaits = false;
    Launch(music);
  }
  if (music.key != 0 && Finished(music)) Release(music);
  for (Voice& voice : effects) {
    if (voice.key != 0 && Finished(voice)) Release(voice);
  }
}

// Also updates the place and volume of a voice that continues.
bool GameAudioPlayback::Finished(Voice& voice) {
  if (!voice.source) return true;
  // Gives up on a load that hangs, or it would hold its voice forever.
  if (voice.request && clock.Now() > voice.launched + RequestSeconds) return true;
  const GameSound& sound = voice.order.sound;
  AudioSource& source = *voice.source;
  if (sound.objectId != 0) {
    const std::optional<Vec3> at = position(sound.objectId);
    // Until the actor is first found, the sound stays where it was ordered. Once it has been
    // tracked, losing the actor ends it.
    if (!at && voice.tracked) return true;
    if (at) source.Owner().SetPosition(*at);
    voice.tracked = at.has_value();
  }
  // A loading voice has no running source yet and would look finished below.
  if (voice.request) return false;
  const float gain = GameAudioSettings::Gain(sound.channel);
  source.volume = sound.volume * gain;
  // Only music and loops are paused on a silent channel. Other sounds run on at volume 0 and end
  // at their usual time.
  if ((sound.asMusic || sound.loop) && voice.mixPaused != (gain <= 0)) {
    voice.mixPaused = gain <= 0;
    voice.mixPaused ? source.Pause() : source.Resume();
  }
  return !voice.mixPaused && !source.IsPlaying();
}

void GameAudioPlayback::Release(Voice& voice) {
  voice.key = 0;
  voice.tracked = voice.mixPaused = false;
  // The source lets go of the clip before the stream and the lease that keep it are dropped. The
  // order stays, so that music can be launched again.
  if (voice.source) voice.source->clip = nullptr;
  voice.stream = {};
  voice.pinned = {};
  if (const auto request = std::exchange(voice.request, std::nullopt)) request->Cancel();
}

void GameAudioPlayback::SetPaused(bool value) {
  if (std::exchange(paused, value) == value) return;
  if (!paused) {
    if (music.source && !music.mixPaused) music.source->Resume();
    return Tick();
  }
  for (Voice& voice : effects) Release(voice);
  cache.CancelPending();
  // Music that was still loading is loaded anew after the pause. It then has a new key, so the old
  // one no longer finds it.
  if (music.request) {
    Release(music);
    musicWaits = true;
  }
  if (music.source) music.source->Pause();
}

// Loads one sound after another. An error ends the whole run, and the remaining sounds are then
// loaded when they are first played.
Task<> GameAudioPlayback::WarmUp() {
  try {
    for (const auto& [name, channel] : Preloaded) {
      if (!IsAudible(channel)) continue;
      const AudioBank::Track file = co_await bank->ResolveGameEvent(std::string(name), preload.Token());
      // The lease is dropped at once: the clip stays decoded, but may be evicted like any other.
      if (IsShort(*file)) co_await cache.Acquire(file, preload.Token());
    }
  } catch (const CancelledError&) {
  } catch (const std::exception& error) {
    LogWarning("Предзагрузка звуков отложена: ", error.what());  // untranslated
  }
}

}  // namespace orvessa
