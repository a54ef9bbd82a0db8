#pragma once

#include <functional>
#include <memory>

#include "content/release/game_content_coordinator.h"
#include "host/host_state.h"

namespace orvessa {

class GameStoragePaths;
class StartupTimeline;

// Opens every role of a release, and then makes them the content in use in one step. A failure before that step leaves
// the content in use unchanged, and closes everything that was opened.
class ContentBinding final : public MainTasks {
 public:
  struct Request {
    std::shared_ptr<GameContentCoordinator> coordinator;
    GameSnapshot release;
    bool installed = false;          // its files were complete before this start
    std::function<bool()> mayApply;  // asked right before the step; empty: yes
    std::shared_ptr<StartupTimeline> timeline;
    CancelToken token;
  };

  ContentBinding(HostState& host, const GameStoragePaths& paths);
  ~ContentBinding() { StopTasks(); }

  Task<> BindGameContent(Request request);
  // Called when the host ends: no content is bound afterwards. Completes when all bound content is closed.
  Task<> Release();

 private:
  Task<> OpenJobs(const Request* request, BoundContent* next);
  Task<> OpenVisuals(const Request* request, BoundContent* next);
  Task<> OpenSounds(const Request* request, BoundContent* next);
  Task<> OpenTexts(const Request* request, BoundContent* next);
  // Replaces the bound content and returns the previous one.
  BoundContent Install(BoundContent next);
  void FollowContentLocale();

  HostState& host;
  const GameStoragePaths& paths;
  const Subscription languageChanged;
};

}  // namespace orvessa
