/*
 * Decides whether a chat line deserves a chime, and plays it through one audio source shared by
 * all kinds. Settings are read from the preferences at each use, with the Kinds table as defaults,
 * and are brought into range on both reading and writing. Observe filters a line and passes it to
 * Play by way of Preview; Play creates the source and each clip when they are first needed.
 */
#include "audio/playback/chat_sounds.h"

#include <algorithm>
#include <array>

#include "audio/playback/chimes.h"
#include "engine/audio/audio.h"
#include "engine/audio/audio_source.h"
#include "engine/engine.h"
#include "engine/scene/scene_object.h"
#include "protocol/localization.h"
#include "runtime/process_wide.h"
#include "settings/sound/game_audio_settings.h"
#include "settings/stored.h"
#include "state/messages/chat.h"

namespace orvessa {
namespace {

// The key is part of the stored preference names, so changing it would lose the player's settings
// for that kind.
struct Kind {
  const char *key, *label;
  int channel;
  bool on;
  int sound;
  float volume;

  std::string Stored(std::string_view what) const { return Concat("mobile.audio.chat.", key, what); }
};

// Rows must follow the order of ChatSoundKind: Row indexes them by its value, and KindOf turns an
// index back into a kind.
constexpr std::array<Kind, ChatSounds::KindCount> Kinds{{
    {"whisper", L::N("Личные сообщения"), ChatChannel::Whisper, true, 3, 0.7f},
    {"party", L::N("Группа"), ChatChannel::Party, false, 1, 0.6f},
    {"clan", L::N("Клан"), ChatChannel::Clan, false, 2, 0.6f},
    {"alliance", L::N("Альянс"), ChatChannel::Alliance, false, 4, 0.6f},
}};

// The index is the choice that is stored and given to SynthesizeChime, so the order must match its
// cases.
constexpr std::array<const char*, ChatSounds::SoundCount> Names{
    L::N("Тихий писк"), L::N("Капля"), L::N("Двойной сигнал"), L::N("Колокольчик"), L::N("Хрусталь"), L::N("Арфа")};

constexpr std::string_view OwnEcho = "->";  // prefix of the name in the copy of the player's own whisper

// Lives as long as the process, while the source and clips go with the scene. It therefore holds
// references, which Play tests and fills again.
struct Ringer {
  std::array<double, ChatSounds::KindCount> quietUntil{};
  std::array<Ref<AudioClip>, ChatSounds::SoundCount> clips;
  Ref<AudioSource> source;
};

// Destroys the clips together with the scene, as happens to the source.
struct KeptClips final : Component {
  std::vector<Owned<AudioClip>> clips;
};

const Kind& Row(ChatSoundKind kind) { return Kinds[std::min(std::size_t(kind), Kinds.size() - 1)]; }

int ValidChoice(int choice) { return std::clamp(choice, 0, ChatSounds::SoundCount - 1); }

// The finite check comes first because clamp would let NaN through.
float ValidLevel(float level, float otherwise) {
  return std::isfinite(level) ? std::clamp(level, 0.f, 1.f) : otherwise;
}

}  // namespace

bool ChatSounds::Enabled(ChatSoundKind kind) { return Prefs().GetInt(Row(kind).Stored(".enabled"), Row(kind).on) != 0; }

int ChatSounds::Sound(ChatSoundKind kind) {
  return ValidChoice(Prefs().GetInt(Row(kind).Stored(".sound"), Row(kind).sound));
}

float ChatSounds::Volume(ChatSoundKind kind) {
  const Kind& row = Row(kind);
  return ValidLevel(Prefs().GetFloat(row.Stored(".volume"), row.volume), row.volume);
}

void ChatSounds::Set(ChatSoundKind kind, bool on, int choice, float level) {
  choice = ValidChoice(choice);
  level = ValidLevel(level, Volume(kind));
  // Compared after clamping: a level of 1.3 becomes 1, and if 1 is already in force with the same
  // switch and sound, nothing is written.
  if (on == Enabled(kind) && choice == Sound(kind) && level == Volume(kind)) return;
  const Kind& row = Row(kind);
  Prefs().Set(row.Stored(".enabled"), int(on));
  Prefs().Set(row.Stored(".sound"), choice);
  Prefs().Set(row.Stored(".volume"), level);
  Prefs().Save();
}

void ChatSounds::RestoreDefaults() {
  for (int i = 0; i < KindCount; ++i) Set(ChatSoundKind(i), Kinds[i].on, Kinds[i].sound, Kinds[i].volume);
}

std::string ChatSounds::Key(ChatSoundKind kind) { return Row(kind).key; }

std::string ChatSounds::Label(ChatSoundKind kind) { return L::T(Row(kind).label); }

std::vector<std::string> ChatSounds::SoundNames() {
  std::vector<std::string> names;
  for (const char* name : Names) names.push_back(L::T(name));
  return names;
}

std::optional<ChatSoundKind> ChatSounds::KindOf(int channel) {
  const auto found = std::ranges::find(Kinds, channel, &Kind::channel);
  return found == Kinds.end() ? std::nullopt : std::optional(ChatSoundKind(found - Kinds.begin()));
}

bool ChatSounds::Observe(const ChatMessage& message, int selfId, double packetAgeSeconds) {
  const std::optional<ChatSoundKind> kind = KindOf(message.channel);
  // An id of 0 for the player is not compared, or lines that also carry 0 would count as the
  // player's own.
  const bool isOwn = (selfId != 0 && message.objectId == selfId) || message.name.starts_with(OwnEcho);
  if (!kind || message.system || message.systemMessageId > 0 || isOwn || packetAgeSeconds > StaleSeconds ||
      !Enabled(*kind) || !Engine::Exists())
    return false;
  double& quietUntil = ProcessWide<Ringer>().quietUntil[std::size_t(*kind)];
  const double now = Engine::Current().frame.now;
  if (now < quietUntil) return false;
  // Each kind has its own pause: a whisper at 10.0 s mutes whispers until 11.5 s, but not party
  // lines. Lines arriving meanwhile do not extend it.
  quietUntil = now + CooldownSeconds;
  Preview(*kind);
  return true;
}

void ChatSounds::Play(int choice, float level) {
  // Written as a negation so that NaN is refused too.
  if (!(level > 0) || !Engine::Exists() || !GameAudioSettings::MasterEnabled()) return;
  Ringer& ringer = ProcessWide<Ringer>();
  if (!ringer.source) {
    SceneObject& object = SceneObject::Create("ChatSounds");
    object.Add<KeptClips>();
    ringer.source = object.Add<AudioSource>();
  }
  choice = ValidChoice(choice);
  Ref<AudioClip>& clip = ringer.clips[choice];
  if (!clip) {
    const int rate = Engine::Current().audio.Rate();
    std::vector<Owned<AudioClip>>& kept = ringer.source->Owner().Find<KeptClips>()->clips;
    // The component on the source's object owns the clip; the ringer keeps a reference for later
    // plays.
    clip = kept.emplace_back(AudioClip::FromSamples(Concat("chat-sound-", choice), rate, SynthesizeChime(choice, rate)))
               .Get();
  }
  ringer.source->PlayOver(*clip, level);
}

}  // namespace orvessa
