#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "content/archives/download_archive_catalog.h"
#include "runtime/files.h"

namespace orvessa {

// The folder "packs" of a cache. Archives stay there after they are unpacked, and cut transfers until they are resumed;
// this keeps it within its limit and makes room for installs. For any thread; everything blocks.
class RetainedArchives {
 public:
  static constexpr std::int64_t MaximumRetainedArchiveBytes = 512 * Mebibyte;
  // What an install always leaves free.
  static constexpr std::int64_t SpareBytes = 64 * Mebibyte;

  RetainedArchives(FilePath cacheRoot, std::function<std::int64_t(const FilePath&)> availableSpace);

  // While it lives the files of one archive are not deleted, and the space that it has reserved is promised to it.
  // At most one for each archive at a time.
  class Use {
   public:
    Use(RetainedArchives& owner, std::string sha256);
    Use(const Use&) = delete;
    ~Use();
    // Evicts what it must. IoError when that is not enough.
    void Reserve(std::int64_t bytes);

   private:
    RetainedArchives& owner;
    std::string sha256;
  };

  // Deletes what the catalog does not name (without one: everything), except what an install is using.
  void PruneArchiveTransfers(const DownloadArchiveCatalog* catalog);
  void SetByteLimit(std::int64_t bytes);

 private:
  struct PackFile {
    FileInfo info;
    std::string sha256;
  };

  // With the gate held:
  std::vector<PackFile> List() const;
  void PruneRetainedArchives(std::int64_t requiredFreeBytes);

  const FilePath root;
  const std::function<std::int64_t(const FilePath&)> availableSpace;
  std::mutex gate;
  std::int64_t byteLimit = MaximumRetainedArchiveBytes;
  std::map<std::string, std::int64_t> active;  // with the bytes reserved for each
  // Starts at the time of construction and counts the uses, so that it compares with the times of unused files.
  UtcTicks useClock;
  std::map<std::string, UtcTicks> lastUse;
};

}  // namespace orvessa
