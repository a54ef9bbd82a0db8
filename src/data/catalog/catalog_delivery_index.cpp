/*
 * Turns a parsed delivery manifest into a look-up of files by path, and refuses it unless its
 * parts agree. The constructor first collects the blobs by hash, then checks the descriptor and
 * the chunks of each file against that table, and compares the totals last. Any failure throws, so
 * no partly checked index can exist.
 */
#include "data/catalog/catalog_delivery_index.h"

#include <algorithm>
#include <set>
#include <unordered_set>

#include "content/delivery/content_delivery_index.h"
#include "content/trust/sha256_digest.h"
#include "data/catalog/catalog_descriptor.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::size_t MaxBlobs = 131'089;
constexpr std::int64_t LeastFileBytes = 16;

// Chunks must follow each other without a gap, and each but the last must be full: a file of two
// and a half chunks has the sizes full, full, half. The caller has already checked their number,
// so together they end exactly at the file's size.
void ValidateChunks(const CatalogDeliveryFile& file, const BlobTable& blobs,
                    std::unordered_set<std::string_view>& used) {
  std::int64_t offset = 0;
  for (const CatalogChunkReference& chunk : file.chunks) {
    Demand(chunk.offset == offset, "Noncontiguous catalog chunks");
    ValidateReference(chunk.blob, blobs);
    Demand(chunk.blob.bytes == std::min(ContentChunkBytes, file.bytes - offset), "Catalog chunk boundary differs");
    used.insert(chunk.blob.sha256);
    offset += chunk.blob.bytes;
  }
}

}  // namespace

// The sums cannot overflow, because counts and sizes are limited.
CatalogDeliveryIndex::CatalogDeliveryIndex(const CatalogDeliveryManifest& manifest)
    : version(manifest.version), descriptor(manifest.descriptor) {
  // At least two files, because the shared database needs at least one shard beside it.
  Demand(manifest.schemaVersion == 1 && IsHash(version) && IsHash(manifest.sourceManifestSha256) &&
             manifest.chunkBytes == ContentChunkBytes && manifest.files.size() >= 2 &&
             manifest.files.size() <= MaxCatalogShards + 1 && !manifest.blobs.empty() &&
             manifest.blobs.size() <= MaxBlobs,
         "Invalid catalog delivery manifest");
  BlobTable blobs;
  std::int64_t blobBytes = 0, fileBytes = 0;
  for (const DeliveredFile& blob : manifest.blobs) {
    ValidateBlob(blob);
    Demand(blob.bytes <= ContentChunkBytes && blobs.emplace(blob.sha256, blob).second,
           "Invalid/duplicate catalog chunk");
    blobBytes += blob.bytes;
  }
  ValidateReference(descriptor, blobs);
  Demand(descriptor.bytes <= Mebibyte, "Catalog descriptor exceeds limit");

  std::unordered_set<std::string_view> used{descriptor.sha256};
  // Kept beside `files` because it compares paths with OrderNoCase, while `files` compares them
  // exactly.
  std::set<std::string_view, OrderNoCase> paths;
  for (const CatalogDeliveryFile& file : manifest.files) {
    // The number of chunks is a division rounded up: a file one byte longer than a chunk needs
    // two.
    Demand(SafePath(file.path) && IsHash(file.sha256) && file.bytes >= LeastFileBytes &&
               file.bytes <= MaxCatalogFileBytes(file.path) &&
               std::ssize(file.chunks) == (file.bytes + ContentChunkBytes - 1) / ContentChunkBytes &&
               paths.insert(file.path).second,
           "Invalid catalog file/chunk inventory");
    ValidateChunks(file, blobs, used);
    files.emplace(file.path, file);
    fileBytes += file.bytes;
  }
  // A blob that several chunks refer to counts once in `blobBytes` but each time in `fileBytes`,
  // so the two sums may differ. Equal counts of used and listed blobs refuse a manifest with blobs
  // that nothing refers to.
  Demand(files.contains(SharedCatalogFile) && blobBytes == manifest.bytes && fileBytes == manifest.fileBytes &&
             used.size() == blobs.size(),
         "Catalog file/blob totals differ");
}

const CatalogDeliveryFile& CatalogDeliveryIndex::File(std::string_view path) const {
  const auto found = files.find(path);
  Demand(found != files.end(), "Catalog file is absent from the authenticated manifest");
  return found->second;
}

// Two dots are refused anywhere, even inside a name such as entities/a..b.sqlite.
bool CatalogDeliveryIndex::SafePath(std::string_view path) {
  return path == SharedCatalogFile || (path.starts_with("entities/") && path.ends_with(".sqlite") &&
                                       path.find("..") == path.npos && ContentDeliveryIndex::SafePath(path));
}

}  // namespace orvessa
