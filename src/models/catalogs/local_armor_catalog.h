#pragma once

#include <memory>
#include <optional>

#include "content/delivery/bounded_metadata_cache.h"
#include "models/catalogs/armor_binding.h"
#include "models/catalogs/model_catalog_index.h"
#include "runtime/semaphore.h"

namespace orvessa {

struct ArmorBindingHeader {
  std::string profile;
  int slot = 0, bindings = 0;
  ModelCatalogFile descriptor;
};
void Fields(auto& json, ArmorBindingHeader& header) {
  json("profile", header.profile);
  json("slot", header.slot);
  json("bindings", header.bindings);
  json("descriptor", header.descriptor);
}

// The file armor-bindings.json.
struct ArmorBindingManifest {
  int schemaVersion = 0, bindings = 0, items = 0, models = 0;
  ModelCatalogFile sourceCatalog;
  std::vector<ArmorBindingHeader> shards;
};
void Fields(auto& json, ArmorBindingManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("bindings", manifest.bindings);
  json("items", manifest.items);
  json("models", manifest.models);
  json("source_catalog", manifest.sourceCatalog);
  json("shards", manifest.shards);
}

// The bindings of one profile and slot, by rising item id.
struct ArmorBindingShard {
  int schemaVersion = 0, slot = 0;
  std::string profile;
  std::vector<ArmorBinding> armor;
};
void Fields(auto& json, ArmorBindingShard& shard) {
  json("schema_version", shard.schemaVersion);
  json("slot", shard.slot);
  json("profile", shard.profile);
  json("armor", shard.armor);
}

// Armor bindings behind a small pinned index. Shards are read when they are needed, and a few are kept. For any thread.
class LocalArmorCatalog final : public WorkerTasks {
 public:
  static constexpr std::int64_t MaxIndexBytes = 64 * Kibibyte, MaxShardBytes = Mebibyte;
  static constexpr const char* IndexPath = "armor-bindings.json";

  static Task<std::shared_ptr<LocalArmorCatalog>> Open(std::string hash, CatalogReader read, CancelToken token);
  LocalArmorCatalog(const ArmorBindingManifest& index, CatalogReader read);

  // Nothing for an item without a binding. ArgumentError for a profile or slot that bears no armor.
  Task<std::optional<ArmorBinding>> Load(std::string profile, int slot, int item, CancelToken token);

  int Bindings() const { return bindings; }
  int Items() const { return items; }
  int Models() const { return models; }
  int CachedShards() const { return cache.Count(); }
  std::int64_t CachedSerializedBytes() const { return cache.RetainedBytes(); }

 private:
  static constexpr int CacheLimit = 8;
  static constexpr std::int64_t CacheByteLimit = 2 * Mebibyte;

  const int bindings, items, models;
  const CatalogReader read;
  std::unordered_map<std::string, ArmorBindingHeader> headers;
  Semaphore gate{1};
  BoundedMetadataCache<ArmorBindingShard> cache{CacheLimit, CacheByteLimit};
};

}  // namespace orvessa
