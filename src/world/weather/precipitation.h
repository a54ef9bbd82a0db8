#pragma once

#include "settings/graphics/game_graphics_settings.h"
#include "world/sky/air_layer.h"
#include "world/weather/weather_state.h"

namespace orvessa {

// Builds quads that a shader moves. All four corners of a quad lie at its seed in the unit cube; Uv0 holds the corner,
// the quad's rank from 0 to 1, and a random number.
MeshData BuildQuads(int count, std::uint32_t seed, std::string name);
// The camera's direction on the ground, `metres` long. Zero when it looks straight down.
Vec3 GroundAhead(const Camera& camera, float metres);

// Draws rain or snow in a box before the camera, and in a blizzard the snow that drives along the ground.
class Precipitation {
 public:
  static constexpr int FullDrops = 4000, SimpleDrops = 1800;

  explicit Precipitation(Drawing& drawing);

  void DrawRain(const WeatherState& weather, Camera& camera, Vec3 focus, WeatherQuality quality, double now);

 private:
  bool EnsureMesh(int drops);
  void DrawDrift(const WeatherState& weather, Camera& camera, Vec3 focus, float share, Color color, double now);

  Drawing& drawing;
  AirLayer rain, snow;
  Owned<Mesh> mesh;
  Values driftBlock;
};

}  // namespace orvessa
