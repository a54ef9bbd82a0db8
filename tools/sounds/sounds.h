#pragma once

#include <string>

#include "sounds/wave.h"

namespace sounds {

struct Recipe {
  std::string id;
  double peak;                              // level to which its loudest sample is scaled
  std::function<std::vector<Wave>()> make;  // one channel or two
};

/// Ids as "Package.Group.name".
std::vector<Recipe> Effects();
/// Ids as "music/name".
std::vector<Recipe> Tunes();

}  // namespace sounds
