#pragma once

#include <array>
#include <string_view>

#include "sample_game/text.h"

// Positions are in the server's units, 100 to the engine's metre. X grows eastwards, Y southwards, Z upwards.
namespace orvessa::sample {

/// The models are made in metres of their own, in which a person is 1.78 high.
inline constexpr double UnitsInModelMetre = 100 / 3.9;

struct Point {
  int x = 0, y = 0, z = 0;
  bool operator==(const Point&) const = default;
};

/// Directions in which something faces, in degrees from east over south. A heading is that times 65536 / 360.
inline constexpr int East = 0, South = 90, West = 180, North = 270;

struct Spot {
  Point at;
  int facing = South;
};

namespace places {

inline constexpr Point Square{82550, 148200, -3470};
inline constexpr Point Fountain{82550, 147800, -3470};
inline constexpr Point Screen{82564, 147460, -3312};
inline constexpr Spot Seat{{82860, 147560, -3470}, South};
inline constexpr int SeatId = 22220101, WarehouseDoorId = 22220001, WestGateId = 22220002;
inline constexpr Spot WarehouseDoor{{83190, 149760, -3680}, South};
inline constexpr Spot WestGate{{80500, 148000, -3470}, West};
/// Open grass on both sides of the road, for the first beasts.
inline constexpr Point Pasture{79000, 148000, -3470};
inline constexpr Point Arena{79300, 147380, -3470};
inline constexpr int ArenaRadius = 180;
inline constexpr Point Quay{82550, 149900, -3680};
inline constexpr Point PierHead{82550, 151340, -3680};
inline constexpr Point WaterSteps{82280, 150000, -3680};
inline constexpr Point FerryInTown{82915, 151000, -3680}, FerryAtIsle{82915, 165500, -3680};
inline constexpr Point IslePier{82550, 165500, -3680}, IslePierHead{82550, 165160, -3680};
inline constexpr Point Isle{82300, 167600, -3650};
inline constexpr Point Lighthouse{81900, 168250, -3650}, BeforeTheLighthouse{82030, 167900, -3650};
inline constexpr Point BorderStone{65700, 148000, -3560};
inline constexpr Point Bridge{63300, 148000, -3560};
inline constexpr Point Towpath{63690, 148000, -3740};
inline constexpr Point Waterfall{63300, 145664, -3780};
/// The end of the road through the wood.
inline constexpr Point Glade{58000, 148000, -3560};
inline constexpr Point SnowCamp{82000, -115000, -1000};
inline constexpr Point SnowTower{82420, -114500, -1000};

}  // namespace places

enum class Climate { Warm, Temperate, Cold };

/// One square of the world, and one job of the release.
struct Tile {
  static constexpr int Size = 32768;

  int x, y;
  Climate climate;
  bool packed;  // also published as one prebuilt pack, besides its chunks
  Text name;

  constexpr int MinX() const { return (x - 20) * Size; }
  constexpr int MinY() const { return (y - 18) * Size; }
  constexpr bool Holds(double atX, double atY) const {
    return atX >= MinX() && atX < MinX() + Size && atY >= MinY() && atY < MinY() + Size;
  }
};

inline constexpr std::array<Tile, 4> Tiles{{
    {22, 22, Climate::Warm, true, {"Дунмар", "Dunmar"}},
    {21, 22, Climate::Temperate, false, {"Серый лес", "Grey Wood"}},
    {22, 23, Climate::Warm, true, {"Фонарный остров", "Lantern Isle"}},
    {22, 14, Climate::Cold, false, {"Белый перевал", "White Pass"}},
}};

/// Returns null outside the four tiles.
constexpr const Tile* TileAt(double x, double y) {
  for (const Tile& tile : Tiles) {
    if (tile.Holds(x, y)) return &tile;
  }
  return nullptr;
}

}  // namespace orvessa::sample
