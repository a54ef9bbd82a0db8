#pragma once

#include <memory>

#include "content/release/game_content_coordinator.h"
#include "host/host_state.h"

namespace orvessa {

class GameCacheJanitor;
class GameStoragePaths;

// Removes files of earlier releases from the caches, once for each release.
class CacheSweep final : public MainTasks {
 public:
  static constexpr const char* CacheSweepKey = "mobile.cache.swept";

  CacheSweep(HostState& host, const GameStoragePaths& paths) : host(host), paths(paths) {}
  ~CacheSweep() { StopTasks(); }

  // `release` must be the bound one. A failure is logged, and the next start tries again.
  Task<> SweepStaleCache(GameSnapshot release, std::shared_ptr<GameContentCoordinator> owner, CancelToken token);

 private:
  Task<> ShowProgress(std::shared_ptr<const GameCacheJanitor> janitor, CancelToken over);

  HostState& host;
  const GameStoragePaths& paths;
};

}  // namespace orvessa
