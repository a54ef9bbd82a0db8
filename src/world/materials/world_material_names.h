#pragma once

#include <string>
#include <vector>

#include "runtime/collections.h"

namespace orvessa {

// The names by which the world's content asks for special treatment: the built-in table "Mobile/WorldMaterialNames".
// Without it nothing is special. Process-wide, main thread.
struct WorldMaterialNames {
  static const WorldMaterialNames& Get();

  std::vector<std::string> water, openWater;
  std::vector<std::string> calmWaterPrefixes;  // pools and fountains
  std::string invisibleWallPrefix;
  runtime::OrderedMap<std::string, std::string> fixes;  // from a mesh's name to "Hand", "Spikes" or "Crystal"
};

}  // namespace orvessa
