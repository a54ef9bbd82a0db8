/*
 * Keeps the zip files in "packs" within a byte limit and frees disk space for installs. A Use
 * marks its archive as active, which exempts its files from deletion; Reserve adds up the claims
 * of all active installs and prunes to fit them; the destructor drops the claim and prunes to the
 * limit. The state is guarded by `gate`, which the private helpers expect to be held already.
 */
#include "content/archives/retained_archives.h"

#include <algorithm>
#include <set>

#include "content/cache/cache_files.h"
#include "protocol/localization.h"
#include "runtime/clock.h"
#include "runtime/disk_full_error.h"
#include "runtime/log.h"

namespace orvessa {

RetainedArchives::RetainedArchives(FilePath cacheRoot, std::function<std::int64_t(const FilePath&)> availableSpace)
    : root(std::move(cacheRoot)), availableSpace(std::move(availableSpace)), useClock(Clock::System().Utc()) {}

RetainedArchives::Use::Use(RetainedArchives& owner, std::string key) : owner(owner), sha256(std::move(key)) {
  const std::lock_guard lock(owner.gate);
  owner.active[sha256] = 0;
  owner.lastUse[sha256] = ++owner.useClock;
}

RetainedArchives::Use::~Use() {
  const std::lock_guard lock(owner.gate);
  owner.active.erase(sha256);
  // The claim is erased first, so the archive just used can be deleted here too, though its recent
  // use puts it late in the order.
  LogFailure("[AssetDownload] pruning archives", [&] { owner.PruneRetainedArchives(0); });
}

void RetainedArchives::Use::Reserve(std::int64_t bytes) {
  const std::lock_guard lock(owner.gate);
  // Reserving 100 MiB while another install holds 50 MiB requires 100 + 64 + 50 = 214 MiB free.
  // Earlier reservations of this same Use count as well.
  std::int64_t required = bytes + SpareBytes;
  for (const auto& [key, reserved] : owner.active) required += reserved;
  owner.PruneRetainedArchives(required);
  if (owner.availableSpace(owner.root) < required) {
    throw DiskFullError(L::T("Недостаточно свободного места для архивов и распаковки"));
  }
  // Recorded only after the check, so a failed call leaves the reservation as it was.
  owner.active[sha256] += bytes;
}

void RetainedArchives::PruneArchiveTransfers(const DownloadArchiveCatalog* catalog) {
  std::set<std::string_view> named;
  if (catalog) {
    for (const DownloadArchive& archive : catalog->Archives()) named.insert(archive.sha256);
  }
  const std::lock_guard lock(gate);
  for (const PackFile& file : List()) {
    if (!named.contains(file.sha256) && !active.contains(file.sha256)) DeleteFile(file.info.path);
  }
  PruneRetainedArchives(0);
}

void RetainedArchives::SetByteLimit(std::int64_t bytes) {
  const std::lock_guard lock(gate);
  byteLimit = bytes;
}

std::vector<RetainedArchives::PackFile> RetainedArchives::List() const {
  const FilePath folder = root / "packs";
  CacheLinks.CheckTree(folder);
  std::vector<PackFile> files;
  if (!InfoOf(folder)) return files;
  for (FileInfo& info : ListFolder(folder)) {
    const std::string name = info.path.filename().string();
    std::string key = name.substr(0, name.find('.'));
    // Anything not named exactly by a hash with one of these two endings is neither counted nor
    // deleted.
    if (info.folder || !IsHash(key) || (name != key + ".zip" && name != key + ".zip.part")) continue;
    Demand(!info.link, CacheLinks.fileError);
    files.push_back({std::move(info), std::move(key)});
  }
  return files;
}

void RetainedArchives::PruneRetainedArchives(std::int64_t requiredFreeBytes) {
  std::vector<PackFile> files = List();
  std::int64_t total = 0;
  for (const PackFile& file : files) total += file.info.size;
  // Least recently used first; a file without a recorded use is placed by its write time.
  std::ranges::stable_sort(files, {}, [&](const PackFile& file) {
    const auto used = lastUse.find(file.sha256);
    return used == lastUse.end() ? file.info.written : used->second;
  });
  for (const PackFile& file : files) {
    // Tested before each deletion. With a limit of 512 MiB and 600 MiB in total, deleting an
    // oldest file of 100 MiB ends the loop, unless more free space is required.
    if (total <= byteLimit && (requiredFreeBytes == 0 || availableSpace(root) >= requiredFreeBytes)) return;
    // Its size stays in `total`, so other files must make up for it and the limit may remain
    // exceeded.
    if (active.contains(file.sha256)) continue;
    DeleteFile(file.info.path);
    total -= file.info.size;
    lastUse.erase(file.sha256);
  }
}

}  // namespace orvessa
