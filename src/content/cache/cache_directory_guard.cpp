/*
 * Examines a directory and each folder above it, up to the root, and throws when one is a link.
 * While remembering is on, a passed check is stored under the directory's path, and later calls
 * for it return early.
 */
#include "content/cache/cache_directory_guard.h"

#include "content/cache/cache_files.h"
#include "content/cache/recent_checks.h"
#include "measure/perf_flags.h"
#include "runtime/reset.h"

namespace orvessa {
namespace {

RecentChecks& CheckedDirectories() {
  // Never deleted, so it stays usable while other static objects are being destroyed.
  static auto* checks = [] {
    AddRuntimeReset([] { CheckedDirectories().Clear(); });
    return new RecentChecks({.seconds = 120, .capacity = 4096});
  }();
  return *checks;
}

}  // namespace

void CacheDirectoryGuard::CheckAncestors(const FilePath& directory, std::string_view linkError) {
  const bool remembering = PerfFlags::dirCache;
  if (remembering && CheckedDirectories().Holds(directory.native())) return;

  bool complete = true;
  for (FilePath path = FullPath(directory);; path = path.parent_path()) {
    const auto info = InfoOf(path);
    if (info && info->link) {
      CheckedDirectories().Forget(directory.native());
      throw DataError(std::string(linkError));
    }
    // A missing folder could later be created as a link, so only a path that exists completely is
    // remembered.
    complete = complete && info;
    if (!path.has_relative_path()) break;
  }
  if (remembering && complete) CheckedDirectories().Remember(directory.native());
}

}  // namespace orvessa
