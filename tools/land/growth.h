// Plants and loose things on the ground. Each stands on the origin, in the models' metres.
#pragma once

#include "modelling/shape.h"
#include "sample_game/scenery.h"

namespace modelling::land {

enum class Detail { Far, Middle, Near };

struct Tree {
  Shape wood, crown;
};

/// One unit high.
Tree GrowTree(orvessa::sample::ThingKind kind, uint32_t seed, Detail detail, bool snowy);
Shape Bush(Vec3 size, uint32_t seed);
Shape Rock(Vec3 size, uint32_t seed, bool snowy);
/// A few blades, sometimes with a flower or a mushroom.
Shape Tuft(uint32_t seed, bool inWood);

}  // namespace modelling::land
