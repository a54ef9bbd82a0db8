/*
 * Decodes a region's index and answers questions about its box. GetSourceBounds decides which
 * declared box counts and checks it against the others; DecodeRegion and ContainsEngineXZ both go
 * through it, so inconsistent bounds raise an error instead of giving a position.
 */
#include "world/regions/region_bounds.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "content/trust/game_release_json.h"
#include "protocol/localization.h"
#include "runtime/demand.h"
#include "runtime/json.h"

namespace orvessa {
namespace {

constexpr double LargestFloat = std::numeric_limits<float>::max();
constexpr double NearestInspection = 4, InspectionPerExtent = 1.6, FarthestInspection = LargestFloat / 4;

const RegionTerrainBounds& Validated(const std::optional<RegionTerrainBounds>& box) {
  Demand(box.has_value(), "No real source bounds in region metadata");
  // Called for its errors: it validates the box and refuses one too large for the camera.
  box->GetInspectionDistance();
  int spanned = 0;
  for (int axis = 0; axis < 3; ++axis) spanned += box->max[axis] > box->min[axis];
  // Flat ground of 100 x 0 x 100 passes; a line or a point does not.
  Demand(spanned >= 2, "Source region bounds have no surface extent");
  return *box;
}

}  // namespace

void RegionTerrainBounds::Validate() const {
  if (min.size() != 3 || max.size() != 3) throw DataError(L::T("Некорректные границы ландшафта региона"));
  // Written as a negation so that NaN, for which every comparison is false, is refused too. The
  // limits keep later conversions to float finite.
  for (int axis = 0; axis < 3; ++axis)
    if (!(-LargestFloat <= min[axis] && min[axis] <= max[axis] && max[axis] <= LargestFloat))
      throw DataError(L::T("Некорректные координаты ландшафта региона"));
}

Vec3 RegionTerrainBounds::GetEngineCenter() const {
  Validate();
  const auto middle = [&](int axis) { return float(min[axis] * 0.5 + max[axis] * 0.5); };
  // A source box from x = 10 to 30 has its centre at -20 in the engine.
  return {-middle(0), middle(1), middle(2)};
}

float RegionTerrainBounds::GetInspectionDistance() const {
  Validate();
  const double extent = std::max({max[0] - min[0], max[1] - min[1], max[2] - min[2]});
  // An extent of 100 m gives 160 m; one of 2 m would give 3.2 and is raised to 4.
  const double distance = std::max(NearestInspection, InspectionPerExtent * extent);
  if (distance > FarthestInspection) throw DataError(L::T("Ландшафт превышает диапазон камеры"));
  return float(distance);
}

const RegionTerrainBounds& RegionSourceBounds::GetSourceBounds() const {
  Demand(schemaVersion == 1, "Unsupported region bounds schema");
  const bool onlyTerrain =
      !geometryBounds && !cameraBounds && cameraBoundsSource.empty() && boundsCoordinateSystem.empty();
  // A terrain box alone is enough. Once one of the other four fields is present, the coordinate
  // system, geometry, camera and camera source are required.
  if (onlyTerrain) return Validated(terrainBounds);

  Demand(boundsCoordinateSystem == GlobalMetres, "Region bounds coordinate system differs from geometry");
  const RegionTerrainBounds& geometry = Validated(geometryBounds);
  const RegionTerrainBounds& camera = Validated(cameraBounds);
  const RegionTerrainBounds& source = terrainBounds ? Validated(terrainBounds) : geometry;
  // The camera's box must be an exact copy of the box that its source names.
  Demand(cameraBoundsSource == (terrainBounds ? "terrain" : "geometry") && camera == source,
         "Camera bounds do not match their exact source");
  return source;
}

bool RegionSourceBounds::ContainsEngineXZ(double x, double z) const {
  if (!std::isfinite(x) || !std::isfinite(z)) throw RangeError("A finite position is required", "x");
  const RegionTerrainBounds& box = GetSourceBounds();
  // The mirrored x turns the half-open range round: source 0 to 100 holds engine positions from 0
  // down to, but without, -100.
  return box.min[0] <= -x && -x < box.max[0] && box.min[2] <= z && z < box.max[2];
}

Region DecodeRegion(std::string_view text) {
  if (text.empty()) throw DataError(L::T("Индекс региона не содержит исходных границ"));
  // Called only for its errors: with repeated or look-alike members two readers could see different bounds.
  GameReleaseJson::ReadOptionalRootObjects(AsBytes(text), {"terrain_bounds", "geometry_bounds", "camera_bounds"});
  Region region = FromJson<Region>(text);
  region.GetSourceBounds();
  return region;
}

}  // namespace orvessa
