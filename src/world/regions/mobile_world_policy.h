#pragma once

#include <cstdint>

namespace orvessa {

// How far the world is streamed, and the eight directions by which it is ordered.
struct MobileWorldPolicy {
  static constexpr int Sectors = 8, NoSector = -1;
  // Metres.
  static constexpr double Near = 96, Visible = 288, Prepare = 384, Ahead = 256;
  static constexpr std::int64_t PreparationBytes = 64 << 20;  // what one run may fetch ahead of need

  // Sector 0 begins at -x; they follow the angle atan2(z, x).
  static int Sector(double x, double z);
  // The sector into which a camera looks now. It stays in `current` until the view has left that by a quarter of a
  // sector, so that a view along a border does not reorder the loads again and again.
  static int ObserveView(int current, double forwardX, double forwardZ);
};

}  // namespace orvessa
