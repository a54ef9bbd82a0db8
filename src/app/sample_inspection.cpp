/*
 * Sets up a host to fetch the sample game's content straight from the sandbox. It reads the built
 * release file, takes the list of roles from it and passes origins and one current key to the
 * host's deliveries. Models, world and collision have origins of their own, while the others use
 * the sandbox's origin.
 */
#include "app/sample_inspection.h"

#include <algorithm>

#include "content/trust/game_release_json.h"
#include "content/trust/signed_asset_envelope.h"
#include "host/host_configuration.h"
#include "protocol/deployment.h"
#include "runtime/base64.h"
#include "sandbox/sandbox_content.h"

namespace orvessa {
namespace {

// Returns the origin of a role, which is a folder of its own.
Uri OriginOf(const std::vector<GameReleaseRole>& roles, std::string_view name) {
  const auto role = std::ranges::find(roles, name, &GameReleaseRole::role);
  if (role == roles.end()) throw KeyNotFoundError(Concat("The sample game has no role ", name));
  return SandboxContent::Origin().Resolve(role->originPath).value();
}

}  // namespace

void InspectSampleGame(HostConfiguration& host) {
  const Bytes release = ReadFile(SandboxContent::BuiltTree() / "game.release.json", Mebibyte);
  // The roles are wrapped twice: the file is an envelope, whose Base64 text holds the release as
  // JSON.
  const std::vector<GameReleaseRole> roles =
      GameReleaseJson::Decode(FromBase64(AssetEnvelopeJson::Decode(release).manifestBase64)).roles;
  // Every delivery below gets this same key.
  const AssetReleaseKey key = EquipmentReleaseKeyRotation::Deployed().current;
  host.ConfigureUIDelivery(SandboxContent::Origin(), key);
  host.ConfigureCatalogDelivery(SandboxContent::Origin(), key);
  host.ConfigureMaterialDelivery(SandboxContent::Origin(), key);
  host.ConfigureContentDelivery(OriginOf(roles, "models"), OriginOf(roles, "world"), key, false,
                                OriginOf(roles, "collision"));
  host.ConfigureContentASTC(true);
  host.ConfigureASTCProfile(SandboxContent::Origin(), key, host.Settings().astcProfileJob, true);
}

}  // namespace orvessa
