#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "engine/render/values.h"
#include "settings/base.h"

namespace orvessa {

// When it gets dark, the lamps nearest to the player light what is around them. Where they stand says the built-in table
// "Mobile/Lamps"; without it they only glow.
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

  std::vector<Lamp> lamps;
  // The light in the player's hand, if he has one. May stay unset.
  std::function<std::optional<Lamp>()> carried;

 private:
  Values& globals;
};

}  // namespace orvessa
