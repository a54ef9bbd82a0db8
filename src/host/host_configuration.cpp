/*
 * Checks the settings for content sources and packaged folders and stores them for the host. Each
 * method does its checks before the first assignment, which is how a refused call leaves the
 * former values in place. Signed sources go through CheckedSource, directly or by way of
 * InspectionSource, except in ConfigureContentDelivery, which checks three origins against one
 * key. Most packaged folders go through Folder.
 */
#include "host/host_configuration.h"

#include "content/release/game_release_capabilities.h"
#include "content/transfer/asset_transport_policy.h"
#include "content/trust/sha256_digest.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

// The refusal is a parameter, so its text is built even when the condition holds.
void RequireArgument(bool holds, std::string refusal) {
  if (!holds) throw ArgumentError(std::move(refusal));
}

// Throws for a malformed or weak key.
void CheckKey(const AssetReleaseKey& key) { const AssetManifestVerifier verifier(key); }

// The origin is checked before the key: a bad origin gives the caller's refusal, a bad key the
// error of the verifier.
ReleaseSource CheckedSource(const Uri& origin, const AssetReleaseKey& key, std::string refusal) {
  RequireArgument(AssetTransportPolicy::IsContentDirectory(origin), std::move(refusal));
  CheckKey(key);
  return {origin, key};
}

}  // namespace

// Throws InvalidOperationError, while the methods that test `started` through RequireArgument
// throw ArgumentError for a late call. `what` completes the sentence: "the network" gives
// "Configure the network before gallery startup".
void HostConfiguration::RequireNotStarted(std::string_view what) const {
  if (started) throw InvalidOperationError(Concat("Configure ", what, " before gallery startup"));
}

// `what` serves both messages: "UI" gives "Configure UI delivery before gallery startup" for a
// late call and "Invalid UI HTTPS origin" for a bad origin.
ReleaseSource HostConfiguration::InspectionSource(std::string_view what, const Uri& origin,
                                                  const AssetReleaseKey& key) const {
  RequireNotStarted(Concat(what, " delivery"));
  return CheckedSource(origin, key, Concat("Invalid ", what, " HTTPS origin"));
}

// A late call, a wrong name and a malformed hash all give the same refusal, so the message does
// not tell which of them it was.
PackagedFolder HostConfiguration::Folder(std::string_view directory, std::string_view fixedName, std::string_view hash,
                                         const char* refusal) const {
  RequireArgument(!started && directory == fixedName && IsHash(hash), refusal);
  return {std::string(directory), std::string(hash)};
}

void HostConfiguration::ConfigurePackagedRoot(std::string root) {
  RequireNotStarted("the packaged folder");
  settings.packagedRoot = std::move(root);
}

void HostConfiguration::ConfigureNetwork(std::shared_ptr<HttpTransport> network) {
  RequireNotStarted("the network");
  settings.network = std::move(network);
}

void HostConfiguration::ConfigureGameDelivery(const Uri& origin, const AssetReleaseKey& pinnedKey, int apkVersionCode) {
  constexpr const char* Refusal = "Configure an HTTPS game content directory before gallery startup";
  // A late call is an ArgumentError here, with the same text as a bad origin.
  RequireArgument(!started, Refusal);
  ReleaseSource source = CheckedSource(origin, pinnedKey, Refusal);
  // Never read: it is constructed for the checks of its constructor. It has to stay above the
  // assignments, so that a throw leaves the earlier delivery whole.
  const GameReleaseCapabilities accepted(apkVersionCode, 1, GameReleaseCapabilities::CatalogABI());
  settings.game = std::move(source);
  settings.gameApplicationVersionCode = apkVersionCode;
}

void HostConfiguration::ConfigureMaterialDelivery(const Uri& origin, const AssetReleaseKey& pinnedKey) {
  settings.material = InspectionSource("material", origin, pinnedKey);
}

void HostConfiguration::ConfigureUIDelivery(const Uri& origin, const AssetReleaseKey& pinnedKey) {
  settings.ui = InspectionSource("UI", origin, pinnedKey);
}

void HostConfiguration::ConfigureCatalogDelivery(const Uri& origin, const AssetReleaseKey& pinnedKey) {
  settings.catalog = InspectionSource("catalog", origin, pinnedKey);
}

// Replaces all three sources together. An origin that is not given clears its source: a call with
// only `worldOrigin` removes models and collision set by an earlier call.
void HostConfiguration::ConfigureContentDelivery(const std::optional<Uri>& modelsOrigin,
                                                 const std::optional<Uri>& worldOrigin,
                                                 const AssetReleaseKey& pinnedKey, bool offline,
                                                 const std::optional<Uri>& collisionOrigin) {
  RequireNotStarted("3D delivery");
  const auto sourceOf = [&](const std::optional<Uri>& origin) -> std::optional<ReleaseSource> {
    if (!origin) return std::nullopt;
    RequireArgument(AssetTransportPolicy::IsContentDirectory(*origin), "Invalid 3D HTTPS origin");
    return ReleaseSource{*origin, pinnedKey};
  };
  // Held in locals first, because the second or third origin may still be refused. Writing
  // straight to the settings would then leave a mix of old and new sources.
  const auto models = sourceOf(modelsOrigin), world = sourceOf(worldOrigin), collision = sourceOf(collisionOrigin);
  // Checked once for the three sources, and also when no origin is given.
  CheckKey(pinnedKey);
  settings.models = models;
  settings.world = world;
  settings.collision = collision;
  settings.contentOfflineCache = offline;
}

void HostConfiguration::ConfigureASTCProfile(const Uri& origin, const AssetReleaseKey& pinnedKey, std::string jobID,
                                             bool yFlip) {
  constexpr const char* Refusal = "Invalid ASTC profile configuration";
  RequireNotStarted("ASTC profile");
  RequireArgument(!jobID.empty(), Refusal);
  // The last step that can refuse; the job and the flip change only together with the source.
  settings.astcProfile = CheckedSource(origin, pinnedKey, Refusal);
  settings.astcProfileJob = std::move(jobID);
  settings.astcProfileYFlip = yFlip;
}

void HostConfiguration::ConfigureContentASTC(bool yFlip) {
  RequireNotStarted("ASTC content");
  // Nothing in this class sets this back to false; a later call can change only the flip.
  settings.contentUsesASTC = true;
  settings.contentASTCYFlip = yFlip;
}

void HostConfiguration::ConfigureLegacyNPC(std::string_view hash) {
  // The name is compared with itself, so only a late call or a malformed hash can be refused. The
  // native NPC folder below works the same way.
  settings.legacyNPC = Folder("LegacyNPC", "LegacyNPC", hash, "Configure legacy preview before startup");
}

void HostConfiguration::ConfigureNativeNPC(std::string_view hash) {
  settings.nativeNPC = Folder("NativeNPC", "NativeNPC", hash, "Configure packaged NPC manifest before startup");
}

void HostConfiguration::ConfigureAnimationBank(std::string_view directory, std::string_view hash) {
  settings.animationBank =
      Folder(directory, "AnimationBank", hash, "Configure the packaged animation bank before startup");
}

void HostConfiguration::ConfigureAdditionalModels(std::string_view directory) {
  // There is no hash for this folder, so Folder cannot be used and only the name is kept.
  RequireArgument(!started && directory == "AdditionalModels", "Configure packaged additional models before startup");
  settings.additionalModelDirectory = directory;
}

void HostConfiguration::ConfigureCharacterModels(std::string_view directory, std::string_view hash) {
  settings.characterModels = Folder(directory, "CharacterModels", hash, "Configure character content before startup");
}

void HostConfiguration::ConfigureArmorModels(std::string_view directory, std::string_view hash) {
  settings.armorModels = Folder(directory, "ArmorModels", hash, "Configure armor content before startup");
}

// Both names and the hash are checked before anything is stored, so a refused catalog keeps the
// armor models that were configured before. The order of calls matters: ConfigureArmorModels after
// this one fills `armorModels` again and leaves the catalog set.
void HostConfiguration::ConfigureModelCatalog(std::string_view catalogDirectory, std::string_view bankDirectory,
                                              std::string_view hash) {
  constexpr const char* Refusal = "Configure packaged model bank before startup";
  RequireArgument(bankDirectory == "ArmorBank", Refusal);
  settings.modelCatalog = Folder(catalogDirectory, "ArmorBankCatalog", hash, Refusal);
  settings.modelBankDirectory = bankDirectory;
  settings.armorModels = {};  // the catalog takes their place
}

void HostConfiguration::ConfigureArmorBindings(std::string_view directory, std::string_view hash) {
  settings.armorBindings = Folder(directory, "ArmorBindings", hash, "Configure armor bindings before startup");
}

void HostConfiguration::ConfigureWorldNPCs(std::string_view directory, std::string_view hash) {
  // The folder name is the singular "WorldNPC", and the comparison is exact, including case.
  settings.worldNPCs = Folder(directory, "WorldNPC", hash, "Configure world NPC content before startup");
}

}  // namespace orvessa
