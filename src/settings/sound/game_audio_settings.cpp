/*
 * Keeps the master volume and the channel volumes as stored preferences. Setters go through
 * Fader::Set, which writes and counts only real changes. The master is pushed to the engine's
 * listener, while the channels are pulled by callers through Gain, who can watch Revision to learn
 * of changes.
 */
#include "settings/sound/game_audio_settings.h"

#include "engine/audio/audio.h"
#include "engine/engine.h"
#include "protocol/localization.h"
#include "settings/stored.h"

namespace orvessa {
namespace {

// Shared by the master and all channels, so a difference tells that something changed, not what.
int revision = 0;

struct Fader {
  constexpr Fader(std::string_view volumeKey, std::string_view enabledKey, const char* label = "")
      : volume{volumeKey, 1, 0, 1}, enabled{enabledKey, true}, label(label) {}

  // Stores the volume. True when something has changed.
  bool Set(float value, bool on) const {
    // Clamps before comparing, so 1.5 on a fader already at 1 counts as no change. A value that
    // isn't finite keeps the volume, yet the switch can still change.
    value = std::isfinite(value) ? Clamp(value, 0, 1) : volume();
    if (value == volume() && on == enabled()) return false;
    volume.Set(value);
    enabled.Set(on);
    ++revision;
    return true;
  }

  StoredNumber volume;
  StoredFlag enabled;
  const char* label;
};

constexpr Fader MasterFader{"mobile.audio.volume", "mobile.audio.enabled"};
// Indexed by the number of the GameAudioChannel, so the order here must follow that enumeration.
constexpr std::array<Fader, GameAudioSettings::ChannelCount> Faders{{
    {"mobile.audio.Music.volume", "mobile.audio.Music.enabled", L::N("Музыка")},
    {"mobile.audio.Ambience.volume", "mobile.audio.Ambience.enabled", L::N("Окружение и природа")},
    {"mobile.audio.Combat.volume", "mobile.audio.Combat.enabled", L::N("Бой, навыки и соулшоты")},
    {"mobile.audio.Footsteps.volume", "mobile.audio.Footsteps.enabled", L::N("Шаги")},
    {"mobile.audio.Voices.volume", "mobile.audio.Voices.enabled", L::N("Голоса персонажей и NPC")},
    {"mobile.audio.Interface.volume", "mobile.audio.Interface.enabled", L::N("Кнопки и окна")},
    {"mobile.audio.Notifications.volume", "mobile.audio.Notifications.enabled", L::N("Квесты и уведомления")},
}};

// Throws std::out_of_range for a number outside the enumeration; Label falls back to the last
// entry instead.
const Fader& FaderOf(GameAudioChannel channel) { return Faders.at(std::size_t(channel)); }

}  // namespace

float GameAudioSettings::Master() { return MasterFader.volume(); }

bool GameAudioSettings::MasterEnabled() { return MasterFader.enabled(); }

float GameAudioSettings::Level(GameAudioChannel channel) { return FaderOf(channel).volume(); }

bool GameAudioSettings::Enabled(GameAudioChannel channel) { return FaderOf(channel).enabled(); }

// Master only decides between sound and silence here, as multiplying by it would apply it twice:
// master 0.5 and channel 0.8 give 0.8.
float GameAudioSettings::Gain(GameAudioChannel channel) {
  return MasterEnabled() && Master() > 0 && Enabled(channel) ? Level(channel) : 0;
}

int GameAudioSettings::Revision() { return revision; }

std::string GameAudioSettings::Label(GameAudioChannel channel) {
  // The table holds the untranslated text, and the lookup happens on each call.
  return L::T(Faders[std::min(std::size_t(channel), Faders.size() - 1)].label);
}

void GameAudioSettings::SetMaster(float value, bool on) {
  if (MasterFader.Set(value, on)) ApplyMaster();
}

// Nothing is pushed to sounds already playing; they follow only if their owner reads Gain again.
void GameAudioSettings::Set(GameAudioChannel channel, float value, bool on) { FaderOf(channel).Set(value, on); }

void GameAudioSettings::RestoreDefaults() {
  SetMaster(1, true);
  for (const Fader& fader : Faders) fader.Set(1, true);
}

void GameAudioSettings::ApplyMaster() {
  // Does nothing before the engine exists, so it has to be called again once it does; the stored
  // values are kept meanwhile.
  if (Engine::Exists()) Engine::Current().audio.volume = MasterEnabled() ? Master() : 0;
}

Event<>& GameAudioSettings::InterfaceClicked() {
  static auto& event = *new Event<>;
  return event;
}

}  // namespace orvessa
