/*
 * Paints a plan by dropping the triangles of a tile's model straight down onto a chart, with a
 * grid of heights beside it that keeps the topmost surface of each pixel. The later steps read
 * that grid rather than the model: contours, water, shadows and ink lines all come from
 * differences in height. Steps that change what stands on the map, such as Flood and DrawCutWalls,
 * therefore write heights as well as colours. The work is done at twice the final size and
 * averaged at the end, so widths given in pixels here come out half as large.
 */
#include "maps/plan_painter.h"

#include "maps/chart.h"
#include "sample_game/terrain.h"

namespace modelling::maps {
namespace {

constexpr int Samples = 2;
// Nothing lies below all real ground, so the first surface over a pixel replaces it. Far marks the
// cells whose distance SpreadDistance has to find.
constexpr float Nothing = -1e5f, Far = 1e9f;
constexpr float Eaves = 40;  // how far a roof may reach beyond the outline of its floors

class PlanPainter {
 public:
  PlanPainter(const Plan& plan, const land::TileModel& model)
      : plan(plan),
        model(model),
        chart(plan.frame, plan.imageSide * Samples),
        heights(chart.width, chart.height, Nothing) {}

  // The order matters. Contours are drawn while the heights hold only ground and paving, so
  // objects get none. The water is laid before the objects, so that they do not count as shore and
  // what lies under the surface stays hidden. Cut walls must be in the heights before shadows and
  // outlines are taken from them.
  Raster Paint() {
    for (const land::TileCell& cell : model.cells) AddGround(cell.terrain), Add(cell.paving, {}, 1.25f);
    DrawContours();
    if (plan.town) Flood();
    for (const land::TileCell& cell : model.cells) {
      for (const land::TileObject& object : cell.objects) AddObject(object);
    }
    if (!plan.town) DrawCutWalls();
    CastShadows();
    DrawOutlines();
    plan.town ? DrawHarbourSigns() : VeilOtherPlaces();
    return chart.ToRaster(Samples);
  }

 private:
  /// x and y in pixels, z in the server's units.
  Vec3 OnChart(Vec3 local) const {
    // The model's x runs against the server's, so it is subtracted from the tile's western edge.
    // Its z becomes the server's y, and its height becomes z.
    const Vec3 units = local * land::UnitsInMetre;
    return {chart.ToPixel(model.tile.MinX() - units.x, model.tile.MinY() + units.z), units.y};
  }

  /// Distance from the plan's outline; 0 inside.
  float FromOutline(int x, int y) const {
    const auto [west, north, east, south] = plan.outline;
    const glm::dvec2 at = chart.ToServer(Vec2(x, y));
    // Clamping gives the nearest point of the rectangle. For Tower, a pixel at (82600, -114600) is
    // moved to x 82540 and so lies 60 units away.
    return float(glm::distance(at, glm::clamp(at, glm::dvec2(west, north), glm::dvec2(east, south))));
  }

  /// The ground is paler than in the game, so that what stands on it, and the markers, stand out.
  void AddGround(Shape terrain) {
    // The shape is taken by value, so the shared model keeps its colours. Only the first corner is
    // changed, because Add reads no other corner's colour.
    for (Facet& facet : terrain)
      facet.corners[0].color = glm::mix(facet.corners[0].color, Rgb(0xb9b184), plan.town * 0.16f);
    Add(terrain, {}, plan.town ? 1.1f : 0.85f);
  }

  void AddObject(const land::TileObject& object) {
    if (object.litter) return;
    for (const ScenePrimitive& primitive : object.mesh->primitives) {
      // Parts with any other finish are left off the map.
      if (primitive.finish.color == Finish::Color::Palette) Add(primitive.shape, object.pose, 1.2f);
    }
  }

  void Add(const Shape& shape, const Pose& pose, float brightness) {
    for (const Facet& facet : shape) {
      const auto corner = [&](int i) { return OnChart(pose(facet.corners[i].position)); };
      Fill(corner(0), corner(1), corner(2), facet.corners[0].color * brightness);
    }
  }

  // Fills one triangle, given in pixels with z in server units. Either winding works, since
  // everything is divided by the signed slope.z.
  void Fill(Vec3 a, Vec3 b, Vec3 c, Vec3 color) {
    const Vec3 slope = glm::cross(b - a, c - a);
    // slope.z is twice the area seen from above. Upright walls have almost none and would lead to
    // a division by zero.
    if (std::abs(slope.z) < 1e-4f) return;
    // Dividing by slope.z makes the normal point up, and dividing by unitsInPixel brings height
    // and distance to one unit. At 2 units to a pixel, a roof that rises 2 units per pixel
    // eastwards gets (-1, 0, 1) before normalizing.
    const Vec3 normal = glm::normalize(Vec3(Vec2(slope) / slope.z / chart.unitsInPixel, 1)),
               lit = color * LightOn(normal);
    // Grid sends positions outside to the nearest edge, so without these limits triangles beyond
    // the map would smear along its border. The width limits y too, which suits the square frames
    // in Plans.
    const glm::ivec2 low = glm::max(Vec2(glm::min(a, glm::min(b, c))), 0.0f);
    const glm::ivec2 high = glm::min(Vec2(glm::max(a, glm::max(b, c))), chart.width - 1.0f);
    for (int y = low.y; y <= high.y; ++y) {
      for (int x = low.x; x <= high.x; ++x) {
        const auto share = [&](Vec3 from, Vec3 to) {
          // The weight of the corner opposite this edge. With a (0, 0), b (4, 0), c (0, 4), pixel
          // (1, 1) is tested at (1.5, 1.5) and gets 0.25, 0.375 and 0.375.
          return ((to.x - from.x) * (y + 0.5f - from.y) - (to.y - from.y) * (x + 0.5f - from.x)) / slope.z;
        };
        const float ofA = share(b, c), ofB = share(c, a), ofC = 1 - ofA - ofB, z = ofA * a.z + ofB * b.z + ofC * c.z;
        // The small tolerance keeps pixels on a shared edge from being missed by both triangles.
        // Surfaces above maxZ are cut away only over the outline and its eaves; farther off,
        // buildings keep their roofs.
        if (std::min({ofA, ofB, ofC}) < -1e-4f || z <= heights(x, y) || (z > plan.maxZ && FromOutline(x, y) < Eaves))
          continue;
        heights(x, y) = z;
        chart(x, y) = lit;
      }
    }
  }

  void DrawContours() {
    constexpr float Interval = 60;
    // The 0.9 keeps level ground at a multiple of 60 from flickering between two bands: 0 and -0.1
    // both fall in band 0.
    const auto band = [&](int x, int y) { return std::floor((heights(x, y) + 0.9f) / Interval); };
    chart.ForEach([&](int x, int y, Vec3& color) {
      if (band(x, y) != band(x + 2, y) || band(x, y) != band(x, y + 2)) color *= 0.84f;
    });
  }

  void Flood() {
    constexpr float RippleSpacing = 62;
    Grid<float> fromShore(chart.width, chart.height);
    fromShore.ForEach([&](int x, int y, float& cell) { cell = heights(x, y) < sample::WaterLevel ? Far : 0; });
    SpreadDistance(fromShore);
    fromShore.ForEach([&](int x, int y, float distance) {
      if (distance == 0) return;
      // Within 4 pixels of the shore the water turns paler, up to half Linen at 1 pixel.
      chart(x, y) =
          glm::mix(WaterColor(distance, RippleSpacing / chart.unitsInPixel), Linen, 0.5f * Ease(4, 1, distance));
      // From here on the surface counts as the ground, so the sea bed gives no shadows or outlines
      // and objects below it fail the height test in Fill.
      heights(x, y) = sample::WaterLevel;
    });
  }

  /// The walls that reach through the ceiling of this floor.
  void DrawCutWalls() {
    for (const sample::Thing& thing : sample::Things()) {
      if (thing.kind != sample::ThingKind::Wall || !model.tile.Holds(thing.x, thing.y)) continue;
      // Lower walls were already painted whole by AddObject.
      if (thing.z + thing.height < plan.maxZ) continue;
      const sample::Footprint wall = sample::FootprintOf(thing);
      chart.ForEach([&](int x, int y, Vec3& color) {
        const glm::dvec2 at = chart.ToServer(Vec2(x, y));
        if (!wall.Covers(at.x, at.y, 0)) return;
        // Diagonal stripes, each 7 pixels wide along x: sums of x and y from 0 to 6 are light, 7
        // to 13 dark.
        color = Rgb((x + y) / 7 % 2 ? 0x4d4a45 : 0x615d55);
        heights(x, y) = plan.maxZ;
      });
    }
  }

  /// The light runs along the chart's diagonal, and higher than the game's sun, so that streets stay readable.
  void CastShadows() {
    const float fall = 2.6f * chart.unitsInPixel;
    Grid<float> skyline = heights, shade(chart.width, chart.height);
    skyline.ForEach([&](int x, int y, float& top) {
      // Each pixel takes over the skyline of its upper left neighbour, lowered by one step. This
      // works in place because ForEach visits that neighbour first. At 2 units to a pixel the fall
      // is 5.2, so a wall 52 units high shades the ground for nine diagonal steps.
      if (x > 0 && y > 0) top = std::max(top, skyline(x - 1, y - 1) - fall);
      shade(x, y) = Ease(1, 8, top - heights(x, y));
    });
    Blur(shade, 2);
    chart.ForEach(
        [&](int x, int y, Vec3& color) { color *= glm::mix(Vec3(1), Vec3(0.46f, 0.54f, 0.66f), shade(x, y)); });
  }

  void DrawOutlines() {
    const float step = 5 * chart.unitsInPixel;
    chart.ForEach([&](int x, int y, Vec3&) {
      const float lowest = std::min({heights(x - 1, y), heights(x + 1, y), heights(x, y - 1), heights(x, y + 1)});
      // Ink goes on the higher side of a drop. At 2 units to a pixel it begins at a drop of 10
      // units and is strongest from 30.
      chart.Wash(x, y, Ink, 0.75f * Ease(step, 3 * step, heights(x, y) - lowest));
    });
  }

  void DrawHarbourSigns() {
    const sample::Point berth = sample::places::FerryInTown;
    // Dashes of 18 pixels in every 40 run due south from the berth to the chart's lower edge.
    for (Vec2 at = chart.ToPixel(berth.x, berth.y); at.y < chart.height; at.y += 40)
      chart.Line(at, at + Vec2(0, 18), 4, Linen, 0.4f);
    chart.CompassRose(chart.ToPixel(80900, 151900), 170);
  }

  /// Darkens everything that does not belong to this floor.
  void VeilOtherPlaces() {
    const bool upstairs = plan.minZ > sample::places::SnowTower.z;
    chart.ForEach([&](int x, int y, Vec3& color) {
      // Upstairs, whatever lies below this floor or outside the outline is dimmed by at least 0.6.
      // Distance raises the veil towards 0.92: 260 units away it is 0.46 on the lower floor and
      // 0.76 upstairs.
      const float away = FromOutline(x, y), dusk = upstairs && (heights(x, y) < plan.minZ || away > 0) ? 0.6f : 0;
      color *= glm::mix(Vec3(1), Vec3(0.1f, 0.15f, 0.2f), Mix(dusk, 0.92f, Ease(0, 520, away)));
    });
  }

  // The plan and the model are only referred to and must outlive the painter. The chart must stay
  // declared before heights, which takes its size from it.
  const Plan& plan;
  const land::TileModel& model;
  Chart chart;
  Grid<float> heights;
};

}  // namespace

Raster PaintPlan(const Plan& plan, const land::TileModel& model) { return PlanPainter(plan, model).Paint(); }

}  // namespace modelling::maps
