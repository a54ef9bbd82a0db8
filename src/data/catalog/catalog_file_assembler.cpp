/*
 * Chooses the cache folder for the databases of one catalog and creates the chunk assembler that
 * works in it.
 */
#include "data/catalog/catalog_file_assembler.h"

#include "content/trust/release_names.h"
#include "content/trust/sha256_digest.h"

namespace orvessa {

CatalogFileAssembler::CatalogFileAssembler(const std::shared_ptr<AssetBlobDownloader>& downloader,
                                           CatalogDeliveryIndex validated, const std::string& scopePrefix,
                                           const std::string& manifestHash)
    : index(std::move(validated)) {
  using namespace std::string_view_literals;
  if (!downloader) throw NullArgumentError("downloader");
  ValidateScopePrefix(scopePrefix);
  // Releases with the same version share this folder, unless a scope adds the manifest hash below
  // it.
  FilePath root = downloader->CacheRoot() / "databases" / index.Version();
  if (!scopePrefix.empty()) {
    Demand(IsHash(manifestHash), "Scoped catalog requires authenticated manifest identity");
    root /= manifestHash;
  }
  // The `sv` literal keeps the final zero byte, which belongs to the 16-byte SQLite header; a
  // plain C string would end before it.
  chunks = std::make_shared<ChunkedFileAssembler>(root, downloader, ToBytes("SQLite format 3\0"sv), scopePrefix);
}

}  // namespace orvessa
