/*
 * Packs the file lists of models into shared arrays and rebuilds them on request. TryAdd cuts each
 * path around a hash, keeps the pieces in `parts` and `hashes`, and appends one row of indexes per
 * file; `models` maps an id to its run of rows. Readers find that run with RowsOf and join the
 * pieces with FileOf. Seal belongs after the last TryAdd, since it drops the index through which
 * equal parts are shared.
 */
#include "models/catalogs/model_file_table.h"

#include <algorithm>

#include "content/delivery/content_job_index.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

constexpr std::size_t HashDigits = 64;
constexpr int NoHash = -1;

// Returns the position of the first run of exactly 64 hexadecimal digits.
std::size_t FindHash(std::string_view path) {
  std::size_t start = 0;
  // Runs one step past the end, where the '/' closes a run that reaches the end of the path. A run
  // of 65 digits is no match, because the length is compared only when the run ends.
  for (std::size_t at = 0; at <= path.size(); ++at) {
    const char c = at < path.size() ? path[at] : '/';
    if ((c >= '0' && c <= '9') || (c >= 'a' && c <= 'f')) continue;
    if (at - start == HashDigits) return start;
    start = at + 1;
  }
  return path.npos;
}

}  // namespace

bool ModelFileTable::TryAdd(const std::string& id, const std::vector<ModelCatalogFile>& files) {
  if (Contains(id)) return false;
  // Taken before any row is added, so `first` is the position of this model's first row.
  const Range range{static_cast<int>(rows.size()), static_cast<int>(files.size())};
  for (const ModelCatalogFile& file : files) {
    const std::string_view path = file.path;
    const int hash = Store(file.sha256);
    if (paths == Paths::Whole) {
      parts.push_back(file.path);
      const int whole = static_cast<int>(parts.size()) - 1;
      rows.push_back({whole, Intern(""), NoHash, hash, file.bytes});
    } else if (const std::size_t at = FindHash(path); at == path.npos) {
      rows.push_back({Intern(path), Intern(""), NoHash, hash, file.bytes});
    } else {
      // "models/a/<64 digits>.glb" becomes the prefix "models/a/", the digest and the suffix
      // ".glb".
      rows.push_back({Intern(path.substr(0, at)), Intern(path.substr(at + HashDigits)),
                      Store(path.substr(at, HashDigits)), hash, file.bytes});
    }
  }
  // Registered after the loop, so a hash that Store refuses leaves no id pointing at an incomplete
  // range.
  models.emplace(id, range);
  ids.push_back(id);
  return true;
}

void ModelFileTable::Seal() {
  // Swapping with an empty map releases the memory, which clear() need not do.
  std::unordered_map<std::string, int>().swap(partIndex);
  rows.shrink_to_fit();
  hashes.shrink_to_fit();
}

std::optional<int> ModelFileTable::TryGetCount(const std::string& id) const {
  return Contains(id) ? std::optional<int>(RowsOf(id).size()) : std::nullopt;
}

std::optional<std::vector<ModelCatalogFile>> ModelFileTable::Files(const std::string& id) const {
  if (!Contains(id)) return std::nullopt;
  std::vector<ModelCatalogFile> files;
  for (const Row& row : RowsOf(id)) files.push_back(FileOf(row));
  return files;
}

std::optional<ModelCatalogFile> ModelFileTable::Geometry(const std::string& id) const {
  for (const Row& row : RowsOf(id)) {
    // Without a path hash the whole path is in the prefix and the suffix is empty, so the ending
    // must be looked for there.
    if (parts[row.pathHash == NoHash ? row.prefix : row.suffix].ends_with(".glb")) return FileOf(row);
  }
  return std::nullopt;
}

void ModelFileTable::Validate(const std::string& id, const ContentJobIndex& job) const {
  // An unknown id has no count, which is unequal to any number, so it fails here too.
  Demand(TryGetCount(id) == std::ssize(job.Files()), "Model descriptor absent from authoritative source metadata");
  for (const Row& row : RowsOf(id)) {
    const CatalogDeliveryFile& file = job.File(FileOf(row).path);
    if (file.bytes != row.bytes || !hashes[row.hash].Matches(file.sha256))
      throw DataError("Model descriptor differs from source metadata: " + job.ID());
  }
}

// The span points into `rows`, so it must not be kept across a TryAdd, which may move them.
std::span<const ModelFileTable::Row> ModelFileTable::RowsOf(const std::string& id) const {
  const auto model = models.find(id);
  if (model == models.end()) return {};
  return std::span(rows).subspan(model->second.first, model->second.count);
}

ModelCatalogFile ModelFileTable::FileOf(const Row& row) const {
  return {parts[row.prefix] + (row.pathHash == NoHash ? "" : hashes[row.pathHash].Hex()) + parts[row.suffix],
          hashes[row.hash].Hex(), row.bytes};
}

int ModelFileTable::Intern(std::string_view part) {
  // The proposed index is the position that a new part gets in the next line; for a known part it
  // is ignored.
  const auto [entry, isNew] = partIndex.try_emplace(std::string(part), static_cast<int>(parts.size()));
  if (isNew) parts.emplace_back(part);
  return entry->second;
}

int ModelFileTable::Store(std::string_view hash) {
  const std::optional<Sha256Digest> digest = Sha256Digest::TryParse(hash);
  Demand(digest.has_value(), "Model file hash");
  hashes.push_back(*digest);
  return static_cast<int>(hashes.size()) - 1;
}

}  // namespace orvessa
