#pragma once

#include "hud/arrangement/hud_placement.h"

namespace orvessa {

// The sizes of the party's list. Its cells fill one column after the other.
struct PartyGeometry {
  static constexpr float CellMargin = 1;

  PartyGeometry(bool compact, const HudPlacement& place)
      : padding(compact ? 2 : 3),
        cell(RoundEven((compact ? 100 : 118) * place.width), RoundEven((compact ? 30 : 32) * place.height)) {}

  static int Columns(int members, int rows) { return (members + rows - 1) / rows; }
  // Both arguments must be at least 1.
  Vec2 BlockSize(int members, int rowsLimit) const {
    const int rows = std::min(rowsLimit, members);
    return 2 * padding + (cell + 2 * CellMargin) * Vec2(Columns(members, rows), rows);
  }

  float padding;
  Vec2 cell;
};

}  // namespace orvessa
