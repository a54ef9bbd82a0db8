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

// Brings the newest game release onto the device and into use, and looks for newer ones later. One start, check or
// refresh runs at a time; what it does stands in the host's notice. Without a game origin nothing here does anything.
class DeliveryStartup final : public MainTasks {
 public:
  static constexpr const char *ApplyKey = "mobile.content.apply", *VerifyKey = "mobile.content.verify";
  using Question = std::function<bool()>;

  DeliveryStartup(HostState& host, const HostSettings& settings, GameStoragePaths& paths, const DeviceFacts& facts);
  ~DeliveryStartup();

  // The first start. It fails with the error of the step that failed.
  Task<> Start();
  bool GameContentCanRetry() const { return host.usesGameDelivery && !host.metadataReady && IsIdle(); }
  // These two do nothing when it is not their time, and only say in the notice how they ended.
  Task<> RetryGameContentStartup();
  // Downloads no game files and changes nothing that is in use: the next start takes what it finds.
  Task<> CheckGameContentUpdates();
  void CancelGameContentUpdate();

  bool HasGameContentUpdate() const { return host.activity.newerReleaseWaits; }
  bool GameContentApplyRequested() const;
  void ScheduleGameContentUpdate();
  void ScheduleFullGameContentVerification();

  // Checks for a newer release, and applies it once no world is open, nothing loads and `callerCanApply` agrees. False:
  // nothing was applied, and the notice says why. CancelledError when `callerCurrent`, which may be empty, says no.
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
