#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <unordered_map>
#include <vector>

#include "content/cache/delivered_file.h"
#include "runtime/collections.h"
#include "runtime/task.h"

namespace orvessa {

using ModelCatalogFile = DeclaredFile;
// Reads a file below a catalog's root: at most `limit` bytes, or exactly so many.
using CatalogReader = std::function<Task<Bytes>(std::string path, std::int64_t limit, bool exact, CancelToken token)>;

struct ModelCatalogHeader {
  std::string id, kind;
  ModelCatalogFile descriptor;
};
void Fields(auto& json, ModelCatalogHeader& header) {
  json("id", header.id);
  json("kind", header.kind);
  json("descriptor", header.descriptor);
}

// The file model-catalog.json.
struct ModelCatalogManifest {
  int schemaVersion = 0;
  std::string textureEncoding;
  ModelCatalogFile bankIndex;
  std::vector<ModelCatalogHeader> jobs;
};
void Fields(auto& json, ModelCatalogManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("texture_encoding", manifest.textureEncoding);
  json("bank_index", manifest.bankIndex);
  json("jobs", manifest.jobs);
}

struct ModelBankBundle {
  std::string root, manifestSha256;
  std::int64_t manifestBytes = 0;
  int jobs = 0;
};
void Fields(auto& json, ModelBankBundle& bundle) {
  json("root", bundle.root);
  json("manifest_sha256", bundle.manifestSha256);
  json("manifest_bytes", bundle.manifestBytes);
  json("jobs", bundle.jobs);
}

struct ModelBankPair {
  ModelBankBundle preview, astc;
};
void Fields(auto& json, ModelBankPair& pair) {
  json("preview", pair.preview);
  json("astc", pair.astc);
}

// The file bank-index.json.
struct ModelBankManifest {
  int schemaVersion = 0, jobs = 0;
  std::vector<ModelBankPair> bundles;
};
void Fields(auto& json, ModelBankManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("jobs", manifest.jobs);
  json("bundles", manifest.bundles);
}

struct ModelCatalogSourceJob {
  std::string id, kind, status;
  std::vector<ModelCatalogFile> outputs;
};
void Fields(auto& json, ModelCatalogSourceJob& job) {
  json("id", job.id);
  json("kind", job.kind);
  json("status", job.status);
  json("outputs", job.outputs);
}

struct ModelCatalogDescriptor {
  int schemaVersion = 0;
  std::string root;
  ModelCatalogFile sourceManifest;
  ModelCatalogSourceJob sourceJob;
};
void Fields(auto& json, ModelCatalogDescriptor& descriptor) {
  json("schema_version", descriptor.schemaVersion);
  json("root", descriptor.root);
  json("source_manifest", descriptor.sourceManifest);
  json("source_job", descriptor.sourceJob);
}

// The checked files of one model, below the root of its bundle.
struct ModelCatalogSelection {
  std::string root;
  std::vector<ModelCatalogFile> files;
  std::int64_t metadataBytes = 0;  // approximate size in memory
};

// The pinned catalog of packaged models with the bundles that hold them, and the rules for file records that all model
// catalogs share. Immutable. Every refusal is a DataError.
class ModelCatalogIndex {
 public:
  static constexpr std::int64_t MaxIndexBytes = 8 * Mebibyte, MaxDescriptorBytes = 8 * Mebibyte;
  static constexpr std::int64_t MaxBankIndexBytes = Mebibyte, MaxPayloadBytes = 32 * Mebibyte;
  static constexpr std::size_t MaxModels = 32'768, MaxOutputs = 4096, MaxBanks = 512;
  static constexpr const char* BankIndexPath = "bank-index.json";

  ModelCatalogIndex(const ModelCatalogManifest& catalog, const ModelBankManifest& banks);

  const std::string& Encoding() const { return encoding; }
  const ModelCatalogFile& BankIndex() const { return bank; }
  int Count() const { return static_cast<int>(descriptors.size()); }
  std::vector<std::string> IDs() const;
  bool Contains(const std::string& id) const { return descriptors.Contains(id); }
  const ModelCatalogFile& Descriptor(const std::string& id) const;
  // The caller has verified the descriptor's bytes against Descriptor(id).
  ModelCatalogSelection Select(const std::string& id, ModelCatalogDescriptor descriptor) const;

  static void Validate(const ModelCatalogFile& file, std::int64_t limit);
  static void Verify(ByteSpan bytes, const ModelCatalogFile& expected, std::int64_t limit);
  static bool ID(std::string_view text);
  static bool SafePath(std::string_view text);
  // True when the file's path has the form "blobs/XX/HASH".
  static bool IsBlob(const ModelCatalogFile& file);

  // Validates the outputs of one model: no two differ only in case, and at most one is a GLB.
  struct Inventory {
    const ModelCatalogFile* geometry = nullptr;
    bool hasCompanion = false;
  };
  static Inventory TakeInventory(const std::vector<ModelCatalogFile>& outputs, std::string_view aliased,
                                 std::string_view ambiguous);

 private:
  OrderedMap<std::string, ModelCatalogFile> descriptors;
  std::unordered_map<std::string, ModelBankBundle> bundles;
  std::string encoding;
  ModelCatalogFile bank;
};

// Reads a whole file that must have the hash `pin`.
Task<Bytes> ReadPinned(CatalogReader read, std::string path, std::string pin, std::int64_t limit, CancelToken token);

}  // namespace orvessa
