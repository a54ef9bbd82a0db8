#pragma once

#include <memory>

#include "content/release/game_content_coordinator.h"
#include "host/host_state.h"

namespace orvessa {

class GameCacheJanitor;
class GameStoragePaths;

// Removes what earlier releases have left in the caches, once for each release.
class CacheSweep final : public MainTasks {
 public:
  static constexpr const char* CacheSweepKey = "mobile.cache.swept";

  CacheSweep(HostState& host, const GameStoragePaths& paths) : host(host), paths(paths) {}
  ~CacheSweep() { StopTasks(); }

  // The release is the bound one. A sweep that fails is logged, and tried again at the next start.
  Task<> SweepStaleCache(GameSnapshot release, std::shared_ptr<GameContentCoordinator> owner, CancelToken token);

 private:
  Task<> ShowProgress(std::shared_ptr<const GameCacheJanitor> janitor, CancelToken over);

  HostState& host;
  const GameStoragePaths& paths;
};

}  // namespace orvessa
