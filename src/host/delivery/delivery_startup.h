#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "host/delivery/world_pack_prefetch.h"
#include "host/host_configuration.h"
#include "host/host_state.h"

namespace engine {
struct DeviceFacts;
}

namespace orvessa {

class CacheSweep;
class ContentBinding;
class GameContentCoordinator;
class GameStoragePaths;
class StartupTimeline;

// Downloads the newest game release and puts it into use, and later checks for newer ones. One start, check or refresh
// runs at a time; its progress is shown in the host's notice. Without a game origin this class does nothing.
class DeliveryStartup final : public MainTasks {
 public:
  static constexpr const char *ApplyKey = "mobile.content.apply", *VerifyKey = "mobile.content.verify";
  using Question = std::function<bool()>;

  DeliveryStartup(HostState& host, const HostSettings& settings, GameStoragePaths& paths, const DeviceFacts& facts);
  ~DeliveryStartup();

  // The first start. Throws the error of the step that failed.
  Task<> Start();
  bool GameContentCanRetry() const { return host.usesGameDelivery && !host.metadataReady && IsIdle(); }
  // RetryGameContentStartup and CheckGameContentUpdates do nothing while other work runs, and report their result only
  // in the notice.
  Task<> RetryGameContentStartup();
  // Downloads no game files and does not change the content in use: the next start installs the release that was found.
  Task<> CheckGameContentUpdates();
  void CancelGameContentUpdate();

  bool HasGameContentUpdate() const { return host.activity.newerReleaseWaits; }
  bool GameContentApplyRequested() const;
  void ScheduleGameContentUpdate();
  void ScheduleFullGameContentVerification();

  // Checks for a newer release, and applies it if no world is open, nothing is loading and `callerCanApply` agrees.
  // Returns false when nothing was applied; the notice gives the reason. CancelledError when `callerCurrent`, which may
  // be empty, returns false.
  Task<bool> RefreshWorldCatalog(Question callerCanApply, CancelToken token, Question callerCurrent = {});

  WorldPackPrefetch packs;

 private:
  class Busy;

  bool IsIdle() const { return !host.gameUpdateBusy && !host.lifetime.IsCancelled(); }
  bool CanApplyWorldCatalog() const;
  Task<> StartGameDelivery(CancelToken token, Question mayApply);
  Task<> Deliver(std::shared_ptr<StartupTimeline> timeline, CancelToken token, Question mayApply);
  Task<> OpenStorage(CancelToken token);
  Task<> FindCandidate(CancelToken token);
  Task<bool> ApplyCandidate(Question callerCanApply, CancelToken token, Question callerCurrent);
  GameProgressSink Reporter();

  HostState& host;
  const HostSettings& settings;
  GameStoragePaths& paths;
  const DeviceFacts& facts;
  std::unique_ptr<ContentBinding> binding;
  std::unique_ptr<CacheSweep> sweep;
  std::shared_ptr<GameContentCoordinator> gameContent;  // made by the first start
  std::optional<CancelSource> gameUpdateRequest;
};

}  // namespace orvessa
