#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "content/cache/delivered_file.h"

namespace orvessa {

struct MobileVisualBundle {
  std::string id, group;
  DeclaredFile file;
  std::int64_t residentBytes = 0;  // charged to its group's budget while the bundle is open
  std::optional<std::vector<std::string>> dependencies;
};

void Fields(auto& json, MobileVisualBundle& bundle) {
  json("id", bundle.id);
  Fields(json, bundle.file);
  json("group", bundle.group);
  json("resident_bytes", bundle.residentBytes);
  json("dependencies", bundle.dependencies);
}

struct MobileVisualAsset {
  std::string id, bundle, asset;
  int lod = 0;
  bool startup = false;
};

void Fields(auto& json, MobileVisualAsset& visual) {
  json("id", visual.id);
  json("bundle", visual.bundle);
  json("asset", visual.asset);
  json("lod", visual.lod);
  json("startup", visual.startup);
}

// The file mobile-visuals.json.
struct MobileVisualCatalog {
  int schemaVersion = 0;
  std::string platform, textureVariant, engineVersion;
  std::vector<MobileVisualBundle> bundles;
  std::vector<MobileVisualAsset> visuals;
};

void Fields(auto& json, MobileVisualCatalog& catalog) {
  json("schema_version", catalog.schemaVersion);
  json("platform", catalog.platform);
  json("texture_variant", catalog.textureVariant);
  json("engine_version", catalog.engineVersion);
  json("bundles", catalog.bundles);
  json("visuals", catalog.visuals);
}

// Maps each template to its bundle, and each bundle to those that it needs. Immutable; invalid catalogs are a
// DataError.
class MobileVisualIndex {
 public:
  static constexpr std::string_view AssetFolder = "assets/", AssetExtension = ".ovm";

  explicit MobileVisualIndex(MobileVisualCatalog catalog);

  // Returns null when there is no such template.
  const MobileVisualAsset* Find(const std::string& id, int lod = 0) const;
  const MobileVisualBundle& Bundle(const std::string& id) const;
  // BundleIDs and Closure list each bundle after those that it needs.
  const std::vector<std::string>& BundleIDs() const { return topological; }
  std::vector<std::string> Closure(const std::string& bundle) const;
  const std::vector<MobileVisualAsset>& Assets() const { return assets; }

  const std::string& Variant() const { return variant; }
  const std::string& EngineVersion() const { return engineVersion; }
  std::int64_t DownloadBytes() const { return downloadBytes; }

 private:
  void AddBundles(const std::vector<MobileVisualBundle>& all);
  void Order();
  void ListVisuals();

  std::string variant, engineVersion;
  std::int64_t downloadBytes = 0;
  std::map<std::string, MobileVisualBundle> bundles;
  std::vector<std::string> topological;
  std::vector<MobileVisualAsset> assets;
  std::map<std::pair<std::string, int>, std::size_t> places;
};

}  // namespace orvessa
