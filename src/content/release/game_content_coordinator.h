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

  // Each origin has sequences of its own, and so a folder of its own; those of the deployment share the root.
  static FilePath StateDirectoryForOrigin(const FilePath& privateStateRoot, const Uri& configuredOrigin);

  // Null when there is none.
  Task<GameSnapshot> Active(CancelToken token);
  // Also null when it is damaged or gone: it is then replaced like none, instead of blocking every later update.
  Task<GameSnapshot> UsableActive(CancelToken token);
  // Only while no newer game release has been seen.
  Task<GameSnapshot> Candidate(CancelToken token);
  // Whether it is active and has a receipt: for the whole installation, or at least for the start.
  Task<bool> IsInstalled(GameSnapshot candidate, std::string locale, CancelToken token);
  Task<bool> IsStartupReady(GameSnapshot candidate, std::string locale, CancelToken token);

  // The origin's game release, saved as the candidate unless it is known already.
  Task<GameSnapshot> CheckForUpdate(CancelToken token, GameProgressSink progress = {});
  // `prepare` starts on the main thread when this was called there. When it fails, the candidate stays the candidate.
  Task<GameSnapshot> PrepareAndActivate(GameSnapshot candidate, Preparation prepare, CancelToken token,
                                        GameProgressSink progress = {});

  // Cancels what runs, without waiting for it.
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
  std::shared_ptr<AssetReleaseStore> security;  // the newest release of each kind ever seen: the floor
  std::shared_ptr<GameActiveStore> snapshots;
  Semaphore gate{1};
  CancelSource lifetime;
  std::mutex channelGate;
  std::string channelFileHash;  // of the game release whose archives the downloader uses
};

// What the receipt of a snapshot names.
InstalledRelease InstalledReleaseOf(const GameReleaseSnapshot& snapshot, std::string locale);

}  // namespace orvessa
