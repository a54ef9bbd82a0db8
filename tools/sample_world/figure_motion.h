// How the sample character moves. Each function takes the share of its clip that has passed; all stay on the spot.
#pragma once

#include <vector>

#include "modelling/skeleton.h"

namespace modelling {

Stance Waiting(float share);
Stance Walking(float share);
Stance Running(float share);
Stance Attacking(float share);
Stance Dying(float share);

/// wait, walk, run, attack, death.
std::vector<Clip> FigureClips();

}  // namespace modelling
