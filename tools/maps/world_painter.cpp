/*
 * Paints the world map from a height function that is real ground on the game's tiles and invented
 * land elsewhere, blended around the tiles' borders. CarveLand turns that function into shaded
 * facets and fills a grid of heights above the sea, one for each pixel. The shore, the woods and
 * the fading of unknown land are all decided from this grid, so carving has to come first. Noise
 * with fixed seeds shapes the land, while a single Dice varies facets and trees; it is used in a
 * fixed sequence, so one draw more or less changes everything painted after it.
 */
#include "maps/world_painter.h"

#include "maps/chart.h"
#include "sample_game/terrain.h"

namespace modelling::maps {
namespace {

using Place = glm::dvec2;
using sample::Noise;

constexpr int FacetPixels = 7;
constexpr float Far = 1e9f;

// 0 on a tile, otherwise the distance in server units to the nearest one.
double FromTiles(Place at) {
  double least = Far;
  for (const sample::Tile& tile : sample::Tiles) {
    const Place corner(tile.MinX(), tile.MinY());
    least = std::min(least, glm::distance(at, glm::clamp(at, corner, corner + double(tile.Size))));
  }
  return least;
}

/// Noise from -0.5 to 0.5, with ever finer detail.
double Rough(Place at, double size, uint32_t seed, int octaves) {
  double sum = 0, weight = 0.5;
  for (int i = 0; i < octaves; ++i, weight *= 0.52) {
    sum += weight * (Noise(at.x, at.y, size, seed + i) - 0.5);
    // The matrix doubles lengths and turns by about 37 degrees, so each octave has details half
    // the size of the one before. Octave i uses seed + i; callers keep their seeds 10 apart so
    // that no two share a layer.
    at = Place(1.6 * at.x - 1.2 * at.y, 1.2 * at.x + 1.6 * at.y);  // turned, so that no grid shows
  }
  return sum;
}

/// Above 0 on land that nobody has seen; near 1 far from any coast.
double Inlandness(Place at) {
  struct Mass {
    double x, y, radiusX, radiusY;
  };
  constexpr Mass Masses[] = {
      {66000, 104000, 82000, 58000},  {84000, 20000, 62000, 85000},   {76000, -120000, 95000, 88000},
      {-8000, 56000, 64000, 36000},   {160000, -44000, 46000, 38000}, {-28000, -128000, 52000, 30000},
      {-72000, 176000, 34000, 24000}, {176000, 200000, 24000, 30000}, {-84000, -36000, 19000, 28000},
      {146000, 110000, 40000, 26000}, {-26000, 218000, 15000, 11000}, {190000, 40000, 13000, 17000}};
  // Bending the position before measuring turns the plain ellipses below into irregular coasts.
  const Place bent = at + 42000.0 * Place(Rough(at, 52000, 100, 2), Rough(at, 52000, 110, 2));
  double most = -1;
  // Each mass gives 1 at its centre, 0 on its rim and less beyond; halfway to the rim it gives
  // 0.5. The greatest wins, so overlapping masses merge, and -1 is the least that open sea can get
  // before the noise is added.
  for (const Mass& mass : Masses)
    most = std::max(most, 1 - std::hypot((bent.x - mass.x) / mass.radiusX, (bent.y - mass.y) / mass.radiusY));
  return most + 0.95 * Rough(at, 27000, 120, 5);
}

/// Above the sea.
double HeightAt(Place at) {
  // The share of real ground: full on a tile, none from 15000 units away. Between them the
  // invented height is blended in, so that no cliff marks the tile's border.
  const double seen = sample::Ease(15000, 0, FromTiles(at));
  const double real = seen > 0 ? sample::GroundZ(at.x, at.y) - sample::WaterLevel : 0;
  if (seen == 1) return real;
  const double inland = Inlandness(at);
  const double ranges = sample::Ease(0.12, 0.62, inland + 1.1 * Rough(at, 46000, 130, 2));
  // Ridged noise: it peaks where the noise passes through zero, and the cube narrows those places
  // into crests.
  const double crests = std::pow(1 - 2.6 * std::abs(Rough(at, 15000, 140, 4)), 3);
  // The sea bed slopes down to -420, reached at an inlandness of -0.168. On land, 0.5 with full
  // ranges and crests gives 550 + 4600 = 5150. The inner Ease keeps mountains from rising straight
  // out of the sea.
  const double told = inland < 0 ? std::max(-420.0, inland * 2500)
                                 : inland * 1100 + sample::Ease(0, 0.2, inland) * ranges * (300 + 4300 * crests);
  return std::lerp(told, real, seen);
}

// The cold grows northwards, where y is smaller. The noise shifts the border so that it does not
// follow a parallel.
float ColdAt(Place at) { return float(sample::Ease(-20000, -105000, at.y + 90000 * Rough(at, 30000, 150, 3))); }
bool IsWoodland(Place at) { return Rough(at, 17000, 160, 3) > 0.035; }

// The layers go on in order: grass, bare rock by height, grey on steep cold slopes, and snow last.
// The normal comes from Facet, which exaggerates slopes, so the limits on normal.z apply to the
// steepened land.
Vec3 LandColor(Place at, float height, Vec3 normal) {
  const float cold = ColdAt(at), dry = Ease(-0.1f, 0.2f, float(Rough(at, 34000, 170, 3)));
  Vec3 color = glm::mix(glm::mix(Rgb(0x7b8a4e), Rgb(0xa5a062), dry), Rgb(0x8d9c92), cold);
  color = glm::mix(color, Rgb(0x8c8674), Ease(1500, 3000, height));
  color = glm::mix(color, Rgb(0x6b7482), cold * Ease(0.8f, 0.6f, normal.z));
  // With cold at 0.5 the snow line is 2800: snow begins at 2300 and is full at 3000, but slopes
  // with normal.z below 0.45 stay bare.
  const float snowLine = Mix(4300, 1300, cold);
  return glm::mix(color, Rgb(0xdde5ec), Ease(snowLine - 500, snowLine + 200, height) * Ease(0.45f, 0.7f, normal.z));
}

class WorldPainter {
 public:
  // Roads come before the water, so that the sea covers them. Fading follows the woods, so that
  // invented trees pale with their land, and comes before the graticule and the places, which keep
  // their full colour.
  Raster Paint() {
    CarveLand();
    DrawRoads();
    Flood();
    PlantWoods();
    FadeHearsay();
    DrawGraticule();
    DrawPlaces();
    return chart.ToRaster();
  }

 private:
  /// Facets over a shaken grid. x and y of a corner are pixels.
  void CarveLand() {
    // The extra corners and the shift by one cell below let the facets reach past the chart's
    // border on all sides.
    Grid<Vec3> corners(chart.width / FacetPixels + 4, chart.height / FacetPixels + 4);
    corners.ForEach([&](int i, int j, Vec3& corner) {
      const Vec2 shake(sample::Chance(i, j, 1) - 0.5, sample::Chance(i, j, 2) - 0.5);
      // With Chance between 0 and 1, a corner moves at most 2.17 pixels on each axis. Neighbours
      // are 7 apart, so they cannot change places.
      const Vec2 pixel = (Vec2(i - 1, j - 1) + 0.62f * shake) * float(FacetPixels);
      corner = Vec3(pixel, HeightAt(chart.ToServer(pixel)));
    });
    corners.ForEach([&](int i, int j, const Vec3& a) {
      if (i + 1 == corners.width || j + 1 == corners.height) return;
      const Vec3 b = corners(i + 1, j), c = corners(i + 1, j + 1), d = corners(i, j + 1);
      // Deep sea away from the tiles needs no facets. Its heights keep their first value, -420,
      // and Flood covers it with water.
      if (std::max({a.z, b.z, c.z, d.z}) < -400 && FromTiles(chart.ToServer(a)) > 0) return;
      // The cell is split along the diagonal whose ends differ less in height, so that creases
      // follow ridges and valleys. With a 100, b 300, c 110 and d 0 that is a to c. Both ways keep
      // the winding that Facet needs.
      std::abs(a.z - c.z) < std::abs(b.z - d.z) ? (Facet(a, b, c), Facet(a, c, d)) : (Facet(a, b, d), Facet(b, c, d));
    });
    // Uses the true shore where players can go.
    heights.ForEach([&](int x, int y, float& height) {
      const Place at = chart.ToServer(Vec2(x, y) + 0.5f);
      // Only the heights are refined here; the colour stays that of the coarse facets.
      if (sample::TileAt(at.x, at.y)) height = float(HeightAt(at));
    });
  }

  // The corners must run clockwise on the map, from west to east along the northern side. With the
  // other winding the test below would find no pixel inside, and no heights would be written.
  void Facet(Vec3 a, Vec3 b, Vec3 c) {
    constexpr float Steepened = 2.1f;
    const Vec3 slope = glm::cross(b - a, c - a), middle = (a + b + c) / 3.0f;
    const Vec2 fall = Vec2(slope) / slope.z;
    // Only the shading is steepened. The heights written below follow the true slope.
    const Vec3 normal = glm::normalize(Vec3(fall * Steepened / chart.unitsInPixel, 1));
    const Vec3 color = LandColor(chart.ToServer(middle), middle.z, normal) * LightOn(normal) * dice(0.96f, 1.04f);
    // A little too large, so that no seam shows between neighbours.
    const auto grown = [&](Vec3 corner) { return Vec2(corner) + 0.6f * glm::normalize(Vec2(corner - middle)); };
    chart.Triangle(grown(a), grown(b), grown(c), color);
    const glm::ivec2 low = glm::min(a, glm::min(b, c)), high = glm::max(a, glm::max(b, c));
    for (int y = low.y; y <= high.y; ++y) {
      for (int x = low.x; x <= high.x; ++x) {
        const Vec2 at = Vec2(x, y) + 0.5f;
        const auto within = [&](Vec2 from, Vec2 to) {
          return (to.x - from.x) * (at.y - from.y) >= (to.y - from.y) * (at.x - from.x);
        };
        // The facet's plane at this pixel. fall points downhill, hence the minus: with a fall of
        // (-3, 0), a pixel 4 to the east of a lies 12 higher.
        if (within(a, b) && within(b, c) && within(c, a)) heights(x, y) = a.z - glm::dot(fall, at - Vec2(a));
      }
    }
  }

  void DrawRoads() {
    chart.ForEach([&](int x, int y, Vec3&) {
      const Place at = chart.ToServer(Vec2(x, y) + 0.5f);
      if (!sample::TileAt(at.x, at.y)) return;
      const auto fromRoad = float(sample::RoadDistance(at.x, at.y)) / chart.unitsInPixel;
      // The dark wash reaches 2.2 pixels from the road and the pale one over it only 1.3, which
      // leaves a dark rim on both sides.
      chart.Wash(x, y, Rgb(0x54402f), 0.6f * Ease(2.2f, 1.1f, fromRoad));
      chart.Wash(x, y, Rgb(0xe6d3a8), Ease(1.3f, 0.4f, fromRoad));
      chart.Wash(x, y, Rgb(0xd0c2a2), Ease(150, 0, float(sample::TownDistance(at.x, at.y))));
    });
  }

  void Flood() {
    constexpr float RippleSpacing = 5.5f;
    Grid<float> fromShore(chart.width, chart.height);
    fromShore.ForEach([&](int x, int y, float& cell) { cell = heights(x, y) < 0 ? Far : 0; });
    SpreadDistance(fromShore);
    // The blur carries small distances onto the first land pixels, which is where the sand below
    // appears.
    Blur(fromShore, 1);
    fromShore.ForEach([&](int x, int y, float distance) {
      const Vec2 rise(heights(x + 1, y) - heights(x - 1, y), heights(x, y + 1) - heights(x, y - 1));
      // Height divided by slope estimates how far the waterline is, negative at sea. A height of
      // 30 on ground that rises 20 per pixel is 1.5 pixels ashore. The lower limit of 1 avoids
      // dividing by zero on level ground.
      const float ashore = heights(x, y) / std::max(glm::length(rise) / 2, 1.0f);  // in pixels
      if (distance > 0) chart.Wash(x, y, Rgb(0xd3c7a2), 0.8f);
      // At the waterline the water's share is one half, and it is full half a pixel out, which
      // smooths the shore.
      chart.Wash(x, y, WaterColor(distance, RippleSpacing), 0.5f - ashore);
      chart.Wash(x, y, Ink, 0.5f * Ease(0.9f, 0, std::abs(ashore + 0.2f)) * (distance > 0));
    });
  }

  void Spruce(Vec2 foot, float height, Vec3 color) {
    const Vec2 top = foot - Vec2(0, height), half(height * 0.36f, 0);
    // The shadow falls to the right and the left half of the tree is lighter, in keeping with the
    // light from the upper left.
    chart.Line(foot, foot + half * 1.3f, 1.6f, Ink, 0.3f);
    chart.Triangle(top, foot - half, foot + half, color * 0.55f);
    chart.Triangle(top, foot - half, foot, color * 1.25f);
  }

  /// One sign for each patch in which trees stand.
  void PlantWoods() {
    constexpr int Patch = 5, Grove = 4;
    Grid<int> trees(chart.width / Patch, chart.height / Patch);
    for (const sample::Thing& thing : sample::Things()) {
      const glm::ivec2 patch = chart.ToPixel(thing.x, thing.y) / float(Patch);
      // Every kind from Spruce onwards in ThingKind counts as a tree, so the order of that enum
      // matters here.
      trees(patch.x, patch.y) += thing.kind >= sample::ThingKind::Spruce;
    }
    trees.ForEach([&](int i, int j, int count) {
      // Odd rows are shifted by half a patch. The braces matter: they fix the order of the two
      // throws, which parentheses would leave to the compiler. Rows are visited from north to
      // south, so nearer trees overlap those behind.
      const Vec2 foot = (Vec2(i + 0.5f * (j % 2), j) + Vec2{dice(0.1f, 0.7f), dice(0.3f, 0.9f)}) * float(Patch);
      const Place at = chart.ToServer(foot);
      const float height = heights(int(foot.x), int(foot.y));
      if (height < 60) return;
      // On a tile a sign needs at least 4 real trees and room beside roads and the town. The road
      // is measured 300 units farther north, because the sign is drawn upwards from its foot.
      // Elsewhere noise and a throw decide.
      const bool stands = sample::TileAt(at.x, at.y) ? count >= Grove && sample::RoadDistance(at.x, at.y - 300) > 650 &&
                                                           sample::TownDistance(at.x, at.y) > 700
                                                     : height < 1300 && dice() < 0.8f && IsWoodland(at);
      if (stands) Spruce(foot, dice(5, 7), glm::mix(Rgb(0x4a6a48), Rgb(0x48645c), ColdAt(at)) * dice(0.85f, 1.15f));
    });
  }

  void FadeHearsay() {
    chart.ForEach([&](int x, int y, Vec3& color) {
      const float hearsay = Ease(0, 9000, float(FromTiles(chart.ToServer(Vec2(x, y)))));
      const Vec3 faded =
          glm::mix(Rgb(0x50585a), Vec3(glm::dot(color, Vec3(0.3f, 0.6f, 0.1f))) * Vec3(1.05f, 0.97f, 0.8f), 0.8f);
      // The sea keeps its colour; only land fades, fully so from 9000 units beyond a tile.
      if (heights(x, y) > 0) color = glm::mix(color, faded, 0.45f * hearsay);
      const Vec2 fromMiddle = Vec2(x, y) / Vec2(chart.width, chart.height) - 0.5f;
      // Darkens the rim. The middle of an edge, at 0.5, loses about 9 percent and a corner, at
      // 0.71, about 43.
      color *= 1 - 0.45f * Ease(0.4f, 0.75f, glm::length(fromMiddle));
    });
  }

  void DrawGraticule() {
    const float step = sample::Tile::Size / chart.unitsInPixel;
    // Counting starts one step in from the map's edge, so lines meet the borders of tiles only
    // while the frame's origin lies on such a border.
    for (float x = step + 0.5f; x < chart.width; x += step) chart.Line({x, 0}, {x, chart.height}, 1, Linen, 0.025f);
    for (float y = step + 0.5f; y < chart.height; y += step) chart.Line({0, y}, {chart.width, y}, 1, Linen, 0.025f);
    chart.CompassRose(chart.ToPixel(49152, 180224), 44);
    chart.CompassRose(chart.ToPixel(-81920, -212992), 110);
  }

  void DrawPlaces() {
    using namespace sample::places;
    const Vec2 landing = chart.ToPixel(FerryAtIsle.x, FerryAtIsle.y);
    // The ferry's dashes keep the x of the town's berth and run due south; of the landing only y
    // is used.
    for (Vec2 at = chart.ToPixel(FerryInTown.x, FerryInTown.y); at.y < landing.y; at.y += 5)
      chart.Line(at, at + Vec2(0, 1.6f), 1, Linen, 0.6f);
    for (const sample::Thing& thing : sample::Things()) {
      const Vec2 at = chart.ToPixel(thing.x, thing.y);
      // A line without length leaves just its round ends, which makes a dot.
      if (thing.kind == sample::ThingKind::House) chart.Line(at, at, 1.7f, Rgb(0x9a4a36));
      if (thing.kind == sample::ThingKind::Wall) chart.Line(at, at, 1.3f, Rgb(0x4d4a45));
    }
    for (const sample::Point& place : {Lighthouse, Glade, Bridge, SnowCamp}) {
      const Vec2 at = chart.ToPixel(place.x, place.y);
      chart.Line(at, at, 7, Ink, 0.9f);
      chart.Ring(at, 2, 1.3f, Linen);
    }
  }

  // heights takes its size from the chart and must stay declared after it.
  Chart chart{World, World.width};
  Grid<float> heights{chart.width, chart.height, -420};
  Dice dice{7};
};

}  // namespace

Raster PaintWorld() { return WorldPainter().Paint(); }

}  // namespace modelling::maps
