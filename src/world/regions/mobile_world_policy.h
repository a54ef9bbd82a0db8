#pragma once

#include <cstdint>

namespace orvessa {

// Distances at which the world is streamed, and the eight sectors that order the loads.
struct MobileWorldPolicy {
  static constexpr int Sectors = 8, NoSector = -1;
  // Metres.
  static constexpr double Near = 96, Visible = 288, Prepare = 384, Ahead = 256;
  static constexpr std::int64_t PreparationBytes = 64 << 20;  // bytes that one run may fetch in advance

  // Sector 0 begins at -x; they follow the angle atan2(z, x).
  static int Sector(double x, double z);
  // Returns the sector that a camera looks into. It stays `current` until the view has left that sector by a quarter of
  // its width, so that a view along a border does not keep reordering the loads.
  static int ObserveView(int current, double forwardX, double forwardZ);
};

}  // namespace orvessa
