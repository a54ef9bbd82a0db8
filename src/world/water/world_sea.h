#pragma once

#include <optional>

#include "engine/render/texture.h"
#include "runtime/clock.h"
#include "world/water/sea_map.h"
#include "world/weather/noise_player.h"

namespace engine {
class Engine;
}

namespace orvessa {

class WorldWeather;

// Animates the open sea for the water's shader, and plays its surf. Weather and time of day set its roughness.
class WorldSea {
 public:
  WorldSea(Engine& engine, const WorldWeather& weather);

  void Tick(Vec3 focus, float seconds, double now);
  // Stops the sea; the waves later continue from where they are.
  void Disable();

  // Roughness of the sea in fair weather: up to 0.45, and the same for all players.
  static float FairWeather(UtcTicks utc, int tile);

  // Each from 0 to 1.
  float Roughness() const { return roughness; }
  float Chop() const { return std::min(1.05f * roughness + 0.12f, 1.0f); }
  float Nearby() const { return nearby; }

  float preview = -1;  // for developers: roughness to show, if not negative; it then changes twelve times as fast

 private:
  void BuildMap();
  float TargetRoughness(Vec3 focus) const;
  void TurnWind(Vec3 focus, float seconds);
  void Integrate(float seconds);
  void Push();

  Engine& engine;
  const WorldWeather& weather;
  std::optional<SeaMap> map;
  Owned<Texture> mapTexture;
  std::optional<Vec2> origin;  // origin of the waves, near the player to keep numbers precise
  float roughness = 0, nearby = 0;
  double nextNearby = 0;
  Vec2 wind{0.6f, 0.8f}, swellOffset{}, waveOffset{}, rippleOffset{};
  Vec3 swellPhase{};
  float foamOffset = 0;
  Owned<SceneObject> holder;
  NoiseLoop surf;
};

}  // namespace orvessa
