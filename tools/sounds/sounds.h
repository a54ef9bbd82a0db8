#pragma once

#include <string>

#include "sounds/wave.h"

namespace sounds {

struct Recipe {
  std::string id;
  double peak;                              // its loudest sample is brought to this
  std::function<std::vector<Wave>()> make;  // one channel or two
};

/// Ids as "Package.Group.name".
std::vector<Recipe> Effects();
/// Ids as "music/name".
std::vector<Recipe> Tunes();

}  // namespace sounds
