/*
 * Cross-checks the model catalog with its bank index and holds the rules for file records. The
 * constructor picks the bundles for the catalog's encoding and stores one descriptor record for
 * each model. Select later matches a parsed descriptor with those bundles and reduces it to a root
 * and a file list. Validate checks only a record, while Verify also compares real bytes with it.
 */
#include "models/catalogs/model_catalog_index.h"

#include <algorithm>
#include <unordered_set>

#include "content/split.h"
#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using NamesIgnoringCase = std::unordered_set<std::string_view, HashNoCase, EqualNoCase>;

constexpr std::int64_t MaxBundleManifestBytes = 16 * Mebibyte, BytesForEachFile = 128;
constexpr int MaxJobsInBundle = 512, MaxIdLength = 256, MaxPathLength = 1024;

}  // namespace

ModelCatalogIndex::ModelCatalogIndex(const ModelCatalogManifest& catalog, const ModelBankManifest& banks)
    : encoding(catalog.textureEncoding), bank(catalog.bankIndex) {
  Demand(catalog.schemaVersion == 1 && (encoding == "ASTC" || encoding == "PNG") && !catalog.jobs.empty() &&
             catalog.jobs.size() <= MaxModels && banks.schemaVersion == 1 && banks.jobs == std::ssize(catalog.jobs) &&
             !banks.bundles.empty() && banks.bundles.size() <= MaxBanks,
         "Model catalog/bank coverage");
  Validate(bank, MaxBankIndexBytes);
  Demand(bank.path == BankIndexPath, "Model bank index path");

  NamesIgnoringCase roots;
  int total = 0;
  for (const ModelBankPair& pair : banks.bundles) {
    // Only the half of the pair that fits the encoding is checked and kept; the other is ignored.
    const ModelBankBundle& bundle = encoding == "ASTC" ? pair.astc : pair.preview;
    // Roots that differ only in case count as repeated. The set holds views into `banks`, which
    // outlives it.
    Demand(SafePath(bundle.root) && roots.insert(bundle.root).second && IsHash(bundle.manifestSha256) &&
               bundle.manifestBytes >= 1 && bundle.manifestBytes <= MaxBundleManifestBytes && bundle.jobs >= 1 &&
               bundle.jobs <= MaxJobsInBundle,
           "Model bank bundle identity");
    bundles.emplace(bundle.root, bundle);
    total += bundle.jobs;
  }
  // The bank's job count already equals the number of catalog jobs, so the bundles must add up to
  // that number too.
  Demand(total == banks.jobs, "Model bank bundle count");

  for (const ModelCatalogHeader& job : catalog.jobs) {
    Demand(ID(job.id) && job.kind == "models", "Model catalog identity");
    Validate(job.descriptor, MaxDescriptorBytes);
    // The path has to follow from the hash and size, and a repeated id is refused when it is
    // added.
    Demand(IsBlob(job.descriptor) && descriptors.Add(job.id, job.descriptor), "Model descriptor identity/repetition");
  }
}

std::vector<std::string> ModelCatalogIndex::IDs() const {
  std::vector<std::string> ids;
  for (const auto& [id, descriptor] : descriptors) ids.push_back(id);
  return ids;
}

const ModelCatalogFile& ModelCatalogIndex::Descriptor(const std::string& id) const {
  const ModelCatalogFile* descriptor = descriptors.Find(id);
  Demand(descriptor, "Model absent from pinned catalog");
  return *descriptor;
}

ModelCatalogSelection ModelCatalogIndex::Select(const std::string& id, ModelCatalogDescriptor descriptor) const {
  // Called only for its check: an id that the catalog lacks throws here.
  Descriptor(id);
  const auto bundle = bundles.find(descriptor.root);
  const ModelCatalogFile& manifest = descriptor.sourceManifest;
  ModelCatalogSourceJob& job = descriptor.sourceJob;
  Demand(descriptor.schemaVersion == 1 && bundle != bundles.end() && manifest.path == "manifest.json" &&
             manifest.sha256 == bundle->second.manifestSha256 && manifest.bytes == bundle->second.manifestBytes &&
             job.id == id && job.kind == "models" && job.status == "converted" && !job.outputs.empty() &&
             job.outputs.size() <= MaxOutputs,
         "Model descriptor differs from bank/catalog");

  // The geometry pointer refers into job.outputs, so it is used before that list is moved out
  // below.
  const Inventory inventory = TakeInventory(job.outputs, "Model output aliases", "Ambiguous model geometry");
  // A file with a path of length 20 and a hash of length 64 costs 128 + 2 * 84 = 296. The budget
  // can refuse a model even within MaxOutputs, as 4096 files with paths of 1024 would cost
  // 9,437,184, above the 8,388,608 allowed.
  std::int64_t cost = 0;
  for (const ModelCatalogFile& file : job.outputs)
    cost += BytesForEachFile + 2 * (Length16(file.path) + Length16(file.sha256));
  // The companion must be present for ASTC and absent for PNG.
  Demand(inventory.geometry && cost <= MaxDescriptorBytes && inventory.hasCompanion == (encoding == "ASTC"),
         "Model geometry/encoding/metadata budget");
  return {std::move(descriptor.root), std::move(job.outputs), cost};
}

void ModelCatalogIndex::Validate(const ModelCatalogFile& file, std::int64_t limit) {
  Demand(SafePath(file.path) && IsHash(file.sha256) && file.bytes > 0 && file.bytes <= limit,
         "Model file identity/path/budget");
}

void ModelCatalogIndex::Verify(ByteSpan bytes, const ModelCatalogFile& expected, std::int64_t limit) {
  Validate(expected, limit);
  // The size is compared first, so bytes of the wrong length are refused without hashing.
  Demand(std::ssize(bytes) == expected.bytes, "Model file byte count");
  Demand(FastSha256::Hash(bytes).Matches(expected.sha256), "Model file hash");
}

bool ModelCatalogIndex::ID(std::string_view text) {
  return !text.empty() && text.size() <= MaxIdLength && std::ranges::all_of(text, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '-';
  });
}

bool ModelCatalogIndex::SafePath(std::string_view text) {
  using namespace std::string_view_literals;
  // A path too long in bytes may still pass by its Length16. The character set needs the sv suffix
  // because it contains a zero character, where a plain C string would end.
  return (text.size() <= MaxPathLength || Length16(text) <= MaxPathLength) &&
         text.find_first_of("#%:?\\\0"sv) == text.npos && HasPlainSegments(text);
}

bool ModelCatalogIndex::IsBlob(const ModelCatalogFile& file) {
  return file.path == DeliveredFile::Of(file.sha256, file.bytes).path;
}

ModelCatalogIndex::Inventory ModelCatalogIndex::TakeInventory(const std::vector<ModelCatalogFile>& outputs,
                                                              std::string_view aliased, std::string_view ambiguous) {
  Inventory inventory;
  NamesIgnoringCase paths;
  for (const ModelCatalogFile& file : outputs) {
    Validate(file, MaxPayloadBytes);
    Demand(paths.insert(file.path).second, aliased);
    // The suffix is matched by exact case, so "a.GLB" does not count as geometry.
    if (!file.path.ends_with(".glb")) continue;
    Demand(!inventory.geometry, ambiguous);
    inventory.geometry = &file;
  }
  // Searched after the loop because the companion may be listed before its model: "a.glb" needs
  // "a.glb.astc.json". Paths are unique by now, so the count is 0 or 1.
  if (inventory.geometry)
    inventory.hasCompanion =
        std::ranges::count(outputs, inventory.geometry->path + ".astc.json", &ModelCatalogFile::path);
  return inventory;
}

Task<Bytes> ReadPinned(CatalogReader read, std::string path, std::string pin, std::int64_t limit, CancelToken token) {
  Bytes bytes = co_await read(path, limit, false, token);
  co_await ToWorker();
  // The expected size is taken from the bytes themselves, so here the hash decides. An empty file
  // still fails, because a record must have a size above 0.
  ModelCatalogIndex::Verify(bytes, {path, pin, std::ssize(bytes)}, limit);
  token.ThrowIfCancelled();
  co_return bytes;
}

}  // namespace orvessa
