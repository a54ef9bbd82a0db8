#pragma once

#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "models/catalogs/armor_binding.h"
#include "models/catalogs/model_file_table.h"
#include "models/catalogs/weapon_visual_binding.h"
#include "runtime/files.h"

namespace orvessa {

class ContentDeliverySession;
class LocalArmorCatalog;
class WorldNPCCatalog;

// Catalog of a release's models role: every model with its exact files, and the bindings of items and NPCs to models,
// all verified against the signed role. Immutable, for any thread. Invalid content is always a DataError.
class ExternalModelContent final : public WorkerTasks {
 public:
  static constexpr const char *MetadataJob = "models-content-index", *MetadataKind = "model-index";

  // `cacheDirectory`, if given, keeps the decoded banks for the next start.
  static Task<std::shared_ptr<ExternalModelContent>> Open(std::shared_ptr<ContentDeliverySession> session,
                                                          CancelToken token, FilePath cacheDirectory = {});

  int ModelCount() const { return models.Count(); }
  const std::vector<std::string>& IDs() const { return models.IDs(); }
  bool ContainsModel(const std::string& id) const { return models.Contains(id); }
  ModelCatalogFile Geometry(const std::string& id) const;
  // Throws DataError unless the delivered job has exactly the files that the catalog names for it.
  void ValidateModelJob(const ContentJobIndex& job) const;

  // Null for an item without a model of that kind.
  const ExternalWeaponBinding* Weapon(int itemId) const;
  const std::string* GroundItem(int itemId) const;
  // Nothing for an item without a binding; an error means broken content.
  Task<std::optional<ArmorBinding>> ResolveArmor(std::string profile, int slot, int item, CancelToken token);
  const Snapshot<WorldNPCCatalog>& NPCs() const { return npcs; }
  static constexpr std::string_view Encoding() { return "ASTC"; }

 private:
  class Opening;

  void ValidateArmor(const ArmorBinding& binding) const;

  ModelFileTable models;
  std::unordered_map<int, ExternalWeaponBinding> weapons;
  std::unordered_map<int, std::string> groundItems;
  std::unordered_map<std::string, ArmorBinding> flatArmor;
  std::shared_ptr<LocalArmorCatalog> shardedArmor;  // null when armor is not sharded
  Snapshot<WorldNPCCatalog> npcs;
};

}  // namespace orvessa
