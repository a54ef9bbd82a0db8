#pragma once

namespace orvessa {

// Release formats that this build of the client supports.
class GameReleaseCapabilities {
 public:
  static constexpr int SourceWorldABI = 2, GeometryOnlyABI = 3;
  static constexpr int MediaBanksMinimumVersionCode = 46;

  // Throws RangeError for an impossible combination.
  GameReleaseCapabilities(int applicationVersionCode, int rendererAbi, int catalogAbi,
                          bool sourceWorldRendererLinked = false, bool geometryOnlyRendererLinked = false);
  static GameReleaseCapabilities WithSourceWorldRenderer(int applicationVersionCode);
  static GameReleaseCapabilities WithGeometryOnlyRenderer(int applicationVersionCode);

  int ApplicationVersionCode() const { return applicationVersionCode; }
  int RendererABI() const { return rendererAbi; }
  static constexpr int CatalogABI() { return 1; }
  bool SupportsRendererABI(int requested) const { return requested >= 1 && requested <= rendererAbi; }

  // First version of the application with that renderer.
  static constexpr int FirstVersionCodeOf(int rendererAbi) {
    return rendererAbi == GeometryOnlyABI ? 34 : rendererAbi == SourceWorldABI ? 33 : 31;
  }

 private:
  int applicationVersionCode, rendererAbi;
};

}  // namespace orvessa
