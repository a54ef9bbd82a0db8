#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <vector>

#include "engine/render/values.h"
#include "settings/base.h"

namespace orvessa {

// Light of the lamps nearest to the player after dark. Their positions come from the built-in table "Mobile/Lamps";
// without it lamps only glow.
class WorldLamps {
 public:
  static constexpr int MostLit = 8;  // same as in the shaders

  struct Lamp {
    Vec3 position;
    float reach;  // metres
  };

  explicit WorldLamps(Values& globals);

  // `darkness` runs from 0 to 1.
  void Tick(Vec3 focus, float darkness);

  bool IsLantern(int item) const { return std::ranges::count(lanterns, item) > 0; }

  std::vector<Lamp> lamps;
  // Returns the position of the lantern that the player holds, if any. Optional.
  std::function<std::optional<Vec3>()> carried;

 private:
  Values& globals;
  std::vector<int> lanterns;
};

}  // namespace orvessa
