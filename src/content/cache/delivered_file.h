#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

#include "content/byte_sizes.h"
#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// A reference to a blob, as a manifest gives it. Every kind of content is delivered in such blobs.
struct DeliveredFile {
  std::string path, sha256;
  std::int64_t bytes = 0;

  // Derives the path from the hash: "blobs/", its first two digits, "/", the hash.
  static DeliveredFile Of(std::string_view sha256, std::int64_t bytes);
  friend bool operator==(const DeliveredFile&, const DeliveredFile&) = default;
};
void Fields(auto& json, DeliveredFile& blob) {
  json("path", blob.path);
  json("sha256", blob.sha256);
  json("bytes", blob.bytes);
}

// The blobs that a manifest declares, by hash.
using BlobTable = std::unordered_map<std::string, DeliveredFile>;

inline constexpr std::int64_t MaxBlobBytes = 32 * Mebibyte;
inline constexpr const char* BlobHashDiffers = "UI blob SHA-256 differs";

void ValidateBlob(const DeliveredFile& blob);
void VerifyBytes(ByteSpan data, const DeliveredFile& blob);
void ValidateReference(const DeliveredFile& reference, const BlobTable& blobs);

// A reference that has passed ValidateBlob: its path is safe below a cache root and an origin.
class AssetBlobIdentity {
 public:
  explicit AssetBlobIdentity(DeliveredFile reference) : blob(std::move(reference)) { ValidateBlob(blob); }

  const std::string& Path() const { return blob.path; }
  const std::string& Hash() const { return blob.sha256; }
  std::int64_t Bytes() const { return blob.bytes; }
  const DeliveredFile& Reference() const { return blob; }

 private:
  DeliveredFile blob;
};

// A file that a job or a package declares, below that one's root.
struct DeclaredFile {
  std::string path, sha256;
  std::int64_t bytes = 0;
};
void Fields(auto& json, DeclaredFile& file) {
  json("path", file.path);
  json("sha256", file.sha256);
  json("bytes", file.bytes);
}

}  // namespace orvessa
