/*
 * Builds the model of one tile in its constructor: a square grid of cells, then the objects on
 * them, then their ground and water. Furnishing sorts things by kind and remoteness: remote trees
 * and rocks and all bushes melt into one mesh per patch, while near trees share a few meshes.
 * Shade is baked last in that pass, as it needs every object in place. The ground is laid
 * afterwards, when shade and floors are there, and open sea is drawn out beyond the edge.
 */
#include "land/tile_model.h"

#include <map>

#include "land/ground.h"
#include "land/growth.h"
#include "land/things.h"
#include "modelling/carver.h"
#include "sample_game/footing.h"
#include "sample_game/terrain.h"

namespace modelling::land {
namespace {

using sample::ThingKind;

constexpr int PatchSize = CellSize / 2;
// Limits of remoteness: trees below the first stand alone, so that the camera can look through each.
constexpr double SingleTrees = 380, FineGroves = 1300;

bool IsTree(ThingKind kind) {
  return kind == ThingKind::Spruce || kind == ThingKind::BroadTree || kind == ThingKind::Birch;
}
bool IsOpaque(const ScenePrimitive& primitive) { return primitive.finish.color == Finish::Color::Palette; }

Shape Whole(Tree tree) {
  Put(tree.wood, tree.crown);
  return tree.wood;
}

/// Puts all that stands on a tile into its cells.
class Furnisher {
 public:
  explicit Furnisher(TileModel& model) : model(model), snowy(model.tile.climate == sample::Climate::Cold) {}

  void Furnish() {
    for (const sample::Thing& thing : sample::Things()) {
      if (model.tile.Holds(thing.x, thing.y)) IsTree(thing.kind) ? AddTree(thing) : AddThing(thing);
    }
    for (const sample::Floor& floor : sample::Floors()) {
      if (model.tile.Holds(floor.minX, floor.minY)) AddFloor(floor);
    }
    if (model.tile.Holds(sample::places::Waterfall.x, sample::places::Waterfall.y)) AddWaterfall();
    // Only now has every thing added its shape to a grove. The shapes were already posed in the
    // tile's metres, so the pose here stays plain.
    for (auto& [patch, shape] : groves)
      Add(patch.first * PatchSize, patch.second * PatchSize, PaintedMesh("Sapling_grove", shape), {}).solid = false;
    BakeShade();
  }

 private:
  // The position must lie on the tile. Cells count row by row: 2.5 cells east and 1.5 south of the
  // corner give 1 * 8 + 2 = 10.
  TileCell& CellAt(double x, double y) {
    return model.cells[int(y - model.tile.MinY()) / CellSize * CellsInRow + int(x - model.tile.MinX()) / CellSize];
  }

  // Each call makes a mesh of its own, which BakeShade may then change. The reference holds only
  // until the next object joins the same cell.
  TileObject& Add(double x, double y, SceneMesh mesh, const Pose& pose) {
    return CellAt(x, y).objects.emplace_back(std::make_shared<SceneMesh>(std::move(mesh)), pose);
  }

  // Models face +z, which is south here, so a thing that faces south isn't turned.
  Pose PoseOf(const sample::Thing& thing, float scale) const {
    return At(model.Local(thing.x, thing.y, thing.z), float(thing.facing - sample::South), scale);
  }

  Shape& GroveOf(const sample::Thing& thing) {
    return groves[{int(std::floor(thing.x / PatchSize)), int(std::floor(thing.y / PatchSize))}];
  }

  void AddThing(const sample::Thing& thing) {
    for (SceneMesh& mesh : MeshesOf(thing)) {
      // Only the shape of the first primitive joins the grove; its finish is dropped, and a merged
      // rock is no longer solid.
      if (thing.kind == ThingKind::Bush ||
          (thing.kind == ThingKind::Rock && Remoteness(thing.x, thing.y) > SingleTrees)) {
        Put(GroveOf(thing), mesh.primitives[0].shape, PoseOf(thing, GameScale));
      } else {
        // Must be read before the move below empties the mesh.
        const bool solid = IsOpaque(mesh.primitives[0]) && thing.kind != ThingKind::LampPost;
        Add(thing.x, thing.y, std::move(mesh), PoseOf(thing, GameScale)).solid = solid;
      }
    }
  }

  void AddTree(const sample::Thing& thing) {
    constexpr int Variants = 4;
    const double remote = Remoteness(thing.x, thing.y);
    const Pose pose = PoseOf(thing, float(thing.height) / UnitsInMetre);
    // Merged trees grow from their own seed. A remoteness of 380 still stands alone, 1300 gets
    // middle detail and anything above that far detail.
    if (remote > SingleTrees)
      return Put(GroveOf(thing),
                 Whole(GrowTree(thing.kind, thing.seed, remote > FineGroves ? Detail::Far : Detail::Middle, snowy)),
                 pose);

    // Near trees share four meshes for each kind: seeds 6 and 10 both give variant 2, which is
    // also the seed for growing.
    const uint32_t variant = thing.seed % Variants;
    TileObject& kind = singleTrees[{thing.kind, variant}];
    if (!kind.mesh) {
      const bool spruce = thing.kind == ThingKind::Spruce;
      const std::string name = std::string(spruce                           ? "Spruce"
                                           : thing.kind == ThingKind::Birch ? "Birch"
                                                                            : "Broad") +
                               "_tree_" + std::to_string(variant);
      const Tree tree = GrowTree(thing.kind, variant, Detail::Near, snowy);
      kind.mesh = std::make_shared<SceneMesh>(
          SceneMesh{name, {{tree.wood}, {tree.crown, {.name = "leaves", .alpha = Finish::Alpha::CutOut}}}});
      if (spruce) {
        const ScenePrimitive distant{Whole(GrowTree(thing.kind, variant, Detail::Middle, snowy)),
                                     {.name = "spruce#impostor"}};
        kind.impostor = std::make_shared<SceneMesh>(SceneMesh{name + "#impostor", {distant}});
      }
    }
    // Only pointers are copied, and singleTrees keeps one too, so the mesh has at least two owners
    // and BakeShade leaves it unchanged.
    CellAt(thing.x, thing.y).objects.push_back({kind.mesh, pose, kind.impostor});
  }

  void AddFloor(const sample::Floor& floor) {
    const double middle = (floor.minX + floor.maxX) / 2.0;
    Add(middle, floor.minY, MeshOf(floor), At(model.Local(middle, floor.minY, floor.z), 0, GameScale));
    Carver top;
    const int steps = floor.StepCount();
    for (int step = 0; step < steps; ++step) {
      // Neighbouring steps compute their shared edge alike, so no gap opens. With 4 steps from 0
      // to 80, step 1 runs from 20 to 40 and takes its height at 30.
      const auto edge = [&](int i) { return std::lerp(double(floor.minY), double(floor.maxY), double(i) / steps); };
      const double north = edge(step), south = edge(step + 1), z = floor.ZAt((north + south) / 2);
      top.Quad(model.Local(floor.minX, north, z), model.Local(floor.maxX, north, z), model.Local(floor.maxX, south, z),
               model.Local(floor.minX, south, z));
    }
    Put(CellAt(middle, floor.minY).ground, top.shape);
  }

  /// Adds the waterfall, with the wall that keeps swimmers from getting under it.
  void AddWaterfall() {
    const sample::Point foot = sample::places::Waterfall;
    Carver c;
    c.map = [](Vec3 p) { return Vec2(p.x * 0.4f, (p.y - p.z) * 0.22f); };
    c.Sheet(6, 6, [&](int i, int j) {
      // One row lies on the edge of the cliff, a line of the grid.
      const double x = foot.x + 170 - i * 60, y = foot.y - j * sample::GridStep / 4;
      // The first row sits at the height of the foot; the others lie 12 units, or 0.12 metres,
      // above the sampled ground.
      return model.Local(x, y + 14, j > 0 ? sample::GroundZ(x, y) + 12 : foot.z);
    });
    Add(foot.x, foot.y, {"Waterfall", {Named("Waterfall", c.shape)}}, {}).solid = false;
    const Shape wall = PicturePanel(At(model.Local(foot.x, foot.y + 40, foot.z)), {3, 1});
    Add(foot.x, foot.y, {"Waterfall_barrier", {Named("InvisibleWall", wall)}}, {});
  }

  template <class F>
  void ForOpaqueShapes(F visit) {
    for (TileCell& cell : model.cells) {
      for (TileObject& object : cell.objects) {
        for (ScenePrimitive& primitive : object.mesh->primitives) {
          if (IsOpaque(primitive)) visit(object, primitive.shape);
        }
      }
    }
  }

  void BakeShade() {
    // All shapes must be known before the first is baked, or its shade would miss those that come
    // later.
    ForOpaqueShapes([&](const TileObject& object, const Shape& shape) { model.shade.Add(shape, object.pose); });
    ForOpaqueShapes([&](const TileObject& object, Shape& shape) {
      // A shared mesh stands in several places, so it can't hold the shade of one.
      if (object.mesh.use_count() == 1) model.shade.Bake(shape, object.pose);
    });
  }

  TileModel& model;
  const bool snowy;
  std::map<std::pair<int, int>, Shape> groves;
  std::map<std::pair<ThingKind, uint32_t>, TileObject> singleTrees;
};

/// Extends the sea of cells at the edge to the horizon, where there is no further tile.
void Overhang(const TileModel& model, TileCell& cell) {
  constexpr int Reach = 4 * CellSize;
  const auto isOpenSea = [](int x, int y) { return !sample::TileAt(x, y) && sample::WaterZ(x, y); };
  const int x = cell.minX, y = cell.minY, east = x + CellSize, south = y + CellSize;
  // Probes just beyond each side. For an inner cell that is still this tile, so no side is open.
  const bool toWest = isOpenSea(x - 1, y + 1), toEast = isOpenSea(east, y + 1), toSouth = isOpenSea(x + 1, south);
  // The corner between the wood and the isle is covered from the isle's side.
  const bool covered = model.tile.MinX() < sample::Tiles[0].MinX() && east > sample::Tiles[0].MinX() - Reach;
  // The side strips also fill the corners: with open sea to the south they reach 4 cells further
  // down.
  if (toWest) Put(cell.water, OpenWater(model, x - Reach, y, x, south + toSouth * Reach));
  if (toEast) Put(cell.water, OpenWater(model, east, y, east + Reach, south + toSouth * Reach));
  if (toSouth && !covered) Put(cell.water, OpenWater(model, x, south, east, south + Reach));
}

}  // namespace

// Keeps a reference, so the tile must outlive the model.
TileModel::TileModel(const sample::Tile& tile) : tile(tile) {
  for (int row = 0; row < CellsInRow; ++row) {
    for (int column = 0; column < CellsInRow; ++column) {
      const int x = tile.MinX() + column * CellSize, y = tile.MinY() + row * CellSize;
      cells.push_back({std::to_string(column) + "_" + std::to_string(row), x, y,
                       Remoteness(x + CellSize / 2, y + CellSize / 2) < CellSize * 0.7});
    }
  }
  Furnisher(*this).Furnish();
  for (TileCell& cell : cells) {
    LayGround(*this, cell);
    Overhang(*this, cell);
  }
}

Shade::Amounts TileModel::ShadeAt(double x, double y, float blur) const {
  constexpr int BelowAllFloors = -10000;
  return shade.OnGround(Local(x, y, sample::FloorZ(x, y, BelowAllFloors)), blur);
}

}  // namespace modelling::land
