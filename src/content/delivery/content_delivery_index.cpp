/*
 * Checks the manifest of a content role and then finds its jobs by id. The constructor throws at
 * the first rule that is broken, so an existing index holds checked jobs and its lookups need not
 * check them again. ValidateFile holds the rules for path, size and chunk layout, and the job
 * descriptors and the assembler use it too.
 */
#include "content/delivery/content_delivery_index.h"

#include <algorithm>

#include "content/split.h"
#include "content/trust/sha256_digest.h"
#include "content/trust/signed_json.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int MaxJobIdLength = 256;

}  // namespace

ContentDeliveryIndex::ContentDeliveryIndex(ContentDeliveryManifest manifest, std::string_view expectedRole)
    : role(std::move(manifest.role)), version(std::move(manifest.version)), jobs(std::move(manifest.jobs)) {
  // Role, version and jobs have already been moved out of the manifest, so these checks read the
  // members. The other fields are still read from the manifest.
  Demand(IsContentRole(expectedRole) && role == expectedRole && manifest.schemaVersion == 1 && IsHash(version) &&
             IsHash(manifest.sourceManifestSha256) && manifest.chunkBytes == ContentChunkBytes && !jobs.empty() &&
             jobs.size() <= MaxJobs && manifest.blobCount > 0 && manifest.bytes > 0 && manifest.fileBytes > 0,
         "Invalid content role manifest");
  const CatalogDeliveryFile& source = manifest.sourceManifest;
  ValidateFile(source);
  Demand(source.path == "manifest.json" && source.sha256 == manifest.sourceManifestSha256,
         "Source manifest evidence differs");
  for (const ContentDeliveryJob& job : jobs) {
    Demand(!job.id.empty() && Length16(job.id) <= MaxJobIdLength && job.id.find('\0') == std::string::npos &&
               Kind(job.kind, role),
           "Invalid content job identity");
    ValidateBlob(job.descriptor);
    // The size is taken before the insertion and is therefore the job's position in `jobs`: the
    // third job gets 2. This holds because a repeated id throws.
    Demand(job.descriptor.bytes <= ContentChunkBytes && places.emplace(job.id, places.size()).second,
           "Duplicate/oversized content job descriptor");
  }
}

ContentDeliveryIndex ContentDeliveryIndex::Decode(ByteSpan manifest, std::string_view expectedRole) {
  return {FromSignedJson<ContentDeliveryManifest>(manifest), expectedRole};
}

const ContentDeliveryJob& ContentDeliveryIndex::Job(const std::string& id) const {
  const auto found = places.find(id);
  Demand(found != places.end(), "Content job absent from signed role index");
  return jobs[found->second];
}

bool ContentDeliveryIndex::IsContentRole(std::string_view role) {
  return role == "models" || role == "world" || role == "collision";
}

// Expects a role that IsContentRole accepts, since another name would be treated like "world".
// Collision jobs may belong to "world" as well as to "collision".
bool ContentDeliveryIndex::Kind(std::string_view kind, std::string_view role) {
  if (role == "models") return kind == "models" || kind == "model-index";
  return kind == "collisions" || (role != "collision" && (kind == "maps" || kind == "world-index"));
}

bool ContentDeliveryIndex::SafePath(std::string_view path) {
  using namespace std::string_view_literals;
  // The suffix sv keeps the zero byte in the set, where a plain literal would end before it. The
  // colon rules out drive letters.
  return path.find_first_of("\\:\0"sv) == path.npos && HasPlainSegments(path);
}

void ContentDeliveryIndex::ValidateFile(const CatalogDeliveryFile& file, const BlobTable* blobs) {
  // The chunk count is rounded up, so 20 MiB need 3 chunks. The range of `bytes` is tested first,
  // which keeps the sum from overflowing.
  Demand(SafePath(file.path) && IsHash(file.sha256) && file.bytes >= 1 && file.bytes <= MaxFileBytes &&
             std::ssize(file.chunks) == (file.bytes + ContentChunkBytes - 1) / ContentChunkBytes,
         "Invalid chunked content file");
  // Leaves exactly one valid layout for a size: 20 MiB must be cut into 8, 8 and 4 MiB at offsets
  // 0, 8 and 16 MiB. Together with the count above, the chunks add up to the whole file.
  for (std::int64_t offset = 0; const CatalogChunkReference& chunk : file.chunks) {
    Demand(chunk.offset == offset, "Noncontiguous content chunks");
    ValidateBlob(chunk.blob);
    Demand(chunk.blob.bytes == std::min(ContentChunkBytes, file.bytes - offset), "Content chunk boundary differs");
    if (blobs) ValidateReference(chunk.blob, *blobs);
    offset += chunk.blob.bytes;
  }
}

}  // namespace orvessa
