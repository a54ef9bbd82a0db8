#pragma once

#include <map>
#include <string_view>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// The number of the tile under a position: its column times 100, and its row.
int TileAt(Vec3 position);

struct Fog {
  Vec3 color{128 / 255.0f};
  float start = 30, end = 150;  // metres
  bool operator==(const Fog&) const = default;
};

// The fog of each tile.
class ZoneFog {
 public:
  // From the built-in table "Mobile/ZoneFog". What is missing or bad costs a warning and gives the default fog.
  static ZoneFog Load();
  // Bad entries are passed over. Throws for a text that is no such table.
  static ZoneFog Parse(std::string_view json);

  Fog For(int tile) const;

 private:
  std::map<int, Fog> tiles;
};

}  // namespace orvessa
