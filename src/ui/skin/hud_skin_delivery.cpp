/*
 * Turns an opened release into a file path, a source name and a parsed layout from which a skin
 * can be made. Prepare reads the manifest first and lets Validate pick the bundle, so nothing more
 * is requested for a client that the release does not suit. A malformed manifest is an error,
 * while a sound one for another client is an ordinary empty result.
 */
#include "ui/skin/hud_skin_delivery.h"

#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/json.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::size_t MostBundles = 8;

// Cuts a version before its second dot: "6.1.4" gives "6.1". With fewer dots the whole text
// remains, so "6.1" still matches "6.1.4", but "6" does not.
std::string_view StreamOf(std::string_view version) {
  const std::size_t first = version.find('.');
  return first == std::string_view::npos ? version : version.substr(0, version.find('.', first + 1));
}

}  // namespace

Task<std::optional<HudSkinDelivery::Prepared>> HudSkinDelivery::Prepare(SideReleaseOptions options, std::string target,
                                                                        std::string engineVersion, CancelToken token) {
  const std::shared_ptr<SideRelease> release = co_await SideRelease::Open(std::move(options), token);
  if (!release) co_return std::nullopt;
  const auto manifest = FromJson<HudSkinManifest>(DecodeUtf8(release->Manifest()));
  const std::optional<DeliveredFile> bundle = Validate(manifest, target, engineVersion);
  if (!bundle) co_return std::nullopt;
  const Bytes layout = co_await release->Read(manifest.layout, token);
  const FilePath file = co_await release->Fetch(*bundle, token);
  co_return Prepared{file, release->Source(), HudLayout::Parse(DecodeUtf8(layout))};
}

std::optional<DeliveredFile> HudSkinDelivery::Validate(const HudSkinManifest& manifest, std::string_view target,
                                                       std::string_view engineVersion) {
  Demand(manifest.schemaVersion == 1 && IsHash(manifest.version) && manifest.bundles &&
             manifest.bundles->size() <= MostBundles,
         "Invalid HUD skin manifest");
  ValidateBlob(manifest.layout);
  Demand(manifest.layout.bytes <= HudLayout::LongestText, "HUD layout exceeds limit");
  std::optional<DeliveredFile> chosen;
  // The loop goes on after a match, so one bad entry for another target still rejects the whole
  // manifest. If a target occurs twice, the last entry wins.
  for (const HudSkinBundle& bundle : *manifest.bundles) {
    Demand(!bundle.target.empty(), "Invalid HUD bundle target");
    ValidateBlob(bundle.blob);
    Demand(bundle.blob.bytes <= MaxBundleBytes, "HUD bundle exceeds limit");
    if (bundle.target == target) chosen = bundle.blob;
  }
  // The bundle names its engine, too, and is refused if that is another one.
  const bool suitsEngine = manifest.engineVersion.empty() || SameEngineStream(manifest.engineVersion, engineVersion);
  // An empty engine version in the manifest places no demand on the client. It is tested
  // separately because SameEngineStream refuses empty texts.
  return manifest.uiApi == ApiVersion && suitsEngine ? chosen : std::nullopt;
}

bool HudSkinDelivery::SameEngineStream(std::string_view a, std::string_view b) {
  return !a.empty() && !b.empty() && StreamOf(a) == StreamOf(b);
}

std::string_view HudSkinDelivery::BundleTarget(std::string_view platform) {
  constexpr std::pair<std::string_view, std::string_view> Targets[] = {{"Android", "Android"},
                                                                       {"Linux", "StandaloneLinux64"},
                                                                       {"Windows", "StandaloneWindows64"},
                                                                       {"Mac", "StandaloneOSX"}};
  for (const auto& [system, target] : Targets) {
    // Only the beginning has to match, so a platform text may go on with further details after the
    // system's name.
    if (platform.starts_with(system)) return target;
  }
  return {};
}

}  // namespace orvessa
