#pragma once

#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "content/trust/sha256_digest.h"
#include "models/catalogs/model_catalog_index.h"

namespace orvessa {

class ContentJobIndex;

// The file lists of all models, in little memory: what paths have in common is kept once, and hashes as bytes. One
// writer fills and seals it; then it is for any thread.
class ModelFileTable {
 public:
  // Whole: every file keeps its path as a text of its own.
  enum class Paths { Packed, Whole };

  explicit ModelFileTable(Paths paths = Paths::Packed) : paths(paths) {}

  // False, and nothing is added, when the model is there already.
  bool TryAdd(const std::string& id, const std::vector<ModelCatalogFile>& files);
  void Seal();

  int Count() const { return static_cast<int>(ids.size()); }
  // In the order of adding.
  const std::vector<std::string>& IDs() const { return ids; }
  bool Contains(const std::string& id) const { return models.contains(id); }
  std::optional<int> TryGetCount(const std::string& id) const;
  std::optional<std::vector<ModelCatalogFile>> Files(const std::string& id) const;
  // The first GLB.
  std::optional<ModelCatalogFile> Geometry(const std::string& id) const;
  // DataError unless the signed job has exactly the model's files.
  void Validate(const std::string& id, const ContentJobIndex& job) const;

 private:
  // The path is parts[prefix], then hashes[pathHash] if there is one, then parts[suffix].
  struct Row {
    int prefix, suffix, pathHash, hash;
    std::int64_t bytes;
  };
  struct Range {
    int first, count;
  };

  std::span<const Row> RowsOf(const std::string& id) const;
  ModelCatalogFile FileOf(const Row& row) const;
  int Intern(std::string_view part);
  int Store(std::string_view hash);

  Paths paths;
  std::unordered_map<std::string, Range> models;
  std::vector<std::string> ids;
  std::vector<Row> rows;
  std::vector<std::string> parts;
  std::unordered_map<std::string, int> partIndex;  // until it is sealed
  std::vector<Sha256Digest> hashes;
};

}  // namespace orvessa
