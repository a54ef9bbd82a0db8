#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string_view>

#include "content/game_update_progress.h"
#include "measure/base.h"
#include "runtime/files.h"
#include "runtime/task.h"

namespace orvessa {

// Folders for content and state. The program creates one instance at its start. Neither root contains links, which the
// caches would reject.
class GameStoragePaths {
 public:
  static constexpr std::string_view AssetCache = "GameAssetCache", ReleaseState = "GameReleaseState",
                                    MediaCache = "GameMediaCache", DerivedCache = "GameDerivedCache";
  static constexpr std::string_view MigrationMarker = ".storage-migrated-v1";

  // `internalFiles` returns the app's internal files directory on a phone. Without it, and when it fails, the
  // persistent directory is used.
  explicit GameStoragePaths(const FilePath& persistent, const std::function<FilePath()>& internalFiles = {});

  const FilePath& DataRoot() const { return dataRoot; }
  const FilePath& PersistentRoot() const { return persistentRoot; }

  // Moves the content folders that older builds kept in the persistent directory to DataRoot, once. Callers, on any
  // thread, share one run; after a failure the next call starts another.
  Task<> MigrateLegacy(GameProgressSink progress, CancelToken token);

 private:
  FilePath persistentRoot, dataRoot;
  std::mutex gate;
  std::optional<Task<>> migration;
};

}  // namespace orvessa
