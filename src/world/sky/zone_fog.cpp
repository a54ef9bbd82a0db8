/*
 * Turns a JSON table into fog settings by tile number, and positions into the same numbers. Load
 * reads the resource and hands it to Parse, which converts server units to metres; For then looks
 * up what TileAt returned. A tile without an entry gets the default Fog.
 */
#include "world/sky/zone_fog.h"

#include "runtime/json.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "runtime/resources.h"
#include "runtime/text_numbers.h"
#include "world/engine_position.h"
#include "world/world_tile.h"

namespace orvessa {
namespace {

constexpr int TileMin = 10, TileMax = 30;

struct Entry {
  std::string tile;
  std::vector<int> color;
  float start = 0, end = 0;  // server units
};
void Fields(auto& json, Entry& entry) {
  json("tile", entry.tile);
  json("color", entry.color);
  json("start", entry.start);
  json("end", entry.end);
}

struct Table {
  int schemaVersion = 0;
  // Optional, so that Parse can tell a table without this field, which is an error, from an empty
  // one.
  std::optional<std::vector<Entry>> tiles;
};
void Fields(auto& json, Table& table) {
  json("schema_version", table.schemaVersion);
  json("tiles", table.tiles);
}

// Returns the tile for a name like "20_18".
std::optional<int> TileNamed(std::string_view name) {
  const std::size_t joint = name.find('_');
  if (joint == name.npos) return {};
  // A part that is not a number becomes 0, which is below TileMin and so fails the range check.
  const int column = ParseDigits<int>(name.substr(0, joint)).value_or(0),
            row = ParseDigits<int>(name.substr(joint + 1)).value_or(0);
  if (std::min(column, row) < TileMin || std::max(column, row) > TileMax) return {};
  // "20_18" becomes 2018. Rows have at most two digits, so two tiles cannot share a number.
  return column * 100 + row;
}

}  // namespace

int TileAt(Vec3 position) {
  const auto tiles = [](float metres) {
    return TruncateTo<std::int16_t>(std::floor(metres * ServerUnitsInMetre / WorldTile::Size));
  };
  // Columns count against the engine's x axis, hence the minus sign.
  return (tiles(-position.x) + WorldTile::OriginX) * 100 + tiles(position.z) + WorldTile::OriginY;
}

ZoneFog ZoneFog::Load() {
  try {
    if (const std::optional<std::string> text = ReadTextResource("Mobile/ZoneFog")) return Parse(*text);
    LogWarning("OVFog table missing; default fog used");
  } catch (const Error& error) {
    LogWarning("OVFog table invalid: ", error.Message());
  }
  return {};
}

ZoneFog ZoneFog::Parse(std::string_view json) {
  const Table table = FromJson<Table>(json);
  if (table.schemaVersion != 1 || !table.tiles) throw DataError("schema");
  ZoneFog fog;
  for (const Entry& entry : *table.tiles) {
    const std::optional<int> tile = TileNamed(entry.tile);
    if (!tile || entry.color.size() != 3 || entry.start < 0 || entry.start >= entry.end) continue;
    // Only the low eight bits of each channel count. When a tile is listed twice, the later valid
    // entry wins.
    fog.tiles[*tile] = {Vec3(entry.color[0] & 255, entry.color[1] & 255, entry.color[2] & 255) / 255.0f,
                        entry.start / ServerUnitsInMetre, entry.end / ServerUnitsInMetre};
  }
  return fog;
}

Fog ZoneFog::For(int tile) const {
  const auto found = tiles.find(tile);
  return found == tiles.end() ? Fog{} : found->second;
}

}  // namespace orvessa
