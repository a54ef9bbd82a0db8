#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "content/trust/asset_manifest_verifier.h"
#include "runtime/uri.h"
#include "settings/base.h"

namespace runtime {
class HttpTransport;
}

namespace engine {
class Font;
}

namespace orvessa {

// Source of signed releases: the folder that they come from, and the key that must have signed them.
struct ReleaseSource {
  Uri origin;
  AssetReleaseKey key;
};

// A folder that is shipped with the program, and the hash of its manifest. Empty: not configured.
struct PackagedFolder {
  std::string directory, sha256;
};

struct HostSettings {
  std::string packagedRoot;  // a folder, or one in the installation package
  std::string contentDirectory = "SampleContent", collisionDirectory = "CollisionContent";
  std::string modelJobId = "character-mfighter", regionJobId = "dunmar-22-22";

  std::shared_ptr<HttpTransport> network;  // null for the system's own
  std::optional<ReleaseSource> game;       // none: local content mode
  int gameApplicationVersionCode = 31;
  std::optional<ReleaseSource> models, world, collision;
  bool contentOfflineCache = false;
  std::optional<ReleaseSource> material, ui, catalog;

  std::optional<ReleaseSource> astcProfile;
  std::string astcProfileJob = "dunmar-astc-profile";
  bool astcProfileYFlip = false;
  bool contentUsesASTC = false, contentASTCYFlip = false;

  std::shared_ptr<const Font> interfaceFont;  // null for the program's own

  std::string additionalModelDirectory, modelBankDirectory;
  PackagedFolder characterModels, armorModels, modelCatalog, armorBindings, animationBank, worldNPCs;
  PackagedFolder nativeNPC, legacyNPC;
};

// Configuration of the content host's sources. It must be complete before the host starts. Invalid settings throw and
// change nothing; a later call replaces an earlier one.
class HostConfiguration {
 public:
  explicit HostConfiguration(std::string packagedRoot) { settings.packagedRoot = std::move(packagedRoot); }

  void ConfigurePackagedRoot(std::string root);
  void ConfigureNetwork(std::shared_ptr<HttpTransport> network);
  void ConfigureGameDelivery(const Uri& origin, const AssetReleaseKey& pinnedKey, int apkVersionCode);
  void ConfigureMaterialDelivery(const Uri& origin, const AssetReleaseKey& pinnedKey);
  void ConfigureUIDelivery(const Uri& origin, const AssetReleaseKey& pinnedKey);
  void ConfigureCatalogDelivery(const Uri& origin, const AssetReleaseKey& pinnedKey);
  void ConfigureContentDelivery(const std::optional<Uri>& modelsOrigin, const std::optional<Uri>& worldOrigin,
                                const AssetReleaseKey& pinnedKey, bool offline,
                                const std::optional<Uri>& collisionOrigin = {});
  void ConfigureASTCProfile(const Uri& origin, const AssetReleaseKey& pinnedKey, std::string jobID, bool yFlip);
  void ConfigureContentASTC(bool yFlip);
  // May be called at any time; the interface uses the font that is set when the client is built.
  void ConfigureFont(std::shared_ptr<const Font> font) { settings.interfaceFont = std::move(font); }

  // Each folder has one fixed name; a hash is 64 lower-case hexadecimal digits.
  void ConfigureLegacyNPC(std::string_view hash);
  void ConfigureNativeNPC(std::string_view hash);
  void ConfigureAnimationBank(std::string_view directory, std::string_view hash);
  void ConfigureAdditionalModels(std::string_view directory);
  void ConfigureCharacterModels(std::string_view directory, std::string_view hash);
  void ConfigureArmorModels(std::string_view directory, std::string_view hash);
  void ConfigureModelCatalog(std::string_view catalogDirectory, std::string_view bankDirectory, std::string_view hash);
  void ConfigureArmorBindings(std::string_view directory, std::string_view hash);
  void ConfigureWorldNPCs(std::string_view directory, std::string_view hash);

  const HostSettings& Settings() const { return settings; }

 private:
  friend class ContentHost;

  void RequireNotStarted(std::string_view what) const;
  ReleaseSource InspectionSource(std::string_view what, const Uri& origin, const AssetReleaseKey& key) const;
  PackagedFolder Folder(std::string_view directory, std::string_view fixedName, std::string_view hash,
                        const char* refusal) const;

  HostSettings settings;
  bool started = false;
};

}  // namespace orvessa
