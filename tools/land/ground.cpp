/*
 * Lays the ground of one cell: terrain, paving, water and grass. The squares of the height grid
 * are cut into triangles, which are kept whole as plain ground, divided and coloured as terrain,
 * and flooded where they reach below the sea. The colours come from fields, functions of a place
 * that are above 0 inside their kind of ground; they are taken in turn from what is left of a
 * triangle, so an earlier one wins. The flooding also counts triangles, which decides whether one
 * sheet of open water can replace them. One dice serves all steps, so an added throw changes what
 * follows in that cell.
 */
#include "land/ground.h"

#include <algorithm>

#include "land/growth.h"
#include "modelling/carver.h"
#include "sample_game/footing.h"
#include "sample_game/terrain.h"

namespace modelling::land {
namespace {

using sample::GridStep;
using sample::Noise;
using Spot = glm::dvec3;  // in the server's units
using Polygon = std::vector<Spot>;

constexpr double RoadHalfWidth = 50, DeepZ = -4020;

// Borders count as paved, on the upper sides too.
bool IsPaved(double x, double y) {
  return std::ranges::any_of(sample::PavedAreas(), [&](const sample::Area& area) {
    return x >= area.minX && x <= area.maxX && y >= area.minY && y <= area.maxY;
  });
}

double Ragged(Spot p, double size, uint32_t seed) { return Noise(p.x, p.y, size, seed) - 0.5; }
/// Distance from the middle of the road, or from the arena and its path, which have the same sand.
double SandDistance(double x, double y) {
  using namespace sample::places;
  // The path is the line x = Arena.x between the two places. The clamp needs Arena.y to be no
  // greater than Pasture.y.
  const double path = std::hypot(x - Arena.x, y - glm::clamp<double>(y, Arena.y, Pasture.y));
  // The additions narrow the sand against RoadHalfWidth = 50: before the noise it ends 50 - 24 =
  // 26 units from the path's middle, and 20 units inside ArenaRadius.
  return std::min({sample::RoadDistance(x, y), path + 24, std::hypot(x - Arena.x, y - Arena.y) - ArenaRadius + 70});
}

double OnRoad(Spot p) { return RoadHalfWidth + 26 * Ragged(p, 90, 51) - SandDistance(p.x, p.y); }
// Covers the road as well, so the road has to be taken first. Without noise it ends 50 + 22 = 72
// units from the middle.
double OnVerge(Spot p) { return OnRoad(p) + 22 + 60 * Ragged(p, 170, 52); }
double OnBeach(Spot p) { return sample::WaterLevel + 26 + 30 * Ragged(p, 400, 53) - p.z; }
double OnDarkPatch(Spot p) { return Ragged(p, 800, 54) + 0.45 * Ragged(p, 210, 55) - 0.07; }
// Light begins where the dark field is under -0.23; between that and 0 the base colour remains.
double OnLightPatch(Spot p) { return -OnDarkPatch(p) - 0.23; }
double InWood(Spot p) { return 67300 + 2600 * Ragged(p, 600, 56) - p.x; }

/// Cuts off and gives the piece in which `field` is above 0.
Polygon CutOff(Polygon& polygon, double (*field)(Spot)) {
  // Both pieces keep the order of the corners and so the side they face. The field is read at
  // corners only: a patch that lies wholly between them is missed, which is why triangles near the
  // road are divided first.
  Polygon inside, outside;
  std::vector<double> values;
  for (const Spot& corner : polygon) values.push_back(field(corner));
  for (size_t i = 0; i < polygon.size(); ++i) {
    const size_t next = (i + 1) % polygon.size();
    (values[i] > 0 ? inside : outside).push_back(polygon[i]);
    if ((values[i] > 0) == (values[next] > 0)) continue;
    // The field is taken as linear along the edge: values 3 and -1 put the crossing at 3 / 4 of
    // the way. One value is above 0 and the other is not, so the divisor cannot be 0.
    const Spot crossing = glm::mix(polygon[i], polygon[next], values[i] / (values[i] - values[next]));
    inside.push_back(crossing);
    outside.push_back(crossing);
  }
  polygon = outside;
  return inside;
}

class GroundLayer {
 public:
  // The seed comes from the cell's corner, so a cell does not depend on which others were laid
  // before it.
  GroundLayer(const TileModel& model, TileCell& cell)
      : model(model), cell(cell), cold(model.tile.climate == sample::Climate::Cold), dice(cell.minX * 31 + cell.minY) {}

  void Lay() {
    for (int y = cell.minY; y < cell.minY + CellSize; y += GridStep) {
      for (int x = cell.minX; x < cell.minX + CellSize; x += GridStep) GridSquare(x / GridStep, y / GridStep);
    }
    for (const sample::Area& area : sample::PavedAreas()) {
      if (model.tile.Holds(area.minX, area.minY)) Pave(area);
    }
    // Every triangle is deep, so one quad takes the place of the many that Flood has added. In a
    // cold tile Flood counts them all as dry, and there is no water.
    if (dry == 0 && shallow == 0)
      cell.water = OpenWater(model, cell.minX, cell.minY, cell.minX + CellSize, cell.minY + CellSize);
    constexpr int GrassPatch = 512;
    for (int y = cell.minY; !cold && y < cell.minY + CellSize; y += GrassPatch) {
      for (int x = cell.minX; x < cell.minX + CellSize; x += GrassPatch) Sow(x, y, GrassPatch);
    }
  }

 private:
  Vec3 Local(Spot p) const { return model.Local(p.x, p.y, p.z); }

  // Makes a fan around the first corner, n - 2 facets for n corners, and nothing for an empty
  // polygon. The normal is given, as cut pieces can be too thin to compute one from.
  void Add(Shape& shape, const Polygon& polygon, Vec3 color, Vec3 normal) const {
    for (size_t i = 2; i < polygon.size(); ++i) {
      Facet facet{.normal = normal};
      for (size_t corner = 0; const Spot& p : {polygon[0], polygon[i - 1], polygon[i]})
        facet.corners[corner++] = {Local(p), color};
      shape.push_back(facet);
    }
  }

  void GridSquare(int column, int row) {
    const auto corner = [&](int i, int j) {
      return Spot((column + i) * GridStep, (row + j) * GridStep, sample::GridZ(column + i, row + j));
    };
    const Spot around[] = {corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1)};
    const Spot middle = (around[0] + around[2]) / 2.0;
    // Chooses the diagonal. With 0 the halves are corners 0 1 2 and 0 2 3; with 1 they are 1 2 3
    // and 1 3 0.
    const int first = sample::IsCutFromNorthWest(column, row) ? 0 : 1;
    const double remote = Remoteness(middle.x, middle.y), road = SandDistance(middle.x, middle.y);
    for (const int half : {0, 1}) {
      const Polygon triangle{around[first], around[first + 1 + half], around[(first + 2 + half) % 4]};
      const Vec3 normal =
          glm::normalize(glm::cross(Local(triangle[1]) - Local(triangle[0]), Local(triangle[2]) - Local(triangle[0])));
      Add(cell.ground, triangle, {}, normal);
      // Two divisions make 16 triangles of one, a single division makes 4.
      Divide(triangle, normal, road < 260 ? 2 : remote < 700 ? 1 : 0, remote < 2200);
      Flood(triangle);
    }
  }

  void Divide(const Polygon& triangle, Vec3 normal, int times, bool near) {
    if (times == 0) return Paint(triangle, normal, near);
    // The new corners lie on the flat triangle, so neighbours that are divided differently still
    // meet without steps.
    const Spot a = triangle[0], b = triangle[1], c = triangle[2], ab = (a + b) / 2.0, bc = (b + c) / 2.0,
               ca = (c + a) / 2.0;
    for (const Polygon& quarter : {Polygon{a, ab, ca}, {ab, b, bc}, {ca, bc, c}, {ab, bc, ca}})
      Divide(quarter, normal, times - 1, near);
  }

  /// Colours a polygon. Near the road the types of terrain have exact borders; far from it whole triangles get one
  /// type.
  void Paint(Polygon rest, Vec3 flat, bool near) {
    // A triangle that is only partly paved stays, and goes on below the slabs.
    if (std::ranges::all_of(rest, [](Spot p) { return IsPaved(p.x, p.y); })) return;
    // Under a low sun this makes each facet a few per cent lighter or darker.
    const Vec3 normal = glm::normalize(flat + Vec3{dice(-0.045f, 0.045f), 0, dice(-0.045f, 0.045f)});
    const Spot middle = (rest[0] + rest[1] + rest[2]) / 3.0;
    const auto paint = [&](const Polygon& piece, uint32_t color) { Add(cell.terrain, piece, Rgb(color), normal); };
    // Far away the triangle goes whole or not at all. The exchange leaves rest empty, so that
    // later calls paint nothing.
    const auto take = [&](double (*field)(Spot)) {
      return near ? CutOff(rest, field) : field(middle) > 0 ? std::exchange(rest, {}) : Polygon();
    };
    if (!cold && std::ranges::all_of(rest, [](Spot p) { return p.z < DeepZ; })) return paint(rest, DeepBed);
    if (cold) {
      // The slope is judged by flat, since the tilted normal would scatter rock at random.
      if (flat.y < 0.68f + 0.2f * Ragged(middle, 700, 57)) return paint(rest, 0x5a6680);
      paint(take(OnRoad), 0x9fa6b6);
      paint(take(OnDarkPatch), 0xe8eef4);
      return paint(rest, 0xc6d4e2);
    }
    // The higher the ground, the gentler the slopes that are bare rock: the limit grows from 0.74
    // to 0.98, or from about 42 degrees to about 11.
    if (flat.y < 0.74f + sample::Ease(-2300, -900, middle.z) * 0.24f) return paint(rest, 0x77736a);
    // Cut exactly even far from the road, where the other borders follow whole triangles.
    paint(CutOff(rest, OnBeach), 0xb3a98f);
    paint(take(OnRoad), 0x9a8a6c);
    const bool wood = InWood(middle) > 0 && model.tile.y == sample::Tiles[0].y;
    paint(take(OnVerge), wood ? 0x6c7840 : 0x7e8a48);
    paint(take(OnDarkPatch), wood ? 0x55624e : 0x5c6b45);
    paint(take(OnLightPatch), wood ? 0x6c7840 : 0x7e8a48);
    paint(rest, wood ? 0x5c6b45 : 0x6c7840);
  }

  void Flood(const Polygon& triangle) {
    const auto isDry = [](Spot p) { return p.z >= sample::WaterLevel; };
    if (cold || std::ranges::all_of(triangle, isDry)) return void(++dry);
    if (std::ranges::any_of(triangle, [](Spot p) { return p.z > DeepZ; })) ++shallow;
    Facet facet{.normal = {0, 1, 0}};
    // The corners move up to the surface, and the first picture coordinate keeps the depth of the
    // bed in metres. It is negative at a corner that stands above the water.
    for (int i = 0; i < 3; ++i) {
      const Spot p = triangle[i];
      facet.corners[i] = {Local({p.x, p.y, sample::WaterLevel}), Vec3(1),
                          Vec2((sample::WaterLevel - p.z) / UnitsInMetre, 0)};
    }
    cell.water.push_back(facet);
  }

  /// Slabs in shifted rows.
  void Pave(const sample::Area& area) {
    constexpr int RowHeight = 32;
    constexpr double HalfJoint = 0.7, SlabLift = 0.5, JointLift = 0.25;
    const int left = std::max(area.minX, cell.minX), right = std::min(area.maxX, cell.minX + CellSize);
    const int end = std::min(area.maxY, cell.minY + CellSize);
    const auto level = [&](double x0, double y0, double x1, double y1, double lift, Vec3 color) {
      const auto at = [&](double x, double y) { return Spot(x, y, sample::FloorZ(x, y, sample::WaterLevel) + lift); };
      const Polygon quad{at(x0, y0), at(x1, y0), at(x1, y1), at(x0, y1)};
      Add(cell.paving, quad, color,
          glm::normalize(glm::cross(Local(quad[1]) - Local(quad[0]), Local(quad[2]) - Local(quad[0]))));
    };
    for (int top = std::max(area.minY, cell.minY), bottom; left < right && top < end; top = bottom) {
      // Rows end at multiples of 32, not at a distance from the area's edge, so they line up
      // across cells: a top of 40 gives a bottom of 64.
      bottom = std::min(end, (top / RowHeight + 1) * RowHeight);
      for (double x = left, next; x < right; x = next) {
        next = x + dice(24, 40);
        // A remainder under 14 units joins the last slab, which avoids slivers.
        if (next > right - 14) next = right;
        const Vec3 color = Rgb(0xa2967f) * dice(0.82f, 1.09f);
        // No joint is left at the ends of the row, where the slab may go on in the next cell.
        level(x + (x > left ? HalfJoint : 0), top + HalfJoint, next - (next < right ? HalfJoint : 0),
              bottom - HalfJoint, SlabLift, color);
      }
      joints.push_back({left, top, right, bottom});
    }
    // After the slabs, so that the GPU paints only what shows between them.
    for (const sample::Area& row : std::exchange(joints, {}))
      level(row.minX, row.minY, row.maxX, row.maxY, JointLift, Rgb(0x756c5c));
  }

  void Sow(int minX, int minY, int size) {
    const double remote = Remoteness(minX + size / 2, minY + size / 2);
    // By the terms of Remoteness this is 270 units from the town, or 1020 from one of its four
    // places.
    if (remote > 520) return;
    Shape tufts;
    for (int tries = 0; tries < 210; ++tries) {
      const double x = minX + dice() * size, y = minY + dice() * size, luck = dice();
      const Spot p(x, y, sample::GroundZ(x, y));
      // By the road each try passes; elsewhere the noise gathers the tufts in clumps, with bare
      // ground between them.
      if (luck > (OnVerge(p) > -25 ? 1 : 0.9 * sample::Ease(0.4, 0.8, Noise(x, y, 150, 58)))) continue;
      if (OnRoad(p) > 4 || OnBeach(p) > 0 || IsPaved(x, y) || sample::IsBlocked(x, y, p.z)) continue;
      Put(tufts, Tuft(uint32_t(dice() * 1e6f), InWood(p) > 0), At(Local(p), 0, GameScale * dice(0.7f, 1.15f)));
    }
    if (tufts.empty()) return;
    // The shade has to be baked before PaintedMesh takes the tufts.
    model.shade.Bake(tufts, {});
    cell.objects.push_back(
        {.mesh = std::make_shared<SceneMesh>(PaintedMesh("Grass", tufts)), .solid = false, .litter = true});
  }

  const TileModel& model;
  TileCell& cell;
  const bool cold;
  Dice dice;
  int dry = 0, shallow = 0;  // triangles
  std::vector<sample::Area> joints;
};

}  // namespace

void LayGround(const TileModel& model, TileCell& cell) { GroundLayer(model, cell).Lay(); }

Shape OpenWater(const TileModel& model, int minX, int minY, int maxX, int maxY) {
  constexpr float Depth = 4;
  const auto at = [&](int x, int y) { return model.Local(x, y, sample::WaterLevel); };
  Carver c;
  // Puts the same depth at each corner, in the coordinate where Flood writes it.
  c.map = [](Vec3) { return Vec2(Depth, 0); };
  c.Quad(at(minX, minY), at(maxX, minY), at(maxX, maxY), at(minX, maxY));
  return c.shape;
}

// A distance with allowances: 250 more for the town, 500 less for the four places, so it is
// negative close to those. It sets how finely ground is divided and where grass grows.
double Remoteness(double x, double y) {
  double least = std::min(sample::RoadDistance(x, y), sample::TownDistance(x, y) + 250);
  using namespace sample::places;
  for (const sample::Point place : {Isle, SnowCamp, Glade, Pasture})
    least = std::min(least, std::hypot(x - place.x, y - place.y) - 500);
  return least;
}

}  // namespace modelling::land
