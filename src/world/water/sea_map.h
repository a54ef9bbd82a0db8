#pragma once

#include <vector>

#include "world/water/water_zones.h"

namespace orvessa {

// Map of the open sea: a coarse grid over all bodies of water that are large enough for waves.
struct SeaMap {
  static constexpr int CellSize = 8192;  // server units

  struct Cell {
    float exposure, height;  // `exposure` from 0 to 1, `height` of the surface in metres
  };

  // Without cells when there is no sea.
  static SeaMap Of(std::span<const WaterZones::Box> boxes);
  // Returns how much a body of water of this many tiles behaves like a sea.
  static float Fetch(double tiles);

  // Exposure at a point; it fades with the height above the water.
  float ExposureAt(Vec3 point) const;

  int width = 0, height = 0;
  double minX = 0, minY = 0;  // server units
  std::vector<Cell> cells;    // row by row
  float seaLevel = 0;
  double largestTiles = 0;

 private:
  void Expose(const WaterZones::Box& box, float weight);
};

}  // namespace orvessa
