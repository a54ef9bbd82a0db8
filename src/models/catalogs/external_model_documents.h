// The documents of the job "models-content-index", as they are written.
#pragma once

#include "models/catalogs/armor_binding.h"
#include "models/catalogs/model_catalog_index.h"
#include "models/catalogs/weapon_visual_binding.h"

namespace orvessa {

// Ties a kind and a root to a manifest, which is held only as a file record with path, hash and
// size, not as content.
struct ExternalModelBank {
  std::string kind, root;
  ModelCatalogFile manifest;
};
// Each key here is the name used in the written document, so a member can be renamed freely while
// a changed key changes the format.
void Fields(auto& json, ExternalModelBank& bank) {
  json("kind", bank.kind);
  json("root", bank.root);
  json("manifest", bank.manifest);
}

struct ExternalModelContentIndex {
  int schemaVersion = 0;
  std::string textureEncoding, armorBindingFormat;
  std::vector<ExternalModelBank> banks;
  // Both are records of further files, so the weapon and armor lists have to be read separately.
  ModelCatalogFile weapons, armorBindings;
};
void Fields(auto& json, ExternalModelContentIndex& index) {
  json("schema_version", index.schemaVersion);
  json("texture_encoding", index.textureEncoding);
  json("armor_binding_format", index.armorBindingFormat);
  json("banks", index.banks);
  json("weapons", index.weapons);
  json("armor_bindings", index.armorBindings);
}

struct ExternalGroundItemBinding {
  int itemId = 0;
  std::string job;
};
void Fields(auto& json, ExternalGroundItemBinding& binding) {
  json("item_id", binding.itemId);
  json("job", binding.job);
}

struct ExternalWeaponManifest {
  int schemaVersion = 0;
  // The optional keeps a missing list distinct from an empty one, which the plain vector of ground
  // items cannot express.
  std::optional<std::vector<ExternalWeaponBinding>> weapons;
  std::vector<ExternalGroundItemBinding> groundItems;
};
void Fields(auto& json, ExternalWeaponManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("weapons", manifest.weapons);
  json("ground_items", manifest.groundItems);
}

struct ExternalArmorManifest {
  int schemaVersion = 0;
  // As with the weapons, no list and an empty list remain two different states.
  std::optional<std::vector<ArmorBinding>> armor;
};
void Fields(auto& json, ExternalArmorManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("armor", manifest.armor);
}

}  // namespace orvessa
