/*
 * Decides whether a game release can run on this client and whether a set of role releases is
 * exactly the one it names. GameReleaseIndex tests the decoded set against the capabilities and
 * then each role reference by itself; GameReleaseSnapshot binds each reference to a verified
 * envelope. The checks run in the constructors, so an object that exists has passed them and its
 * readers need not repeat them.
 */
#include "content/release/game_release_snapshot.h"

#include <algorithm>

#include "content/release/media_bank.h"
#include "content/release/plain_game_release.h"
#include "content/trust/release_names.h"
#include "runtime/format.h"

namespace orvessa {
namespace {

// The minimum version is bounded on both sides: the application must have reached it, and it must
// not precede the first version with the required renderer. A set with renderer ABI 3 and minimum
// version 33 is rejected, since that ABI starts at 34.
bool IsCompatible(const GameReleaseSet& set, const GameReleaseCapabilities& capabilities) {
  return set.schemaVersion == 1 && set.protocol == GameReleaseIndex::Protocol &&
         set.minApkVersionCode <= capabilities.ApplicationVersionCode() &&
         set.minApkVersionCode >= GameReleaseCapabilities::FirstVersionCodeOf(set.rendererAbi) &&
         capabilities.SupportsRendererABI(set.rendererAbi) && set.catalogAbi == capabilities.CatalogABI() &&
         set.textureEncoding == GameReleaseIndex::TextureEncoding && set.astcYFlip &&
         set.roles.size() >= GameReleaseSet::MinRoles && set.roles.size() <= GameReleaseSet::MaxRoles;
}

// A media bank also needs a release whose minimum version is at least 46, so older applications
// refuse the whole release. The path must equal the one derived from role, version and sequence,
// so a changed role cannot keep its old path.
bool IsImmutableReference(const GameReleaseRole& role, int minimumVersionCode) {
  const bool media = role.role == TextureMediaBank.role || role.role == AudioMediaBank.role;
  return IsChildRole(role.role) && IsHash(role.version) &&
         (!media || minimumVersionCode >= GameReleaseCapabilities::MediaBanksMinimumVersionCode) &&
         role.sequence != 0 && IsHash(role.manifestSha256) && IsHash(role.envelopeSha256) && role.envelopeBytes >= 1 &&
         role.envelopeBytes <= AssetEnvelopeJson::MaxEnvelopeBytes &&
         role.originPath == ScopePrefix(role.role, role.version, role.sequence);
}

}  // namespace

GameReleaseIndex::GameReleaseIndex(GameReleaseSet decoded, const GameReleaseCapabilities& capabilities)
    : set(std::move(decoded)) {
  Demand(IsCompatible(set, capabilities),
         "Game release schema, renderer, catalog or application compatibility rejected");
  for (const GameReleaseRole& role : set.roles) {
    // Find returns the first entry with the name, so a repeated role fails the comparison of
    // addresses. This works only because the loop takes references and not copies.
    Demand(IsImmutableReference(role, set.minApkVersionCode) && Find(role.role) == &role,
           "Invalid, repeated or mutable game role reference");
  }
  for (const std::string_view name : RequiredRoles) Demand(Contains(name), Concat("Required game role absent: ", name));
}

GameReleaseIndex GameReleaseIndex::Decode(ByteSpan manifest, const GameReleaseCapabilities& capabilities) {
  return {GameReleaseJson::Decode(PlainGameRelease::GameBytes(manifest)), capabilities};
}

const GameReleaseRole& GameReleaseIndex::Role(std::string_view name) const {
  const GameReleaseRole* role = Find(name);
  Demand(role, "Role absent from game release");
  return *role;
}

const GameReleaseRole* GameReleaseIndex::Find(std::string_view name) const {
  const auto found = std::ranges::find(set.roles, name, &GameReleaseRole::role);
  return found == set.roles.end() ? nullptr : &*found;
}

// Compares the manifest's hash, which stays the same when the envelope around it is encoded
// differently. The snapshot's constructor compares the envelope separately.
bool IsReleaseOf(const AcceptedAssetRelease& release, const GameReleaseRole& reference) {
  return release.Kind() == reference.role && release.Sequence() == reference.sequence &&
         release.ManifestHash() == reference.manifestSha256;
}

GameReleaseSnapshot::GameReleaseSnapshot(std::shared_ptr<const void> mark, AuthenticatedAssetRelease authenticated,
                                         GameReleaseIndex gameIndex, const RoleReleases& children,
                                         const RoleVersionDecoder& decodeRoleVersion)
    : owner(std::move(mark)), game(std::move(authenticated)), identity(game.Release()), index(std::move(gameIndex)) {
  if (!owner) throw NullArgumentError("owner");
  // Equal counts, together with finding each distinct name below, prove that there are no surplus
  // children.
  Demand(game.Release().Kind() == GameKind && decodeRoleVersion && children.size() == index.Roles().size(),
         "Authenticated game role set differs");
  for (const GameReleaseRole& reference : index.Roles()) {
    const std::string& name = reference.role;
    const auto found = children.find(name);
    // The version is read twice, by the general reader and by the role's own decoder, and both
    // must give the referenced one. The decoder also validates the manifest's format.
    Demand(found != children.end() && IsReleaseOf(found->second.Release(), reference) &&
               GameReleaseJson::RoleVersion(found->second.Release().ManifestBytes()) == reference.version &&
               decodeRoleVersion(name, found->second.Release().ManifestBytes()) == reference.version,
           "Role manifest/version/sequence differs from game release: " + name);
    const AuthenticatedAssetRelease& child = found->second;
    Demand(
        std::ssize(child.EnvelopeBytes()) == reference.envelopeBytes && child.FileSHA256() == reference.envelopeSha256,
        "Role wire envelope differs from game release: " + name);
    roles.emplace(name, GameRoleSnapshot(reference, child));
  }
}

const GameRoleSnapshot& GameReleaseSnapshot::Role(std::string_view name) const {
  const auto found = roles.find(name);
  // Throws for an absent role, so callers that look for an optional one ask Index().Contains
  // first.
  Demand(found != roles.end(), "Role absent from authenticated game snapshot");
  return found->second;
}

}  // namespace orvessa
