#pragma once

#include <string_view>

#include "state/world/weather.h"

namespace orvessa {

enum class Falling : std::uint8_t { Nothing, Drops, Flakes };

/// What follows from the kind alone.
struct WeatherTraits {
  std::string_view name, command;  // `command` is the sandbox's word for it
  Falling falling = Falling::Nothing;
  float intensity = 0;      // in the sandbox
  float overcast = 0;       // what the clouds cover of the sky
  float overcastGrows = 0;  // and what they cover more at full intensity
  float snowPerMinute = 0;  // what full intensity adds to the cover
};

/// A kind that has no line here does not compile.
constexpr WeatherTraits TraitsOf(WeatherKind kind) {
  using enum WeatherKind;
  using enum Falling;
  switch (kind) {
    case Clear: return {"Clear", "clear"};
    case Cloudy: return {"Cloudy", "cloudy", Nothing, 0, 0.45f};
    case Drizzle: return {"Drizzle", "drizzle", Drops, 0.3f, 0.7f};
    case Rain: return {"Rain", "rain", Drops, 0.7f, 0.75f, 0.25f};
    case Downpour: return {"Downpour", "downpour", Drops, 1, 0.75f, 0.25f};
    case Storm: return {"Storm", "storm", Drops, 1, 0.75f, 0.25f};
    case LightSnow: return {"LightSnow", "flurry", Flakes, 0.4f, 0.6f, 0, 0.008f};
    case Snow: return {"Snow", "snow", Flakes, 0.8f, 0.75f, 0.25f, 0.02f};
    case Blizzard: return {"Blizzard", "blizzard", Flakes, 1, 1, 0, 0.03f};
  }
  return {};
}

inline constexpr int WeatherKindCount = [] {
  int count = 0;
  while (!TraitsOf(WeatherKind(count)).name.empty()) ++count;
  return count;
}();

}  // namespace orvessa
