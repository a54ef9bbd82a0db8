// make_collisions FOLDER: writes the role "collision" of the sample game. Two cells of the harbour town: the ground,
// the floors, and the things near the gate and the square, each with its visible model and its collision shape.
#include <algorithm>
#include <array>

#include "land/things.h"
#include "modelling/carver.h"
#include "modelling/glb_writer.h"
#include "modelling/job_folder.h"
#include "modelling/output.h"
#include "sample_game/terrain.h"
#include "sample_world/land.h"

namespace modelling::land {
namespace {

// The side in the server's units, which makes 4096 / 100 = 40.96 m.
constexpr int CellSize = 4096;
// Farthest is in the server's units too, so 800 is 8 m.
constexpr double UnitsInMetre = 100, Farthest = 800;
constexpr uint32_t Ground = 0x8b9a6b, Floors = 0xa2967f, Hull = 0xd98c5f;
/// Two neighbours, with the west gate and the square.
constexpr std::array<sample::Point, 2> Cells{{{77824, 147456}, {81920, 147456}}};

/// Converts a position to the engine's space, relative to the corner of a cell.
Vec3 Local(const sample::Point& cell, double x, double y, double z) {
  // The server's height becomes y and its y becomes z. The subtraction of x is reversed, so points
  // of the cell have an x of 0 or less: 1024 units from the corner give -10.24.
  return Vec3(cell.x - x, z, y - cell.y) / float(UnitsInMetre);
}

// The upper borders are left out, so that a thing on the line between two cells belongs to one of
// them only: x = 81920 is in the second cell, not in the first.
bool Holds(const sample::Point& cell, double x, double y) {
  return x >= cell.x && x < cell.x + CellSize && y >= cell.y && y < cell.y + CellSize;
}

Shape GroundOf(const sample::Point& cell) {
  constexpr int Side = CellSize / sample::GridStep;
  constexpr double Lift = 1.5;  // above the drawn ground, which would flicker through otherwise
  Carver c(cell.x);
  c.Paint(Ground);
  // The engine's x grows westwards.
  CarveGround(c, Side, Side, [&](int column, int row) {
    // Column 0 is the far side of the cell, cell.x + 4096, which has the lowest engine x, -40.96.
    // The last column is at cell.x itself, where the engine's x is 0.
    const int x = cell.x + (Side - column) * sample::GridStep, y = cell.y + row * sample::GridStep;
    return Local(cell, x, y, sample::GroundZ(x, y) + Lift);
  });
  return c.shape;
}

// Builds a floor as a row of level boxes along y, one for each step, so a slope becomes stairs.
Shape FloorsOf(const sample::Point& cell) {
  constexpr double Thickness = 30;
  Carver c(cell.y);
  c.Paint(Floors);
  for (const sample::Floor& floor : sample::Floors()) {
    // The middle of the edge with the lowest y decides which cell gets the floor. It is then
    // carved whole, even where it reaches over the border, and is not repeated in the neighbour.
    const double x = (floor.minX + floor.maxX) / 2.0;
    if (!Holds(cell, x, floor.minY)) continue;
    const int steps = floor.StepCount();
    for (int step = 0; step < steps; ++step) {
      // The height is read at the middle of the step. With no steps the loop does not run, so
      // nothing is divided by zero.
      const double depth = double(floor.maxY - floor.minY) / steps, y = floor.minY + (step + 0.5) * depth;
      // Box takes a centre and half sizes, hence the division by twice the units: a width of 400
      // gives 2 m to either side. The centre lies half a thickness down, which puts the top face
      // at the floor's own height.
      c.Box(Local(cell, x, y, floor.ZAt(y) - Thickness / 2),
            Vec3(floor.maxX - floor.minX, Thickness, depth) / float(2 * UnitsInMetre));
    }
  }
  return c.shape;
}

/// The collision shape of a thing, in the models' metres like the thing's own mesh.
Shape HullOf(const sample::Thing& thing) {
  const sample::Footprint foot = sample::FootprintOf(thing);
  // These metres are the models', not those of UnitsInMetre. MatrixOf brings in GameScale later,
  // for the visible mesh and the hull alike.
  const auto metres = [](double units) { return float(units / sample::UnitsInModelMetre); };
  const float height = metres(thing.height);
  Carver c(thing.seed);
  c.Paint(Hull);
  // Both shapes stand on the origin, as the models do, so the box has its centre at half the
  // height.
  if (foot.round)
    c.Rod({0, 0, 0}, {0, height, 0}, metres(foot.halfWidth), metres(foot.halfWidth), 10);
  else
    c.Box({0, height / 2, 0}, {metres(foot.halfWidth), height / 2, metres(foot.halfDepth)});
  return c.shape;
}

bool IsShown(const sample::Thing& thing) {
  using enum sample::ThingKind;
  // A kind has to be listed once: the test below wants a count of exactly 1, so a repeated entry
  // would drop that kind.
  static constexpr std::array Kinds{House, BellTower, Wall, GateArch, Fountain, Stall, Bench, Barrels, Crates, Cart};
  const auto isNear = [&](const sample::Point& place) {
    return std::hypot(thing.x - place.x, thing.y - place.y) < Farthest;
  };
  // Things whose footprint has no width are left out, since their hull would be flat. The distance
  // ignores height.
  return std::ranges::count(Kinds, thing.kind) == 1 && sample::FootprintOf(thing).halfWidth > 0 &&
         (isNear(sample::places::Square) || isNear(sample::places::WestGate.at));
}

/// The thing's matrix, by columns, in the space of the files, whose x is the engine's negative.
Json MatrixOf(const sample::Thing& thing) {
  // The engine's x is the negative of the server's. A thing that faces South is not turned.
  const Pose pose =
      At(Vec3(-thing.x, thing.z, thing.y) / float(UnitsInMetre), float(thing.facing - sample::South), GameScale);
  std::vector<double> matrix;
  // The three axes give the columns of rotation and scale; the zero vector stands for the fourth
  // column, the position.
  for (const Vec3& axis : {Vec3(1, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, 1), Vec3(0)}) {
    const bool isPlace = axis == Vec3(0);
    const Vec3 column = isPlace ? pose.position : pose.rotation * (axis * pose.scale);
    // Mirroring x on both sides of the matrix flips the x row and the x column, so their common
    // element keeps its sign. The position is flipped once: a server x of 82000 is -820 in the
    // engine and 820 here.
    const float mirror = axis.x == 1 ? -1 : 1;
    matrix.insert(matrix.end(), {-mirror * column.x, mirror * column.y, mirror * column.z, isPlace ? 1.0 : 0.0});
  }
  return Json::List(matrix);
}

// Collects the records of both cells in four lists that refer to one another by number, then
// writes them out. Records are only appended, so a number once given stays right.
class Region {
 public:
  explicit Region(const std::filesystem::path& folder) : role(folder), job(role.AddJob("world-22-22", "collisions")) {}

  // The cells come first because AddCell fills the lists that the three documents hold. Finish
  // follows the last file.
  void Make() {
    for (const sample::Point& cell : Cells) AddCell(cell);
    Save("collision-streaming.json", Json::Object({{"schema_version", 1},
                                                   {"cell_size_metres", CellSize / UnitsInMetre},
                                                   {"cells", Json::List(cells)},
                                                   {"environment_fragments", Json::List(fragments)}}));
    Save("actors.json", Json::List(actors));
    Save("collision-region.json",
         Json::Object({{"schema_version", 1}, {"region", "22_22"}, {"geometry", Json::List(geometry)}}));
    role.Finish();
  }

 private:
  void Save(const std::string& name, const Json& document) { role.AddFile(job, Folder + name, document.Text()); }

  // The id counts cells from the corner of the first tile, so the two neighbours differ by 1 in
  // its first number.
  void AddCell(const sample::Point& cell) {
    const std::string id = std::to_string((cell.x - sample::Tiles[0].MinX()) / CellSize) + "_" +
                           std::to_string((cell.y - sample::Tiles[0].MinY()) / CellSize);
    const Json origin = Json::List({cell.x / UnitsInMetre, 0.0, cell.y / UnitsInMetre});
    std::vector<int> pieces, standing;
    const auto add = [&](const std::string& name, const Shape& shape) {
      // A cell without floors gets no file and no fragment.
      if (shape.empty()) return;
      const std::string file = name + "-" + id;
      role.AddFile(job, Folder + file + ".glb", WriteGlb(Model{name, shape}));
      // Read before the push, so that fragments are numbered from 0.
      pieces.push_back(int(fragments.size()));
      fragments.push_back(Json::Object({{"cell", id},
                                        {"file", file + ".glb"},
                                        {"source_triangle_mapping", file + ".json"},
                                        {"origin_gltf_metres_y_up", origin},
                                        {"triangles", shape.size()}}));
    };
    add("ground", GroundOf(cell));
    add("floors", FloorsOf(cell));
    for (const sample::Thing& thing : sample::Things()) {
      if (!Holds(cell, thing.x, thing.y) || !IsShown(thing)) continue;
      AddActor(thing);
      // Read after AddActor has pushed, so that actors are numbered from 1, as in their
      // source_actor.
      standing.push_back(int(actors.size()));
    }
    cells.push_back(Json::Object({{"id", id},
                                  {"environment_fragments", Json::List(pieces)},
                                  {"source_actors", Json::List(standing)},
                                  {"origin_gltf_metres_y_up", origin}}));
  }

  void AddActor(const sample::Thing& thing) {
    const SceneMesh mesh = MeshesOf(thing).front();
    // The actor is pushed only at the end, so this number and source_actor below are the same.
    const std::string name = mesh.name + "_" + std::to_string(actors.size() + 1);
    const int seen = AddGeometry(name, "mesh", mesh.primitives.front().shape);
    const int hull = AddGeometry(name, "hull", HullOf(thing));
    actors.push_back(Json::Object({{"source_actor", actors.size() + 1},
                                   {"mesh", seen},
                                   {"collision_model", hull},
                                   {"name", name},
                                   {"class", "Sample.Thing"},
                                   {"hidden", false},
                                   {"matrix_gltf_metres_y_up", MatrixOf(thing)}}));
  }

  // Writes one model and gives its index in the geometry list, from 0. Facets share no corners,
  // hence three vertices for each triangle.
  int AddGeometry(const std::string& name, const std::string& kind, const Shape& shape) {
    const std::string file = name + "-" + kind + ".glb";
    role.AddFile(job, Folder + file, WriteGlb(Model{name, shape}));
    geometry.push_back(Json::Object({{"source", "Sample." + name},
                                     {"kind", kind},
                                     {"file", file},
                                     {"source_vertices", 3 * shape.size()},
                                     {"source_triangles", shape.size()}}));
    return int(geometry.size()) - 1;
  }

  const std::string Folder = "collisions/world-22-22/";
  // Has to stay above job, which the constructor gets from it: members are initialised in the
  // order of their declaration.
  JobFolder role;
  Job& job;
  std::vector<Json> cells, fragments, actors, geometry;
};

void MakeCollisions(const std::filesystem::path& folder) { Region(folder).Make(); }

}  // namespace
}  // namespace modelling::land

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::land::MakeCollisions); }
