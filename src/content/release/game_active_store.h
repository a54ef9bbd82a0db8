#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "content/release/game_release_snapshot.h"
#include "content/trust/asset_manifest_verifier.h"
#include "runtime/files.h"
#include "runtime/semaphore.h"

namespace orvessa {

// Stores the game release in use and the one being prepared. Each is a folder of envelopes, which a small pointer file
// names. The pointer is replaced in one step, and only after the whole release has been read back and verified.
class GameActiveStore final : public WorkerTasks {
 public:
  GameActiveStore(const FilePath& privateRoot, AssetReleaseKey pinnedKey, GameReleaseCapabilities capabilities,
                  RoleVersionDecoder decodeRoleVersion);

  // Null when there is no such pointer.
  Task<GameSnapshot> Active(CancelToken token);
  Task<GameSnapshot> Candidate(CancelToken token);

  // Checks the roles against the game release, and so blocks.
  GameSnapshot Snapshot(AuthenticatedAssetRelease game, GameReleaseIndex index, const RoleReleases& roles) const;
  bool Owns(const GameSnapshot& snapshot) const { return snapshot && snapshot->Owner() == mark; }

  // SaveCandidate and CommitCandidate return the snapshot as read back from the disk.
  Task<GameSnapshot> SaveCandidate(GameSnapshot snapshot, CancelToken token);
  // Activates the snapshot, which must be the current candidate.
  Task<GameSnapshot> CommitCandidate(GameSnapshot snapshot, CancelToken token);

 private:
  Task<GameSnapshot> Follow(const char* pointer, CancelToken token);
  std::optional<GameSnapshotIdentity> Pointer(const char* name) const;
  // Reads the snapshot back, then lets the pointer name it.
  GameSnapshot PointTo(const char* name, const GameSnapshotIdentity& identity, const CancelToken& token);
  FilePath FolderOf(const GameSnapshotIdentity& identity) const;
  GameSnapshot ReadSnapshot(const GameSnapshotIdentity& identity, const CancelToken& token) const;

  const FilePath root;
  const AssetReleaseKey key;
  const AssetManifestVerifier verifier;
  const GameReleaseCapabilities capabilities;
  const RoleVersionDecoder decodeRoleVersion;
  const std::shared_ptr<const void> mark = std::make_shared<char>();
  Semaphore gate{1};
  GameSnapshot lastRead;
};

}  // namespace orvessa
