/*
 * Turns the shown weather into volumes for looping rain and wind and into single claps of thunder.
 * UpdateSound weighs the state's amounts by the ambience setting and by the roof overhead, then
 * calls Thunder while a clap is on its way. Thunder alternates two clips on one source.
 */
#include "world/weather/weather_voice.h"

#include "settings/sound/game_audio_settings.h"
#include "world/weather/weather_sounds.h"

namespace orvessa {

WeatherVoice::WeatherVoice()
    : holder(SceneObject::Create("OV weather sound")),
      rain(*holder, "ov-rain", WeatherSounds::Rain, 0.5f),
      wind(*holder, "ov-wind", WeatherSounds::Wind, 0.4f),
      thunderSource(holder->Add<AudioSource>()),
      thunderClips{{{"ov-thunder-0", [](int rate) { return WeatherSounds::Thunder(rate, 0); }},
                    {"ov-thunder-1", [](int rate) { return WeatherSounds::Thunder(rate, 1); }}}} {}

void WeatherVoice::UpdateSound(const WeatherState& weather, Lightning& lightning, float seconds, double now) {
  const float gain = GameAudioSettings::Gain(GameAudioChannel::Ambience);
  // In a full blizzard with snowfall at 1 this is 0.7 + 0.12 = 0.82; a thunderstorm alone gives
  // 0.12.
  const float blowing =
      0.7f * weather.blizzard + (weather.snowing ? 0.12f * weather.rain : 0) + (weather.storm ? 0.12f : 0);
  wind.Follow(gain * blowing * (weather.covered ? 0.3f : 1), 1 + 0.06f * float(std::sin(0.23 * now)) * weather.blizzard,
              seconds);

  const float falling = weather.snowing ? 0 : weather.rain * (weather.storm ? 0.6f : 0.5f);
  rain.Follow(gain * falling * (weather.covered ? 0.35f : weather.sheltered ? 0.8f : 1), 1, seconds);

  if (lightning.ThunderIsComing()) Thunder(lightning, gain * (weather.covered ? 0.6f : 1), now);
}

void WeatherVoice::Thunder(Lightning& lightning, float gain, double now) {
  // Synthesizes the clip while the sound is still on its way.
  AudioClip* clip = gain > 0 ? thunderClips[1 - thunderIndex].Get() : nullptr;
  const std::optional<float> loudness = lightning.TakeThunder(now);
  if (!loudness || !clip) return;
  // The index flips only when a clap is played. It starts at 0, so the first clap uses clip 1.
  thunderIndex = 1 - thunderIndex;
  thunderSource->pitch = RandomBetween(0.85f, 1.1f);
  thunderSource->PlayOver(*clip, gain * *loudness);
}

void WeatherVoice::Stop() {
  rain.Stop();
  wind.Stop();
}

}  // namespace orvessa
