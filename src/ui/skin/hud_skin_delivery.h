#pragma once

#include <optional>
#include <vector>

#include "content/release/side_release.h"
#include "ui/skin/hud_layout.h"

namespace orvessa {

struct HudSkinBundle {
  std::string target;
  DeliveredFile blob;
};
void Fields(auto& json, HudSkinBundle& bundle) {
  json("target", bundle.target);
  json("blob", bundle.blob);
}

struct HudSkinManifest {
  std::int32_t schemaVersion = 0, uiApi = 0;
  std::string version, engineVersion;
  DeliveredFile layout;
  std::optional<std::vector<HudSkinBundle>> bundles;
};
void Fields(auto& json, HudSkinManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("ui_api", manifest.uiApi);
  json("version", manifest.version);
  json("engine", manifest.engineVersion);
  json("layout", manifest.layout);
  json("bundles", manifest.bundles);
}

// Fetches the skin of the release "hud", without changing the interface.
struct HudSkinDelivery {
  static constexpr int ApiVersion = 1;
  static constexpr std::int64_t MaxBundleBytes = 8 << 20;

  struct Prepared {
    FilePath bundlePath;
    std::string source;
    std::shared_ptr<const HudLayout> layout;
  };

  // Returns nullopt when there is no release, or when its skin is not for this client.
  static Task<std::optional<Prepared>> Prepare(SideReleaseOptions release, std::string target,
                                               std::string engineVersion, CancelToken token);
  // Returns the bundle for this client, if there is one. Throws DataError for a malformed manifest.
  static std::optional<DeliveredFile> Validate(const HudSkinManifest& manifest, std::string_view target,
                                               std::string_view engineVersion);
  // True if the first two numbers of both versions are the same.
  static bool SameEngineStream(std::string_view a, std::string_view b);
  // Takes DeviceFacts::platform. Returns an empty text if no bundle can match.
  static std::string_view BundleTarget(std::string_view platform);
};

}  // namespace orvessa
