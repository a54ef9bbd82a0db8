/*
 * Settles the two storage roots and moves the content folders from the persistent root to the data
 * root. The constructor resolves both roots and falls back to the persistent one, in which case
 * there is nothing to move. MigrateLegacy starts Migrate on a worker and hands the same task to
 * later callers. Migrate copies the files, then writes a marker, and only then deletes the old
 * folders, so an interrupted run can be repeated.
 */
#include "content/local/game_storage_paths.h"

#include <vector>

#include "content/cache/cache_files.h"
#include "protocol/localization.h"
#include "runtime/buffers.h"
#include "runtime/clock.h"
#include "runtime/format.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

// Both the copying and the deletion go through this list. DerivedCache is not in it, so that
// folder stays where it is.
constexpr std::string_view GameDirectories[] = {GameStoragePaths::AssetCache, GameStoragePaths::ReleaseState,
                                                GameStoragePaths::MediaCache};
constexpr double ReportSeconds = 0.25;

// An empty `ask`, or a path that is not absolute, gives `otherwise` silently; an exception gives
// it with a warning.
FilePath RealOr(const FilePath& otherwise, const std::function<FilePath()>& ask, std::string_view warning) {
  try {
    if (const FilePath path = ask ? ask() : FilePath(); path.is_absolute()) return FullPath(RealPath(path));
  } catch (const std::exception& error) {
    LogWarning("OVStorage ", warning, " unavailable: ", error.what());
  }
  return otherwise;
}

// Flushes the copy to the device before giving it its name, because the original is deleted afterwards.
void CopyDurably(const FilePath& source, const FilePath& target, const CancelToken& token) {
  MakeFolders(target.parent_path());
  const FilePath temporary = WithSuffix(target, ".migrating");
  // An interrupted run may have left this file behind, and CreateNew needs the name to be free.
  DeleteFile(temporary);
  File from(source, File::Mode::Read), to(temporary, File::Mode::CreateNew);
  PooledBuffer buffer = RentBuffer(TransferBufferBytes);
  while (const std::size_t count = from.Read(buffer.Span())) {
    token.ThrowIfCancelled();
    to.Write(buffer.Span().first(count));
  }
  to.Flush();
  MoveFile(temporary, target, Existing::Replace);
}

void Migrate(const FilePath& root, const FilePath& legacy, const GameProgressSink& progress, const CancelToken& token) {
  // The roots are equal when there is no separate internal directory. Going on would then delete
  // the very folders that are in use.
  if (root == legacy || InfoOf(root / GameStoragePaths::MigrationMarker)) return;
  std::vector<FileInfo> files;
  std::int64_t totalBytes = 0, readyBytes = 0;
  for (const std::string_view name : GameDirectories) {
    if (!InfoOf(legacy / name)) continue;
    for (FileInfo& info : ListFolder(legacy / name, true)) {
      if (info.folder || info.link) continue;
      totalBytes += info.size;
      files.push_back(std::move(info));
    }
  }

  ReportPace pace(ReportSeconds);
  const int total = static_cast<int>(files.size());
  for (int ready = 0; const FileInfo& file : files) {
    token.ThrowIfCancelled();
    // Keeps the layout: LEGACY/GameMediaCache/a/b becomes ROOT/GameMediaCache/a/b.
    const FilePath target = root / file.path.lexically_relative(legacy);
    // Existing release state may be newer, and replacing it would lower the minimum sequences.
    const auto present = InfoOf(target);
    // A file gets its final name only after it was copied whole, so one of equal size counts as
    // done by an earlier run. Outside the release state, a file of another size is replaced.
    const bool keep = present && (present->size == file.size || IsBelow(target, root / GameStoragePaths::ReleaseState));
    if (!keep) CopyDurably(file.path, target, token);
    // Kept files count as well, so that the numbers reach their totals.
    readyBytes += file.size;
    ++ready;
    if (!pace.Due()) continue;
    ReportTo(progress, {GameUpdateStage::Preparing,
                        L::F("Перенос кэша игры во внутреннюю память: {0} из {1} файлов", ready, total), readyBytes,
                        totalBytes, ready, total});
  }

  MakeFolders(root);
  // Written after the last copy, since any exception above must leave the migration open. Written
  // before the deletion, since otherwise a half-deleted old folder would be migrated again and
  // could replace newer files in the new root.
  WriteFileSafely(root / GameStoragePaths::MigrationMarker, RoundTripTime(Clock::System().Utc()));
  for (const std::string_view name : GameDirectories) {
    try {
      DeleteTree(legacy / name);
    } catch (const Error& error) {
      LogWarning("OVStorage legacy cache cleanup: ", error.Message());
    }
  }
}

}  // namespace

// Members are initialized in the order of their declaration, so persistentRoot must stay declared
// before dataRoot, which falls back to it.
GameStoragePaths::GameStoragePaths(const FilePath& persistent, const std::function<FilePath()>& internalFiles)
    : persistentRoot(RealOr(
          persistent, [&] { return FullPath(persistent); }, "canonical persistent path")),
      dataRoot(RealOr(persistentRoot, internalFiles, "internal files directory")) {}

Task<> GameStoragePaths::MigrateLegacy(GameProgressSink progress, CancelToken token) {
  const std::lock_guard lock(gate);
  // The lock makes simultaneous first calls agree on one run. That run reports to the sink and
  // obeys the token of the call that started it; those of calls that join it are not used.
  if (!migration || migration->Error()) {
    migration = RunOnWorker(
        [root = dataRoot, legacy = persistentRoot, progress, token] { Migrate(root, legacy, progress, token); });
  }
  return *migration;
}

}  // namespace orvessa
