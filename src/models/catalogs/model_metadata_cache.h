#pragma once

#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "content/delivery/content_delivery_records.h"
#include "models/catalogs/world_npc_catalog.h"
#include "runtime/files.h"

namespace orvessa {

// The manifest of one bank of models.
struct ExternalModelSourceManifest {
  int schemaVersion = 0;
  std::vector<ModelCatalogSourceJob> jobs;
};
void Fields(auto& json, ExternalModelSourceManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("jobs", manifest.jobs);
}

// Stores the decoded banks of the models role in one binary file, because decoding their JSON is the slowest step of a
// start. The content is not validated, neither when saved nor when loaded. For any thread; only Preload and TryLoad do
// not block.
struct ModelMetadataCache {
  static constexpr const char* FileName = "model-metadata-v2.bin";

  struct Bank {
    std::string root;
    std::variant<ExternalModelSourceManifest, WorldNPCManifest> document;
  };
  struct Stored {
    std::string key;
    std::vector<Bank> banks;
  };

  // Key for the files of the metadata job, in any order.
  static std::string Key(const std::vector<CatalogDeliveryFile>& files);

  // Starts reading the file for the next TryLoad. Does nothing while an earlier result is waiting to be used.
  static void Preload(FilePath directory);
  // Returns null unless the file is complete and has this key.
  static Task<Snapshot<Stored>> TryLoad(FilePath directory, std::string key);
  // Reads the file; without a key any content is accepted. Never throws.
  static Snapshot<Stored> Read(const FilePath& directory, const std::optional<std::string>& key = {});

  // A failure is logged.
  static void Save(const FilePath& directory, const Stored& stored);
  static void Delete(const FilePath& directory);
};

}  // namespace orvessa
