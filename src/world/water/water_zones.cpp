/*
 * Finds the water surface at a point or along a ray, using a table of axis-aligned boxes. Boxes
 * gives access to the table, which LoadBoxes reads; when that fails, the list is empty and both
 * queries simply find no water. The boxes are in server units, while points and results are in
 * metres.
 */
#include "world/water/water_zones.h"

#include "data/tables/built_in_table.h"
#include "runtime/log.h"
#include "runtime/process_wide.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

struct ZoneTable {
  int schemaVersion = 0;
  std::optional<std::vector<int>> boxes;
};
void Fields(auto& json, ZoneTable& table) {
  json("schema_version", table.schemaVersion);
  json("boxes", table.boxes);
}

std::vector<WaterZones::Box> LoadBoxes() {
  constexpr std::size_t Stride = 6;
  std::vector<WaterZones::Box> boxes;
  try {
    const std::optional<ZoneTable> table = ReadTable<ZoneTable>("Mobile/WaterZones");
    if (!table) {
      LogWarning("OVWater zone table missing");
      return {};
    }
    if (table->schemaVersion != 1 || !table->boxes || table->boxes->size() % Stride != 0) throw DataError("schema");
    for (const auto row : RowsOf<Stride>(*table->boxes))
      boxes.push_back({row[0], row[1], row[2], row[3], row[4], row[5]});
  } catch (const Error& error) {
    LogWarning("OVWater zone table invalid: ", error.Message());
  }
  return boxes;
}

struct Zones {
  LazyTable<std::vector<WaterZones::Box>> boxes{LoadBoxes};
};

// The scene's x axis is mirrored against the server's, and its z axis is the server's y. The edges
// count as inside.
bool LiesOver(Vec3 point, const WaterZones::Box& box) {
  const double x = point.x * -ServerUnitsInMetre, y = point.z * ServerUnitsInMetre;
  return x >= box.minX && x <= box.maxX && y >= box.minY && y <= box.maxY;
}

float SurfaceOf(const WaterZones::Box& box) { return float(box.maxZ) / ServerUnitsInMetre; }

}  // namespace

std::span<const WaterZones::Box> WaterZones::Boxes() { return ProcessWide<Zones>().boxes.Get(); }

std::optional<float> WaterZones::Surface(Vec3 point, float above) {
  constexpr double Tolerance = 0.5;
  const double z = point.y * ServerUnitsInMetre, allowed = above * ServerUnitsInMetre;
  std::optional<float> lowest;
  for (const Box& box : Boxes()) {
    // Where boxes lie above each other, the lowest matching surface wins. The half unit of
    // tolerance keeps a point on the surface from being lost to rounding.
    if (LiesOver(point, box) && z >= box.minZ && z <= box.maxZ + allowed + Tolerance)
      lowest = std::min(lowest.value_or(INFINITY), SurfaceOf(box));
  }
  return lowest;
}

std::optional<Vec3> WaterZones::Raycast(const Ray& ray, float maxDistance) {
  constexpr float LeastDescent = 0.0001f;
  // Written as a negation so that NaN is turned away too. Level rays would divide by almost zero
  // below.
  if (!(ray.direction.y < -LeastDescent)) return {};
  std::optional<Vec3> nearest;
  for (const Box& box : Boxes()) {
    // From 10 m above the water with a slope of -0.5, the distance is 20. An origin below the
    // surface gives a negative value and no hit.
    const float distance = (SurfaceOf(box) - ray.origin.y) / ray.direction.y;
    if (!(distance >= 0 && distance < maxDistance) || !LiesOver(ray.At(distance), box)) continue;
    nearest = ray.At(distance);
    // Shrinking the range means that a later box must be strictly nearer to replace this hit.
    maxDistance = distance;
  }
  return nearest;
}

}  // namespace orvessa
