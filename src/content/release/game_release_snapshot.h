#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "content/release/game_release_capabilities.h"
#include "content/trust/game_release_json.h"
#include "content/trust/game_snapshot_identity.h"
#include "runtime/collections.h"

namespace orvessa {

// A game release that this build can run, with checked references to its roles. Immutable.
class GameReleaseIndex {
 public:
  static constexpr std::string_view Protocol = "quorrel-main520", TextureEncoding = "ASTC";

  // Roles that every game release must have.
  static constexpr std::array<std::string_view, 4> RequiredRoles = {"world", "models", "catalog", "ui"};

  GameReleaseIndex(GameReleaseSet set, const GameReleaseCapabilities& capabilities);
  // Reads the verified manifest of a game release, in the plain form or not.
  static GameReleaseIndex Decode(ByteSpan manifest, const GameReleaseCapabilities& capabilities);

  const std::vector<GameReleaseRole>& Roles() const { return set.roles; }
  const GameReleaseRole& Role(std::string_view name) const;
  bool Contains(std::string_view name) const { return Find(name) != nullptr; }
  int MinimumApplicationVersionCode() const { return set.minApkVersionCode; }
  int RendererABI() const { return set.rendererAbi; }

 private:
  const GameReleaseRole* Find(std::string_view name) const;

  GameReleaseSet set;
};

class GameRoleSnapshot {
 public:
  GameRoleSnapshot(GameReleaseRole reference, AuthenticatedAssetRelease authenticated)
      : reference(std::move(reference)), authenticated(std::move(authenticated)) {}

  const GameReleaseRole& Reference() const { return reference; }
  const AuthenticatedAssetRelease& Authenticated() const { return authenticated; }
  const AcceptedAssetRelease& Release() const { return authenticated.Release(); }
  const std::string& ScopePrefix() const { return reference.originPath; }

 private:
  GameReleaseRole reference;
  AuthenticatedAssetRelease authenticated;
};

// Validates a role's manifest by the rules of its own format, and gives the version that it declares. For any thread.
using RoleVersionDecoder = std::function<std::string(const std::string& role, ByteSpan manifest)>;
using RoleReleases = std::map<std::string, AuthenticatedAssetRelease, std::less<>>;

// Whether a verified release is the one that a game release names.
bool IsReleaseOf(const AcceptedAssetRelease& release, const GameReleaseRole& reference);

// A verified game release together with exactly the role releases that it names. Immutable.
class GameReleaseSnapshot {
 public:
  // `owner` is the mark by which a store knows its own snapshots.
  GameReleaseSnapshot(std::shared_ptr<const void> owner, AuthenticatedAssetRelease game, GameReleaseIndex index,
                      const RoleReleases& children, const RoleVersionDecoder& decodeRoleVersion);

  const std::shared_ptr<const void>& Owner() const { return owner; }
  const AuthenticatedAssetRelease& Authenticated() const { return game; }
  const GameSnapshotIdentity& Identity() const { return identity; }
  const GameReleaseIndex& Index() const { return index; }
  const GameRoleSnapshot& Role(std::string_view name) const;

 private:
  std::shared_ptr<const void> owner;
  AuthenticatedAssetRelease game;
  GameSnapshotIdentity identity;
  GameReleaseIndex index;
  std::map<std::string, GameRoleSnapshot, std::less<>> roles;
};

using GameSnapshot = Snapshot<GameReleaseSnapshot>;

}  // namespace orvessa
