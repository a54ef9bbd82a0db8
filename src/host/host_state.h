#pragma once

#include <optional>
#include <string>

#include "content/game_update_progress.h"
#include "host/bound_content.h"
#include "host/world_host.h"
#include "runtime/event.h"

namespace orvessa {

// State shared by the parts of the content host. Main thread.
struct HostState {
  std::string contentRoot, collisionContentRoot;  // contentRoot is empty until the host has started
  std::string status;                             // one line, translated
  bool usesGameDelivery = false;
  bool metadataReady = false;

  BoundContent content;
  // Raised immediately before and after `content` is replaced: to release what was made from the old content, and to
  // use the new.
  Event<> ContentUnbinding, ContentBound;
  int selectedModel = 0, selectedRegion = 0;

  std::string gameContentNotice;
  std::optional<GameUpdateProgress> gameContentProgress;
  int gameContentRevision = 0;
  bool gameUpdateBusy = false;

  CancelSource lifetime;  // cancelled when the host ends
  int pendingOperations = 0;
  bool modelLoading = false, regionLoading = false;

  bool networkWorld = false, networkWorldPreparing = false;
  bool streamingPaused = false;
  WorldBacklog backlog;
  HostActivity activity;
};

// Counts as a running operation of the host while it lives: content is not replaced under one. CancelledError once the
// host is ending.
class HostOperation {
 public:
  explicit HostOperation(HostState& host) : host(host) {
    host.lifetime.Token().ThrowIfCancelled();
    ++host.pendingOperations;
  }
  HostOperation(const HostOperation&) = delete;
  ~HostOperation() { --host.pendingOperations; }

 private:
  HostState& host;
};

// Shows a progress report in the player's notice. Workers must call it through MainThread::Forward.
void ReportGameContent(HostState& host, GameUpdateProgress progress);
void SetGameContentNotice(HostState& host, std::string notice);

}  // namespace orvessa
