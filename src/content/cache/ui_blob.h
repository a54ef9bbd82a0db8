#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

#include "content/demand.h"
#include "runtime/bytes.h"

namespace orvessa {

// A reference to a blob, as a manifest gives it. Every kind of content is delivered in such blobs.
struct UIBlob {
  std::string path, sha256;
  std::int64_t bytes = 0;

  // Derives the path from the hash: "blobs/", its first two digits, "/", the hash.
  static UIBlob Of(std::string_view sha256, std::int64_t bytes);
  friend bool operator==(const UIBlob&, const UIBlob&) = default;
};
void Fields(auto& json, UIBlob& blob) {
  json("path", blob.path);
  json("sha256", blob.sha256);
  json("bytes", blob.bytes);
}

// The blobs that a manifest declares, by hash.
using BlobTable = std::unordered_map<std::string, UIBlob>;

inline constexpr std::int64_t MaxBlobBytes = 32 * Mebibyte;
inline constexpr const char* BlobHashDiffers = "UI blob SHA-256 differs";

void ValidateBlob(const UIBlob& blob);
void VerifyBytes(ByteSpan data, const UIBlob& blob);
void ValidateReference(const UIBlob& reference, const BlobTable& blobs);

// A reference that has passed ValidateBlob: its path is safe below a cache root and an origin.
class AssetBlobIdentity {
 public:
  explicit AssetBlobIdentity(UIBlob reference) : blob(std::move(reference)) { ValidateBlob(blob); }

  const std::string& Path() const { return blob.path; }
  const std::string& Hash() const { return blob.sha256; }
  std::int64_t Bytes() const { return blob.bytes; }
  const UIBlob& Reference() const { return blob; }

 private:
  UIBlob blob;
};

// A file that a job or a package declares, below that one's root.
struct ProfileMipFile {
  std::string path, sha256;
  std::int64_t bytes = 0;
};
void Fields(auto& json, ProfileMipFile& file) {
  json("path", file.path);
  json("sha256", file.sha256);
  json("bytes", file.bytes);
}

}  // namespace orvessa
