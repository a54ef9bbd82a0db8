// The model of a tile, from which both forms of a region are written. Positions are the engine's metres, relative to
// the tile's north-west corner.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "land/shade.h"
#include "modelling/scene.h"
#include "sample_game/places.h"

namespace modelling::land {

namespace sample = orvessa::sample;

inline constexpr int CellsInRow = 8, CellSize = sample::Tile::Size / CellsInRow;
inline constexpr float UnitsInMetre = 100;

struct TileObject {
  std::shared_ptr<SceneMesh> mesh;
  Pose pose;
  std::shared_ptr<SceneMesh> impostor;
  bool solid = true;  // in a chunk: can be stood on, and blocks the camera
  bool litter = false;
};

struct TileCell {
  std::string id;
  int minX, minY;  // in the server's units
  bool visited;    // a road or a place is near
  /// The visible ground. Each kind of terrain has one colour.
  Shape terrain, paving;
  /// The same ground in few triangles, and the floors.
  Shape ground;
  /// The water; the first texture coordinate of its corners is the depth.
  Shape water;
  std::vector<TileObject> objects;
};

struct TileModel {
  explicit TileModel(const sample::Tile& tile);

  Vec3 Local(double x, double y, double z) const { return Vec3(tile.MinX() - x, z, y - tile.MinY()) / UnitsInMetre; }
  Vec3 Origin() const { return Vec3(-tile.MinX(), 0, tile.MinY()) / UnitsInMetre; }
  Vec3 AnchorOf(const TileCell& cell) const { return Local(cell.minX + CellSize / 2, cell.minY + CellSize / 2, 0); }
  /// The shade on the ground or the quay at that position.
  Shade::Amounts ShadeAt(double x, double y, float blur) const;

  const sample::Tile& tile;
  std::vector<TileCell> cells;
  Shade shade;
};

}  // namespace modelling::land
