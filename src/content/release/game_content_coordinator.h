#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "content/archives/channel_archives.h"
#include "content/game_update_progress.h"
#include "content/release/game_active_store.h"
#include "content/transfer/release_fetcher.h"

namespace orvessa {

// Owns the game releases of one pinned key on one origin: it checks for the newest, verifies it with all its roles,
// saves it as the candidate and activates it. Checks and activations run one at a time. For any thread.
class GameContentCoordinator final : public WorkerTasks {
 public:
  using Preparation = std::function<Task<>(GameSnapshot candidate, CancelToken, GameProgressSink)>;

  // `privateStateRoot` is the result of StateDirectoryForOrigin.
  GameContentCoordinator(std::shared_ptr<AssetBlobDownloader> downloader, const FilePath& privateStateRoot,
                         const AssetReleaseKey& pinnedKey, GameReleaseCapabilities capabilities,
                         RoleVersionDecoder decodeRoleVersion);

  // Returns the state folder for an origin. Each origin has its own sequences and therefore its own folder; the origins
  // of the deployment share the root.
  static FilePath StateDirectoryForOrigin(const FilePath& privateStateRoot, const Uri& configuredOrigin);

  // Returns null when there is no active release.
  Task<GameSnapshot> Active(CancelToken token);
  // Like Active, but also returns null for a damaged or missing release, so that it is replaced instead of blocking all
  // later updates.
  Task<GameSnapshot> UsableActive(CancelToken token);
  // Returns the candidate unless a newer game release has been seen.
  Task<GameSnapshot> Candidate(CancelToken token);
  // Returns whether the candidate is active and has a receipt: for the complete installation or, with IsStartupReady,
  // at least for the start.
  Task<bool> IsInstalled(GameSnapshot candidate, std::string locale, CancelToken token);
  Task<bool> IsStartupReady(GameSnapshot candidate, std::string locale, CancelToken token);

  // Returns the origin's game release, and saves it as the candidate unless it is already known.
  Task<GameSnapshot> CheckForUpdate(CancelToken token, GameProgressSink progress = {});
  // `prepare` starts on the main thread when this was called there. When it fails, the candidate stays the candidate.
  Task<GameSnapshot> PrepareAndActivate(GameSnapshot candidate, Preparation prepare, CancelToken token,
                                        GameProgressSink progress = {});

  // Cancels running work without waiting for it.
  void Dispose();
  void ThrowIfDisposed() const;
  CancelToken Lifetime() const { return lifetime.Token(); }

  bool Owns(const GameSnapshot& snapshot) const { return snapshots->Owns(snapshot); }
  const GameReleaseCapabilities& Capabilities() const { return capabilities; }
  const std::shared_ptr<AssetBlobDownloader>& Downloader() const { return downloader; }
  const std::shared_ptr<ChannelArchives>& Archives() const { return archives; }

 private:
  struct Check;

  Task<GameSnapshot> Usable(Task<GameSnapshot> reading);
  Task<bool> IsFloor(GameSnapshot snapshot, CancelToken token);
  Task<bool> IsActive(GameSnapshot snapshot, CancelToken token);
  Task<RoleReleases> ObtainRoles(const Check* check, GameProgressSink progress);
  Task<AuthenticatedAssetRelease> ObtainRole(const Check* check, GameReleaseRole reference);
  void ConfigureChannel(const GameSnapshot& snapshot, bool onlyFirst = false);

  const std::shared_ptr<AssetBlobDownloader> downloader;
  const GameReleaseCapabilities capabilities;
  std::shared_ptr<ReleaseFetcher> releases;
  std::shared_ptr<ChannelArchives> archives;
  std::shared_ptr<AssetReleaseStore> security;  // newest release ever seen of each kind: the minimum
  std::shared_ptr<GameActiveStore> snapshots;
  Semaphore gate{1};
  CancelSource lifetime;
  std::mutex channelGate;
  std::string channelFileHash;  // hash of the game release whose archives the downloader uses
};

// Returns the values that a snapshot's receipt contains.
InstalledRelease InstalledReleaseOf(const GameReleaseSnapshot& snapshot, std::string locale);

}  // namespace orvessa
