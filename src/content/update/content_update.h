#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "content/release/game_content_coordinator.h"
#include "content/update/game_startup_download.h"

namespace orvessa {

// The one call that brings a cache from whatever it holds to the newest release, or leaves the release in use as it
// was: check, download, bind, activate, write the receipt. What has arrived stays, so a run that failed or was killed
// is simply started again.
class ContentUpdate final : public WorkerTasks {
 public:
  // Fills in the blobs and resources that a release needs before the game may be entered. Starts on a worker.
  using StartupLister =
      std::function<Task<>(GameSnapshot, std::shared_ptr<GameStartupDownload>, CancelToken, GameProgressSink)>;

  // Each function may be empty.
  struct Options {
    bool fullVerification = false;  // believes neither receipt nor ledger, unless the origin cannot be reached
    GameProgressSink progress;
    // Hears the name of each finished stage, on a worker: "check", "receipt" or "receipt.missing", "files", "active",
    // "activate", "commit".
    std::function<void(std::string_view)> mark;
    // These two are called on the main thread when Run was. `bind` opens the release's roles, once its files are there
    // and before it is activated; `installed` says that nothing had to be prepared.
    std::function<Task<>(GameSnapshot, bool installed, CancelToken)> bind;
    // Asked right before an activation; false cancels the run.
    std::function<bool()> mayApply;
  };

  struct Result {
    GameSnapshot release;                    // active, with all its start-up files
    bool offline = false;                    // the origin gave no release, and the one in use serves
    Snapshot<GameStartupDownload> prepared;  // null when the receipt was good
  };

  // The check of role versions is the coordinator's.
  ContentUpdate(std::shared_ptr<GameContentCoordinator> coordinator, StartupLister listStartupFiles);

  Task<Result> Run(Options options, CancelToken token);

  // A failure of the way there or of the server, not of what came. One's own cancel is to be asked for first.
  static bool UpdateServerUnreachable(const std::exception_ptr& error);

 private:
  Task<Result> Select(const Options* options, bool mayFallBack, CancelToken token);
  Task<Result> SelectAndPrepare(const Options* options, CancelToken token);
  Task<Snapshot<GameStartupDownload>> Prepare(const Options* options, GameSnapshot release, CancelToken token);

  const std::shared_ptr<GameContentCoordinator> coordinator;
  const StartupLister listStartupFiles;
};

}  // namespace orvessa
