#pragma once

#include "settings/graphics/game_graphics_settings.h"
#include "world/sky/air_layer.h"
#include "world/weather/weather_state.h"

namespace orvessa {

// Specks that float around the player: sunlit dust on a dry day, dim ones under a roof.
class WorldMotes {
 public:
  enum class Mode { None, Dust, Cellar };

  explicit WorldMotes(Drawing& drawing);

  static Mode Choose(const WeatherState& weather, float night);
  // Fades one kind out completely before the next fades in.
  void Fade(Mode wanted, float seconds);
  void Draw(const WeatherState& weather, float night, Camera& camera, Vec3 focus, WeatherQuality quality, double now);
  void Disable() { mode = Mode::None; }

  Mode Shown() const { return mode; }
  float Amount() const { return amount; }

 private:
  Drawing& drawing;
  AirLayer layer;
  Owned<Mesh> mesh;
  Mode mode = Mode::None;
  float amount = 0;
};

}  // namespace orvessa
