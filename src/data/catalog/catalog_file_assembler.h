#pragma once

#include <memory>
#include <string>

#include "content/delivery/chunked_file_assembler.h"
#include "data/catalog/catalog_delivery_index.h"

namespace orvessa {

// Assembles verified databases in the cache, only from the files of a catalog's manifest. Can be used from any thread.
class CatalogFileAssembler {
 public:
  // With a scope, every signed manifest has a folder of its own.
  CatalogFileAssembler(const std::shared_ptr<AssetBlobDownloader>& downloader, CatalogDeliveryIndex index,
                       const std::string& scopePrefix, const std::string& manifestHash);

  const CatalogDeliveryIndex& Index() const { return index; }
  const FilePath& Root() const { return chunks->Root(); }
  Task<FilePath> Ensure(std::string_view path, bool offline, const CancelToken& token) const {
    return chunks->Ensure(index.File(path), offline, token);
  }

 private:
  CatalogDeliveryIndex index;
  std::shared_ptr<ChunkedFileAssembler> chunks;
};

}  // namespace orvessa
