/*
 * Builds and checks blob references, whose path must follow from their hash. ValidateBlob checks
 * the reference alone; the other two functions call it first and then compare the reference with
 * actual data or with a manifest's table.
 */
#include "content/cache/delivered_file.h"

#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"

namespace orvessa {

DeliveredFile DeliveredFile::Of(std::string_view sha256, std::int64_t bytes) {
  // A hash starting with "ab12" gives "blobs/ab/ab12...". The hash is not checked here.
  std::string path = "blobs/";
  path.append(sha256.substr(0, 2)).append("/").append(sha256);
  return {std::move(path), std::string(sha256), bytes};
}

void ValidateBlob(const DeliveredFile& blob) {
  // Rebuilding the reference and comparing it rejects every path but the derived one, including
  // any with dot segments.
  Demand(IsHash(blob.sha256) && blob.bytes >= 1 && blob.bytes <= MaxBlobBytes &&
             blob == DeliveredFile::Of(blob.sha256, blob.bytes),
         "Invalid UI blob identity, path or size");
}

void VerifyBytes(ByteSpan data, const DeliveredFile& blob) {
  ValidateBlob(blob);
  // The cheap size test comes first, so data of the wrong length is not hashed.
  Demand(std::ssize(data) == blob.bytes, "UI blob byte size differs");
  Demand(FastSha256::Hash(data).Matches(blob.sha256), BlobHashDiffers);
}

void ValidateReference(const DeliveredFile& reference, const BlobTable& blobs) {
  ValidateBlob(reference);
  const auto found = blobs.find(reference.sha256);
  // The whole reference is compared: a known hash with another size is rejected.
  Demand(found != blobs.end() && found->second == reference, "UI blob reference is absent or differs from manifest");
}

}  // namespace orvessa
