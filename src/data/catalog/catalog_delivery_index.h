/*
 * Holds the catalog's delivery manifest as read from JSON, and the index built from it. The
 * manifest is plain data without any checks of its own. The index copies the parts it needs in its
 * constructor, which throws if a rule is broken, so code that holds an index can rely on those
 * rules.
 */
#pragma once

#include <map>
#include <string>
#include <vector>

#include "content/delivery/content_delivery_records.h"

namespace orvessa {

// The manifest of the role "catalog".
struct CatalogDeliveryManifest {
  int schemaVersion = 0;
  std::string version, sourceManifestSha256;
  DeliveredFile descriptor;
  std::vector<CatalogDeliveryFile> files;
  std::vector<DeliveredFile> blobs;
  // `bytes` must equal the sum over `blobs`, and `fileBytes` the sum over `files`.
  std::int64_t bytes = 0, fileBytes = 0, chunkBytes = 0;
};
void Fields(auto& json, CatalogDeliveryManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("version", manifest.version);
  json("source_manifest_sha256", manifest.sourceManifestSha256);
  json("descriptor", manifest.descriptor);
  json("files", manifest.files);
  json("blobs", manifest.blobs);
  json("bytes", manifest.bytes);
  json("file_bytes", manifest.fileBytes);
  json("chunk_bytes", manifest.chunkBytes);
}

// A validated manifest, which never changes.
class CatalogDeliveryIndex {
 public:
  explicit CatalogDeliveryIndex(const CatalogDeliveryManifest& manifest);

  const std::string& Version() const { return version; }
  const DeliveredFile& Descriptor() const { return descriptor; }
  std::size_t FileCount() const { return files.size(); }
  // Throws DataError for a path that the manifest does not list.
  const CatalogDeliveryFile& File(std::string_view path) const;

  static bool SafePath(std::string_view path);

 private:
  std::string version;
  DeliveredFile descriptor;
  // The transparent comparison lets File search with a string_view without building a string.
  std::map<std::string, CatalogDeliveryFile, std::less<>> files;
};

}  // namespace orvessa
