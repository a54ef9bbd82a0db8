#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "content/delivery/content_delivery_records.h"
#include "content/transfer/asset_blob_downloader.h"

namespace orvessa {

struct ContentFileProgress {
  int readyChunks = 0, totalChunks = 0;
  std::int64_t readyBytes = 0, totalBytes = 0;

  friend bool operator==(const ContentFileProgress&, const ContentFileProgress&) = default;
};
// Called on any thread, for one file one call at a time. May be empty.
using FileProgressSink = std::function<void(ContentFileProgress)>;

// Turns a chunked file into a verified plain file below one folder of a downloader's cache.
// For one file the locks are always taken in this order: its lease, (briefly) the assembly gate, the lease of its
// temporary, a permit to fetch (given back before the next), the assembly gate.
class ChunkedFileAssembler final : public WorkerTasks {
 public:
  // Every file must begin with `requiredHeader`.
  ChunkedFileAssembler(const FilePath& root, std::shared_ptr<AssetBlobDownloader> downloader, Bytes requiredHeader = {},
                       std::string scopePrefix = {});

  const FilePath& Root() const { return root; }
  Task<FilePath> Ensure(CatalogDeliveryFile file, bool offline, CancelToken token, FileProgressSink progress = {});

  // True for the name of a file that is being assembled.
  static bool IsTemporary(const FilePath& path);
  // With the flag ensureMemo a confirmed file is trusted for 30 seconds, process-wide. Call this after moving or
  // deleting one.
  static void ForgetEnsured(const FilePath& path);

 private:
  Task<bool> IsAssembled(const CatalogDeliveryFile* file, FilePath target, CancelToken token);
  Task<> FetchChunks(const CatalogDeliveryFile* file, bool offline, CancelToken token, FileProgressSink progress);
  void Assemble(const CatalogDeliveryFile& file, const FilePath& target, const CancelToken& token);
  void AppendChunk(IncomingFile& output, const DeliveredFile& blob, bool checkHash, const CancelToken& token);

  const FilePath root;
  const std::shared_ptr<AssetBlobDownloader> downloader;
  const Bytes header;
  const std::string scopePrefix;
};

}  // namespace orvessa
