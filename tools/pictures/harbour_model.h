#pragma once

#include <vector>

#include "modelling/shape.h"

namespace modelling {

struct Lamp {
  Vec3 position, color;
  float reach;
  /// The radius of its glow in the air, in metres.
  float halo = 0;
};

/// The harbour as it lies before a ship at the origin that looks along +z. The water is at y = 0.
struct HarbourModel {
  Shape shape;
  std::vector<Lamp> lamps;
};

HarbourModel ModelHarbour();

}  // namespace modelling
