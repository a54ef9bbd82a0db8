#pragma once

#include <map>
#include <string_view>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// Number of the tile below a position: its column times 100 plus its row.
int TileAt(Vec3 position);

struct Fog {
  Vec3 color{128 / 255.0f};
  float start = 30, end = 150;  // metres
  bool operator==(const Fog&) const = default;
};

// The fog of each tile.
class ZoneFog {
 public:
  // Loads the built-in table "Mobile/ZoneFog". For missing or bad data it logs a warning and uses the default fog.
  static ZoneFog Load();
  // Skips bad entries. Throws when the text is not such a table.
  static ZoneFog Parse(std::string_view json);

  Fog For(int tile) const;

 private:
  std::map<int, Fog> tiles;
};

}  // namespace orvessa
