// A hooded traveller in one piece: for pictures, and for content that has no armor.
#pragma once

#include <cstdint>
#include <vector>

#include "cast/motions.h"
#include "cast/paints.h"

namespace modelling::cast {

struct TravellerClothes {
  uint32_t cloak = paints::Sea, coat = 0x9a8a6c;
  bool lantern = true;
};

inline const Figure& TravellerFigure() { return FigureOf(sample::Race::Human, sample::Sex::Male); }
Shape Traveller(const TravellerClothes& clothes = {});
/// wait, walk, run, attack and death, with the lantern.
std::vector<Clip> TravellerClips();
Vec3 FlameOf(const Stance& stance);

}  // namespace modelling::cast
