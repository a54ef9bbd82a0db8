#pragma once

#include "import/texture_bank/texture_bank_documents.h"
#include "runtime/buffers.h"
#include "runtime/task.h"
#include "runtime/uri.h"

namespace orvessa {

struct DownloaderOptions;

// Source of a texture bank's verified files. For any thread.
class TextureBankFiles : public WorkerTasks {
 public:
  // For a folder on the device or in the installation package.
  static std::shared_ptr<TextureBankFiles> Local(std::string_view bankRoot);
  // An origin with a cache. Blocks.
  static std::shared_ptr<TextureBankFiles> Remote(Uri bankRoot, const FilePath& cacheRoot, DownloaderOptions options);

  virtual ~TextureBankFiles() = default;

  virtual Task<Bytes> Metadata(DeclaredFile file, CancelToken token) = 0;
  // Returns the complete mip chain.
  virtual Task<PooledBuffer> ReadPayload(TextureBankTexture texture, CancelToken token) = 0;
  virtual bool SupportsPreparation() const { return false; }
  // Downloads the payload, so that ReadPayload needs no network.
  virtual Task<FilePath> Prepare(const TextureBankTexture&, const CancelToken&) {
    throw NotSupportedError("Texture bank has no disk preparation transport");
  }
  virtual void Dispose() {}
};

}  // namespace orvessa
