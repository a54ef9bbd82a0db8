#pragma once

#include <array>
#include <optional>

#include "engine/render/values.h"
#include "protocol/localization.h"
#include "settings/base.h"
#include "world/weather/world_climate.h"

namespace orvessa {

// How the clouds drift, and of which kind they are. The kind changes every half hour, for all players alike.
class SkyClouds {
 public:
  static constexpr double CloudSpeed = 0.0012;  // of a texture's width, in a second
  static constexpr std::array RegimeNames{
      L::N("Кучевые"),   L::N("Крупные кучевые"), L::N("Перистые"), L::N("Перистые с кучевыми"),
      L::N("Смешанные"), L::N("Почти ясно"),      L::N("Облачно")};

  struct Regime {
    float threshold;  // the lower, the more of the sky is covered
    float heavy, cirrus, variation;
    int kind;  // of RegimeNames
    bool operator==(const Regime&) const = default;
  };

  // For four numbers from 0 to 1.
  static Regime RegimeOf(int kind, Vec4 luck);
  static Regime RegimeAt(std::int64_t slot, int region, ClimateZone zone);
  static Regime Lerp(const Regime& a, const Regime& b, float t);

  void Drift(Values& globals, Vec2 wind, double now);
  Vec2 ShadowOffset() const { return shadow; }

  // Each call comes a step nearer to the regime of that moment.
  Regime CurrentRegime(UtcTicks utc, int region, ClimateZone zone);
  int RegimeKind() const { return regimeKind; }
  // The next regime is shown at once.
  void Forget() { shown.reset(); }

  int previewRegime = -1;  // for developers: a kind that stays

 private:
  glm::dvec2 deck{}, billow{}, high{}, weather{}, shadow{}, belts{};
  double lastDrift = -1;
  std::optional<Regime> shown;
  int regimeKind = 0;
};

}  // namespace orvessa
