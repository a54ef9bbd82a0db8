#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "content/release/game_release_snapshot.h"
#include "content/trust/asset_manifest_verifier.h"
#include "runtime/files.h"
#include "runtime/semaphore.h"

namespace orvessa {

// Keeps the game release in use and the one being prepared. Each is a folder of envelopes, named by a small pointer
// file that is replaced in one step: a release is switched to as a whole, and only after all of it has been read back
// and verified.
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

  // Both give the snapshot as it was read back from the disk.
  Task<GameSnapshot> SaveCandidate(GameSnapshot snapshot, CancelToken token);
  // Only the snapshot that is the candidate at this moment becomes active.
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
