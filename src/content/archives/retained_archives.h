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

// The folder "packs" of a cache, which keeps archives after unpacking, and partial downloads until they are resumed.
// This class limits its size and makes room for installs. For any thread; all functions block.
class RetainedArchives {
 public:
  static constexpr std::int64_t MaximumRetainedArchiveBytes = 512 * Mebibyte;
  // Space that an install always leaves free.
  static constexpr std::int64_t SpareBytes = 64 * Mebibyte;

  RetainedArchives(FilePath cacheRoot, std::function<std::int64_t(const FilePath&)> availableSpace);

  // Protects the files of one archive from deletion while it exists, and reserves space for it. There may be only one
  // for each archive at a time.
  class Use {
   public:
    Use(RetainedArchives& owner, std::string sha256);
    Use(const Use&) = delete;
    ~Use();
    // Deletes other archives as needed. DiskFullError when that does not free enough space.
    void Reserve(std::int64_t bytes);

   private:
    RetainedArchives& owner;
    std::string sha256;
  };

  // Deletes archives that the catalog does not list, or all of them without a catalog, except those in use by an
  // install.
  void PruneArchiveTransfers(const DownloadArchiveCatalog* catalog);
  void SetByteLimit(std::int64_t bytes);

 private:
  struct PackFile {
    FileInfo info;
    std::string sha256;
  };

  // The caller must hold `gate`.
  std::vector<PackFile> List() const;
  void PruneRetainedArchives(std::int64_t requiredFreeBytes);

  const FilePath root;
  const std::function<std::int64_t(const FilePath&)> availableSpace;
  std::mutex gate;
  std::int64_t byteLimit = MaximumRetainedArchiveBytes;
  std::map<std::string, std::int64_t> active;  // reserved bytes for each archive
  // Starts at the time of construction and counts the uses, so that it compares with the times of unused files.
  UtcTicks useClock;
  std::map<std::string, UtcTicks> lastUse;
};

}  // namespace orvessa
