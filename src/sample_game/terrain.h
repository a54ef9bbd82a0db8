#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "sample_game/places.h"

// The shape of the land and its waters. Any thread.
namespace orvessa::sample {

inline constexpr int GridStep = 256;

/// The height at (column, row) times GridStep.
int GridZ(int column, int row);
/// A square of the grid is two triangles. True: their common edge runs from its north-west to its south-east corner.
constexpr bool IsCutFromNorthWest(int column, int row) { return (column + row) % 2 == 0; }
/// The bare ground, without what is built on it: for that there is FloorZ.
double GroundZ(double x, double y);

inline constexpr int WaterLevel = -3780;

struct WaterBox {
  int minX, minY, maxX, maxY, minZ, maxZ;
};
inline constexpr WaterBox Sea{32768, 150000, 131072, 229376, -4600, WaterLevel};
inline constexpr WaterBox River{63000, 131072, 63600, 150000, -4600, WaterLevel};

/// The surface, where there is water above the ground.
std::optional<double> WaterZ(double x, double y);

/// From the middle line of the nearest road or trodden path.
double RoadDistance(double x, double y);
/// From the town's walls and its quay; 0 within them.
double TownDistance(double x, double y);

/// From 0 to below 1, the same on every machine.
double Chance(int x, int y, std::uint32_t seed);
/// From 0 to 1, changing smoothly over about `size` units.
double Noise(double x, double y, double size, std::uint32_t seed);
/// 0 at `from`, 1 at `to`, level at both. `to` may be the smaller one.
double Ease(double from, double to, double value);

}  // namespace orvessa::sample
