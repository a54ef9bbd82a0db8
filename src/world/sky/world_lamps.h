#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <vector>

#include "engine/render/values.h"
#include "settings/base.h"

namespace orvessa {

// When it gets dark, the lamps nearest to the player light what is around them. Where they stand says the built-in
// table "Mobile/Lamps"; without it they only glow.
class WorldLamps {
 public:
  static constexpr int MostLit = 8;  // as the shaders have it

  struct Lamp {
    Vec3 position;
    float reach;  // metres
  };

  explicit WorldLamps(Values& globals);

  // `darkness` runs from 0 to 1.
  void Tick(Vec3 focus, float darkness);

  bool IsLantern(int item) const { return std::ranges::count(lanterns, item) > 0; }

  std::vector<Lamp> lamps;
  // Where the player holds a lantern, if he does. May stay unset.
  std::function<std::optional<Vec3>()> carried;

 private:
  Values& globals;
  std::vector<int> lanterns;
};

}  // namespace orvessa
