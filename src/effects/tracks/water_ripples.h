#pragma once

#include <array>

#include "world/sky/air_layer.h"

namespace orvessa {

// Rings that spread on water.
class WaterRipples {
 public:
  static constexpr int Capacity = 32;

  struct Ring {
    float Progress() const { return age / life; }
    float Radius() const { return size * (1 - 0.75f * (1 - Progress()) * (1 - Progress())); }

    Vec3 center;
    float age, life, size;
  };

  explicit WaterRipples(Drawing& drawing);

  // When all rings are in use, replaces the one nearest to its end.
  void Spawn(Vec3 at, float size, float life);
  void Tick(float seconds);
  void Clear() { count = 0; }
  std::span<const Ring> Rings() const { return std::span(rings).first(count); }

 private:
  void Draw();

  Drawing& drawing;
  AirLayer layer;
  Owned<Mesh> mesh;
  std::array<Ring, Capacity> rings{};
  int count = 0;
};

}  // namespace orvessa
