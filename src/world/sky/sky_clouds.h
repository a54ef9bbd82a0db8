#pragma once

#include <array>
#include <optional>

#include "engine/render/values.h"
#include "protocol/localization.h"
#include "settings/base.h"
#include "world/weather/world_climate.h"

namespace orvessa {

// Movement and kind of the clouds. The kind changes every half hour, identically for all players.
class SkyClouds {
 public:
  static constexpr double CloudSpeed = 0.0012;  // in texture widths per second
  static constexpr std::array RegimeNames{
      L::N("Кучевые"),   L::N("Крупные кучевые"), L::N("Перистые"), L::N("Перистые с кучевыми"),
      L::N("Смешанные"), L::N("Почти ясно"),      L::N("Облачно")};

  struct Regime {
    float threshold;  // the lower, the more of the sky is covered
    float heavy, cirrus, variation;
    int kind;  // index in RegimeNames
    bool operator==(const Regime&) const = default;
  };

  // `luck` holds four random numbers from 0 to 1.
  static Regime RegimeOf(int kind, Vec4 luck);
  static Regime RegimeAt(std::int64_t slot, int region, ClimateZone zone);
  static Regime Lerp(const Regime& a, const Regime& b, float t);

  void Drift(Values& globals, Vec2 wind, double now);
  Vec2 ShadowOffset() const { return shadow; }

  // Returns the shown regime, which each call moves a step nearer to the one due at `utc`.
  Regime CurrentRegime(UtcTicks utc, int region, ClimateZone zone);
  int RegimeKind() const { return regimeKind; }
  // Makes the next regime appear at once, without a transition.
  void Forget() { shown.reset(); }

  int previewRegime = -1;  // for developers: a fixed kind

 private:
  glm::dvec2 deck{}, billow{}, high{}, weather{}, shadow{}, belts{};
  double lastDrift = -1;
  std::optional<Regime> shown;
  int regimeKind = 0;
};

}  // namespace orvessa
