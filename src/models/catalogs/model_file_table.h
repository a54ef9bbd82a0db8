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

// Compact table of the files of all models: common parts of paths are stored once, and hashes as bytes. One writer
// fills and seals it; afterwards any thread may read it.
class ModelFileTable {
 public:
  // With Whole, every path is stored as a separate text.
  enum class Paths { Packed, Whole };

  explicit ModelFileTable(Paths paths = Paths::Packed) : paths(paths) {}

  // Returns false, and adds nothing, when the model already exists.
  bool TryAdd(const std::string& id, const std::vector<ModelCatalogFile>& files);
  void Seal();

  int Count() const { return static_cast<int>(ids.size()); }
  // In the order in which the models were added.
  const std::vector<std::string>& IDs() const { return ids; }
  bool Contains(const std::string& id) const { return models.contains(id); }
  std::optional<int> TryGetCount(const std::string& id) const;
  std::optional<std::vector<ModelCatalogFile>> Files(const std::string& id) const;
  // Returns the model's first GLB file.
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
  std::unordered_map<std::string, int> partIndex;  // used until the table is sealed
  std::vector<Sha256Digest> hashes;
};

}  // namespace orvessa
