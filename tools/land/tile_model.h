// One tile as both forms of a region are written from it. Places are the engine's metres, counted from the tile's
// north-west corner.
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
  bool solid = true;  // in a chunk: it may be stood on, and is in the camera's way
  bool litter = false;
};

struct TileCell {
  std::string id;
  int minX, minY;  // in the server's units
  bool visited;    // a road or a place is near
  /// What is drawn of the ground. Each kind of terrain has one colour.
  Shape terrain, paving;
  /// The same ground in few triangles, and the floors.
  Shape ground;
  /// The depth is the first coordinate of its corners.
  Shape water;
  std::vector<TileObject> objects;
};

struct TileModel {
  explicit TileModel(const sample::Tile& tile);

  Vec3 Local(double x, double y, double z) const { return Vec3(tile.MinX() - x, z, y - tile.MinY()) / UnitsInMetre; }
  Vec3 Origin() const { return Vec3(-tile.MinX(), 0, tile.MinY()) / UnitsInMetre; }
  Vec3 AnchorOf(const TileCell& cell) const { return Local(cell.minX + CellSize / 2, cell.minY + CellSize / 2, 0); }
  /// Of the ground or the quay there.
  Shade::Amounts ShadeAt(double x, double y, float blur) const;

  const sample::Tile& tile;
  std::vector<TileCell> cells;
  Shade shade;
};

}  // namespace modelling::land
