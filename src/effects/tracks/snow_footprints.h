#pragma once

#include <array>
#include <unordered_map>

#include "world/sky/air_layer.h"
#include "world/weather/weather_state.h"

namespace orvessa {

// Footprints of everybody who walks through snow near the player. They fade when snow falls on them or melts.
class SnowFootprints {
 public:
  static constexpr int Capacity = 1024;

  enum class Gait { Standing, Walking, Running };
  struct Print {
    Vec3 at{};
    float birth = 0;  // in the time of the prints' own clock
    bool alive = false;
  };

  SnowFootprints(Drawing& drawing, const WeatherState& weather);

  // Called once a frame for each actor. Adds at most one print.
  void Step(int id, Vec3 feet, Gait gait);
  void Tick(float seconds, double now, Vec3 focus, bool enabled);
  void Clear();

  bool Active() const { return active; }
  int Alive() const { return alive; }
  std::span<const Print> Prints() const { return prints; }

 private:
  struct Track {
    Vec3 last{};
    Vec2 direction{0, 1};
    float travel = 0;
    std::optional<float> printY{};  // height of the last print since the actor stood still
    bool left = false;
    int frame = 0;
  };
  struct Vertex {
    Vec3 position;
    Vec4 data;  // across, along, birth, and 1 in the cold zone
  };

  void Spawn(const Track& track, Vec3 feet, float slope);
  void Kill(int slot);
  void Cull();
  void Draw();

  Drawing& drawing;
  const WeatherState& weather;
  AirLayer layer;
  Owned<Mesh> mesh;
  std::array<Print, Capacity> prints{};
  std::array<std::array<Vertex, 4>, Capacity> quads{};
  std::unordered_map<int, Track> tracks;
  int next = 0, alive = 0, frame = 0;
  int dirtyFrom = Capacity, dirtyTo = -1;
  float clock = 0;
  double nextCull = 0;
  bool active = false;
  Vec3 player{};
};

}  // namespace orvessa
