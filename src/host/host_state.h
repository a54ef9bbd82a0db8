#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "content/game_update_progress.h"
#include "host/content_jobs.h"
#include "host/world_host.h"

namespace orvessa {

class ContentDeliverySession;

// The jobs of one kind. Without a session their files are packaged.
struct RoleContent {
  std::vector<Job> jobs;
  std::shared_ptr<ContentDeliverySession> session;
};

// What the parts of the content host share. Main thread.
struct HostState {
  std::string contentRoot, collisionContentRoot;  // the first is empty until the host has started
  std::string status;                             // one line, translated
  bool metadataReady = false;

  RoleContent models, regions, collisions;
  int selectedModel = 0, selectedRegion = 0;

  std::string gameContentNotice;
  std::optional<GameUpdateProgress> gameContentProgress;
  int gameContentRevision = 0;
  bool gameUpdateBusy = false;

  bool networkWorld = false, networkWorldPreparing = false;
  bool streamingPaused = false;
  WorldBacklog backlog;
  HostActivity activity;
};

}  // namespace orvessa
