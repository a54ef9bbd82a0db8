#pragma once

#include <array>

#include "world/weather/lightning.h"
#include "world/weather/noise_player.h"
#include "world/weather/weather_state.h"

namespace orvessa {

// Sounds of the weather: rain, wind, and thunder after each strike.
class WeatherVoice {
 public:
  WeatherVoice();

  void UpdateSound(const WeatherState& weather, Lightning& lightning, float seconds, double now);
  // Stops the sounds; thunder that has begun plays to its end.
  void Stop();

  float RainVolume() const { return rain.Volume(); }

 private:
  void Thunder(Lightning& lightning, float gain, double now);

  Owned<SceneObject> holder;
  NoiseLoop rain, wind;
  Ref<AudioSource> thunderSource;
  std::array<NoiseClip, 2> thunderClips;
  int thunderIndex = 0;  // clip that was played last
};

}  // namespace orvessa
