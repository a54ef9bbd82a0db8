/*
 * Rejects capabilities that the linked renderers or the application version cannot back, so later
 * compatibility checks can simply compare numbers.
 */
#include "content/release/game_release_capabilities.h"

#include "measure/base.h"
#include "runtime/errors.h"

namespace orvessa {

GameReleaseCapabilities::GameReleaseCapabilities(int applicationVersionCode, int rendererAbi, int catalogAbi,
                                                 bool sourceWorldRendererLinked, bool geometryOnlyRendererLinked)
    : applicationVersionCode(applicationVersionCode), rendererAbi(rendererAbi) {
  // Highest ABI that the linked renderers allow. Geometry-only counts only together with
  // source-world: false and true still give 1. With both linked, ABI 3 passes the limit, but
  // version 33 fails because that ABI starts at 34.
  const int linked = !sourceWorldRendererLinked ? 1 : geometryOnlyRendererLinked ? GeometryOnlyABI : SourceWorldABI;
  if (rendererAbi < 1 || rendererAbi > linked || applicationVersionCode < FirstVersionCodeOf(rendererAbi) ||
      catalogAbi != CatalogABI()) {
    throw RangeError("Unsupported game release capabilities");
  }
}

GameReleaseCapabilities GameReleaseCapabilities::WithSourceWorldRenderer(int applicationVersionCode) {
  return {applicationVersionCode, SourceWorldABI, CatalogABI(), true};
}

GameReleaseCapabilities GameReleaseCapabilities::WithGeometryOnlyRenderer(int applicationVersionCode) {
  return {applicationVersionCode, GeometryOnlyABI, CatalogABI(), true, true};
}

}  // namespace orvessa
