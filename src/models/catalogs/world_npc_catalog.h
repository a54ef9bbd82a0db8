#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "models/catalogs/model_catalog_index.h"

namespace orvessa {

// How an item is attached to a hand.
struct WorldNPCHandMount {
  std::string boneName, parentName, sourceSkeletonSha256, namePropertyOwner, namePropertyPayloadSha256;
  int boneIndex = 0, parentIndex = 0, boneCount = 0;
  float weaponScale = 1;
};
// The metadata cache stores the members of these records in the order of their Fields.
void Fields(auto& json, WorldNPCHandMount& mount) {
  json("bone_name", mount.boneName);
  json("parent_name", mount.parentName);
  json("source_skeleton_sha256", mount.sourceSkeletonSha256);
  json("name_property_owner", mount.namePropertyOwner);
  json("name_property_payload_sha256", mount.namePropertyPayloadSha256);
  json("bone_index", mount.boneIndex);
  json("parent_index", mount.parentIndex);
  json("bone_count", mount.boneCount);
  json("weapon_scale", mount.weaponScale);
}

struct WorldNPCBinding {
  int npcId = 0;
  std::string jobId, meshReference, classReference;
  std::string unavailable;  // reason why the NPC has no appearance; then there is no job either
  std::string displayName, displayTitle, nameIssue, classDefaultsIssue;
  float drawScale = 0;  // -1 when not specified
  float effectiveDrawScale = 0, groundSpeed = 0, walkingPct = 0;
  bool sourceHandItemsKnown = false;
  int rightHandItemId = 0, leftHandItemId = 0;
  std::optional<WorldNPCHandMount> rightHandMount, leftHandMount;
};
void Fields(auto& json, WorldNPCBinding& binding) {
  json("npc_id", binding.npcId);
  json("job_id", binding.jobId);
  json("mesh_reference", binding.meshReference);
  json("class_reference", binding.classReference);
  json("unavailable", binding.unavailable);
  json("display_name", binding.displayName);
  json("display_title", binding.displayTitle);
  json("name_issue", binding.nameIssue);
  json("class_defaults_issue", binding.classDefaultsIssue);
  json("draw_scale", binding.drawScale);
  json("effective_draw_scale", binding.effectiveDrawScale);
  json("ground_speed", binding.groundSpeed);
  json("walking_pct", binding.walkingPct);
  json("source_hand_items_known", binding.sourceHandItemsKnown);
  json("right_hand_item_id", binding.rightHandItemId);
  json("left_hand_item_id", binding.leftHandItemId);
  json("right_hand_mount", binding.rightHandMount);
  json("left_hand_mount", binding.leftHandMount);
}

struct WorldNPCModel {
  std::string id;
  std::vector<ModelCatalogFile> files;
};
void Fields(auto& json, WorldNPCModel& model) {
  json("id", model.id);
  json("files", model.files);
}

// The file world-npcs.json.
struct WorldNPCManifest {
  int schemaVersion = 0;
  std::string textureEncoding, sourceManifestSha256, appearancePlanSha256, namesManifestSha256, classDefaultsSha256;
  std::vector<WorldNPCBinding> bindings;
  std::vector<WorldNPCModel> models;
};
void Fields(auto& json, WorldNPCManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("texture_encoding", manifest.textureEncoding);
  json("source_manifest_sha256", manifest.sourceManifestSha256);
  json("appearance_plan_sha256", manifest.appearancePlanSha256);
  json("names_manifest_sha256", manifest.namesManifestSha256);
  json("class_defaults_sha256", manifest.classDefaultsSha256);
  json("bindings", manifest.bindings);
  json("models", manifest.models);
}

// Maps an NPC template to its model, its scale and the items in its hands. Immutable. Invalid data is always a
// DataError.
class WorldNPCCatalog {
 public:
  static constexpr std::int64_t MaxManifestBytes = 12 * Mebibyte;
  static constexpr const char* ManifestPath = "world-npcs.json";

  explicit WorldNPCCatalog(const WorldNPCManifest& manifest);
  // Refuses a document that two readers might understand differently.
  static WorldNPCManifest Decode(ByteSpan bytes);
  static Task<Snapshot<WorldNPCCatalog>> Open(std::string hash, CatalogReader read, CancelToken token);

  // Null when there is no binding.
  const WorldNPCBinding* Find(int npcId) const;
  // Returns the job of the NPC's model; without a binding, DefaultJob. Throws InvalidOperationError with the reason
  // when the model is unavailable.
  std::string Resolve(int npcId) const;
  const std::vector<WorldNPCModel>& Models() const { return models; }
  const std::string& Encoding() const { return encoding; }

  static std::string DefaultJob(int npcId);
  static bool ValidJob(std::string_view text);
  static void ValidateMount(const std::optional<WorldNPCHandMount>& mount);

 private:
  std::unordered_map<int, WorldNPCBinding> bindings;
  std::vector<WorldNPCModel> models;
  std::string encoding;
};

}  // namespace orvessa
