#pragma once

#include "engine/math.h"

namespace orvessa {

// The colour in which a monster's name says how dangerous it is.
struct TargetConColor {
  enum class Band { MuchWeaker, Weaker, SlightlyWeaker, Even, SlightlyStronger, Stronger, MuchStronger };

  static constexpr int MuchWeakerMax = -11, WeakerMax = -6, SlightlyWeakerMax = -3, EvenMax = 2;
  static constexpr int SlightlyStrongerMax = 5, StrongerMax = 10;

  static constexpr Band For(int targetMinusPlayer) {
    int band = 0;
    for (const int last : {MuchWeakerMax, WeakerMax, SlightlyWeakerMax, EvenMax, SlightlyStrongerMax, StrongerMax}) {
      if (targetMinusPlayer > last) ++band;
    }
    return Band(band);
  }

  static engine::Color ColorOf(Band band) {
    switch (band) {
      case Band::MuchWeaker: return Rgb(30, 100, 200);
      case Band::Weaker: return Rgb(162, 168, 252);
      case Band::SlightlyWeaker: return Rgb(162, 255, 171);
      case Band::Even: return Rgb(230, 230, 230);
      case Band::SlightlyStronger: return Rgb(250, 254, 145);
      case Band::Stronger: return Rgb(255, 145, 145);
      default: return Rgb(255, 0, 0);
    }
  }

  // Computes the target's level: the server sends only the difference, and only once.
  static constexpr int TargetLevel(int playerLevelAtSelection, int playerMinusTarget) {
    return playerLevelAtSelection - playerMinusTarget;
  }

  static engine::Color Rgb(int r, int g, int b) { return {float(r) / 255, float(g) / 255, float(b) / 255, 1}; }
};

}  // namespace orvessa
