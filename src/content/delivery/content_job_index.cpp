/*
 * Checks a job's descriptor against the signed index and against the outputs recorded for its
 * source job, then finds files by path. The constructor of ContentJobIndex does all of the
 * descriptor checks, so lookups work on data that no longer changes. The membership, a smaller
 * table of path, hash and size, is derived from the same files when it is first asked for.
 */
#include "content/delivery/content_job_index.h"

#include <unordered_set>

#include "content/delivery/content_delivery_index.h"
#include "content/local/local_asset_reader.h"
#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

// Paths that differ only in case are the same file on some disks.
using PathsIgnoringCase = std::unordered_set<std::string_view, HashNoCase, EqualNoCase>;

// Keyed by hash, so that chunks can be looked up by their content. The same hash twice is refused
// even if the other fields differ.
BlobTable TableOf(const std::vector<DeliveredFile>& blobs) {
  BlobTable table;
  for (const DeliveredFile& blob : blobs) {
    ValidateBlob(blob);
    Demand(blob.bytes <= ContentChunkBytes && table.emplace(blob.sha256, blob).second,
           "Invalid/duplicate content chunk");
  }
  return table;
}

}  // namespace

ContentJobMembership::ContentJobMembership(const std::vector<CatalogDeliveryFile>& files) {
  // Holds views into `files` and ends with the constructor. The entries of `identities` own their
  // text, so the membership does not depend on the vector afterwards.
  PathsIgnoringCase paths;
  for (const CatalogDeliveryFile& file : files) {
    Demand(file.bytes >= 1 && file.bytes <= ContentDeliveryIndex::MaxFileBytes && IsHash(file.sha256),
           "Invalid immutable content identity");
    LocalAssetLocation::Validate(file.path);
    // The size is tested before the insertion, so exactly MaxFiles entries fit. "Models/a" and
    // "models/A" count as a repetition here, while File looks for the exact spelling.
    Demand(identities.size() < ContentJobIndex::MaxFiles && paths.insert(file.path).second,
           "Repeated/aliased/oversized immutable content membership");
    identities.emplace(file.path, DeclaredFile{file.path, file.sha256, file.bytes});
  }
  Demand(!identities.empty(), "Empty immutable content membership");
}

const DeclaredFile& ContentJobMembership::File(const std::string& path) const {
  const auto found = identities.find(path);
  Demand(found != identities.end(), "ASTC dependency is outside selected job");
  return found->second;
}

// Takes id and kind from the signed index and requires the descriptor to repeat them. The files
// are moved out first, so the checks below must use the member instead of `descriptor.files`.
ContentJobIndex::ContentJobIndex(ContentJobDescriptor descriptor, const ContentDeliveryJob& expected)
    : id(expected.id), kind(expected.kind), files(std::move(descriptor.files)) {
  const ContentSourceJob& source = descriptor.sourceJob;
  Demand(descriptor.schemaVersion == 1 && source.id == id && source.kind == kind && source.status == "converted" &&
             !files.empty() && files.size() <= MaxFiles && files.size() == source.outputs.size() &&
             descriptor.blobs.size() <= MaxBlobs,
         "Content descriptor/source job differs");
  const BlobTable blobs = TableOf(descriptor.blobs);
  // Views and pointers into the descriptor, which lives until the constructor returns.
  std::unordered_map<std::string_view, const ContentSourceOutput*> outputs;
  for (const ContentSourceOutput& output : source.outputs) {
    Demand(outputs.emplace(output.path, &output).second, "Duplicate source output");
  }

  PathsIgnoringCase paths;
  std::unordered_set<std::string_view> used;
  for (const CatalogDeliveryFile& file : files) {
    ContentDeliveryIndex::ValidateFile(file, &blobs);
    const auto output = outputs.find(file.path);
    // The counts are equal, no output path occurs twice and no file path is repeated, so finding
    // an output for each file pairs them one to one. No output can be left without a file.
    Demand(paths.insert(file.path).second && output != outputs.end() && output->second->sha256 == file.sha256 &&
               output->second->bytes == file.bytes,
           "Content output identity differs");
    places.emplace(file.path, places.size());
    for (const CatalogChunkReference& chunk : file.chunks) used.insert(chunk.blob.sha256);
  }
  // ValidateFile has already required each chunk to be in the table, so equal counts mean that no
  // blob is left over. A chunk shared by two files counts once on both sides.
  Demand(used.size() == blobs.size(), "Unused content descriptor blobs");
}

const CatalogDeliveryFile& ContentJobIndex::File(const std::string& relative) const {
  const auto found = places.find(relative);
  Demand(found != places.end(), "Content output absent from selected job");
  return files[found->second];
}

const ContentJobMembership& ContentJobIndex::Membership() const {
  // Held during the whole construction, so a second thread waits instead of building its own. If
  // the constructor throws, the optional stays empty and the next call tries again. The returned
  // reference outlasts the lock because the value is never replaced.
  const std::lock_guard lock(membershipGate);
  if (!membership) membership.emplace(files);
  return *membership;
}

}  // namespace orvessa
