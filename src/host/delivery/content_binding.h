#pragma once

#include <functional>
#include <memory>

#include "content/release/game_content_coordinator.h"
#include "host/host_state.h"

namespace orvessa {

class GameStoragePaths;
class StartupTimeline;

// Opens every role of a release aside, and makes them the content in use in one step. A binding that fails before that
// step leaves the content in use as it is, and releases all that it has opened.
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
  // At the host's end: nothing is bound afterwards. The task ends when all that was has been closed.
  Task<> Release();

 private:
  Task<> OpenJobs(const Request* request, BoundContent* next);
  Task<> OpenVisuals(const Request* request, BoundContent* next);
  Task<> OpenSounds(const Request* request, BoundContent* next);
  Task<> OpenTexts(const Request* request, BoundContent* next);
  // Gives what was bound before.
  BoundContent Install(BoundContent next);
  void FollowContentLocale();

  HostState& host;
  const GameStoragePaths& paths;
  const Subscription languageChanged;
};

}  // namespace orvessa
