#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "content/release/game_content_coordinator.h"
#include "content/update/game_startup_download.h"

namespace orvessa {

// Updates a cache from any state to the newest release, or leaves the release in use unchanged: check, download, bind,
// activate, write the receipt. Downloaded files are kept, so a run that failed or was killed can simply be started
// again.
class ContentUpdate final : public WorkerTasks {
 public:
  // Fills in the blobs and resources that a release needs before the game may be entered. Starts on a worker.
  using StartupLister =
      std::function<Task<>(GameSnapshot, std::shared_ptr<GameStartupDownload>, CancelToken, GameProgressSink)>;

  // Each function may be empty.
  struct Options {
    bool fullVerification = false;  // trusts neither receipt nor ledger, unless the origin is unreachable
    GameProgressSink progress;
    // Called on a worker with the name of each finished stage: "check", "receipt" or "receipt.missing", "files",
    // "active", "activate", "commit".
    std::function<void(std::string_view)> mark;
    // `bind` and `mayApply` are called on the main thread if Run was. `bind` opens the release's roles when its files
    // are present and before it is activated; `installed` means that nothing had to be prepared.
    std::function<Task<>(GameSnapshot, bool installed, CancelToken)> bind;
    // Called immediately before an activation; returning false cancels the run.
    std::function<bool()> mayApply;
  };

  struct Result {
    GameSnapshot release;                    // active, with all its start-up files
    bool offline = false;                    // the origin provided no release, and the one in use stays
    Snapshot<GameStartupDownload> prepared;  // null when the receipt was good
  };

  // The check of role versions is the coordinator's.
  ContentUpdate(std::shared_ptr<GameContentCoordinator> coordinator, StartupLister listStartupFiles);

  Task<Result> Run(Options options, CancelToken token);

  // True for a failure of the connection or of the server, not of the received data. Check for the caller's own
  // cancellation first.
  static bool UpdateServerUnreachable(const std::exception_ptr& error);

 private:
  Task<Result> Select(const Options* options, bool mayFallBack, CancelToken token);
  Task<Result> SelectAndPrepare(const Options* options, CancelToken token);
  Task<Snapshot<GameStartupDownload>> Prepare(const Options* options, GameSnapshot release, CancelToken token);

  const std::shared_ptr<GameContentCoordinator> coordinator;
  const StartupLister listStartupFiles;
};

}  // namespace orvessa
