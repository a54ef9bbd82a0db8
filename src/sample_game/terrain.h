#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "sample_game/places.h"

// The shape of the land and its waters. Any thread.
namespace orvessa::sample {

inline constexpr int GridStep = 256;

/// Returns the height of the ground at (column, row) times GridStep.
int GridZ(int column, int row);
/// A square of the grid is two triangles. True when their common edge runs from north-west to south-east.
constexpr bool IsCutFromNorthWest(int column, int row) { return (column + row) % 2 == 0; }
/// Returns the height of the bare ground, without structures on it; for those see FloorZ.
double GroundZ(double x, double y);

inline constexpr int WaterLevel = -3780;

struct WaterBox {
  int minX, minY, maxX, maxY, minZ, maxZ;
};
inline constexpr WaterBox Sea{32768, 149760, 131072, 229376, -4600, WaterLevel};
inline constexpr WaterBox River{63000, 131072, 63600, 149760, -4600, WaterLevel};

/// Returns the height of the surface where there is water above the ground, else nothing.
std::optional<double> WaterZ(double x, double y);

/// Returns the distance from the middle line of the nearest road or path.
double RoadDistance(double x, double y);
/// Returns the distance from the town's walls and its quay; 0 within them.
double TownDistance(double x, double y);

/// Returns a random number from 0 to below 1, the same on every machine.
double Chance(int x, int y, std::uint32_t seed);
/// Returns a noise from 0 to 1 that changes smoothly over about `size` units.
double Noise(double x, double y, double size, std::uint32_t seed);
/// Returns 0 at `from` and 1 at `to`, with a smooth start and end. `to` may be the smaller one.
double Ease(double from, double to, double value);

}  // namespace orvessa::sample
