/*
 * Gathers models and the records that bind them to NPCs, weapons, items and armor, then writes
 * them as catalogs. Adding a model hands its scene to the job folder and keeps its skeleton under
 * the job's id, while the Bind methods only append JSON records to lists. BindWeapon and BindNpc
 * look into those skeletons, so the models they depend on have to be added first. Finish writes
 * the lists as files and ties these together in one index.
 */
#include "modelling/models_role.h"

#include <algorithm>
#include <stdexcept>

#include "modelling/output.h"

namespace modelling {

// The job becomes JSON text here, so files added to it afterwards would be missing from the list
// that Finish writes.
void ModelsRole::AddModel(const std::string& job, const Scene& scene) { models.push_back(AddJob(job, scene)); }

std::string ModelsRole::AddArmorModel(const std::string& name, const Scene& scene) {
  AddModel(ArmorJob(name), scene);
  return ArmorJob(name);
}

// Works on a copy, because the palette flag must not change the caller's scene. The record goes to
// `npcModels`, so the model is listed in the NPC catalog and not in sample/manifest.json.
void ModelsRole::AddNpcModel(const std::string& job, const Scene& scene) {
  Scene fromBank = scene;
  fromBank.paletteInBank = true;
  npcModels.push_back(Json::Object({{"id", job}, {"files", Json::List(AddJob(job, fromBank).outputs)}}));
}

// The id depends on the name alone, so it can be computed without adding the model, and equal
// names give the same job. It keeps 24 of the hash's 64 digits, which is 96 bits.
std::string ModelsRole::ArmorJob(const std::string& name) {
  constexpr size_t Digits = 24;
  return "armor-" + Sha256(name).substr(0, Digits);
}

// A hand without an item gives the item id 0 and a null mount; one with an item needs the model's
// skeleton, so AddNpcModel has to come first. `walking_pct` is a fraction: a walk of 40 and a run
// of 160 give 0.25, and an unknown run speed gives 0 instead of a division by zero.
void ModelsRole::BindNpc(const NpcAppearance& npc) {
  npcs.push_back(Json::Object({{"npc_id", npc.npcId},
                               {"job_id", npc.job},
                               {"mesh_reference", "sample." + npc.job},
                               {"class_reference", "sample." + npc.job},
                               {"display_name", npc.name},
                               {"display_title", npc.title},
                               {"draw_scale", npc.scale},
                               {"effective_draw_scale", npc.scale},
                               {"ground_speed", npc.runSpeed},
                               {"walking_pct", npc.runSpeed > 0 ? npc.walkSpeed / npc.runSpeed : 0},
                               {"source_hand_items_known", true},
                               {"right_hand_item_id", npc.rightHand ? npc.rightHand->item : 0},
                               {"left_hand_item_id", npc.leftHand ? npc.leftHand->item : 0},
                               {"right_hand_mount", MountOf(npc.job, npc.rightHand)},
                               {"left_hand_mount", MountOf(npc.job, npc.leftHand)}}));
}

// The left model is looked up at this moment: if JOB-left is added only later, the record keeps
// JOB for both hands.
void ModelsRole::BindWeapon(int item, const std::string& job, const std::string& family) {
  weapons.push_back(WeaponBinding(item, job, family, skeletons.contains(job + "-left")));
}

Json ModelsRole::WeaponBinding(int item, const std::string& job, const std::string& family, bool hasLeftModel) {
  Json::Members binding{{"item_id", item}, {"job", job}, {"family", family}, {"left_hand", family == "shield"}};
  // With a left model, "weapon-7" is attached on the right and "weapon-7-left" on the left. Other
  // families get no `attachments` and rely on `left_hand` alone, which is true just for "shield".
  if (family == "Dual" || family == "Fist") {
    const std::string left = hasLeftModel ? job + "-left" : job;
    binding.emplace_back("attachments", Json::List({Json::Object({{"job", job}, {"left_hand", false}}),
                                                    Json::Object({{"job", left}, {"left_hand", true}})}));
  }
  return Json::Object(binding);
}

void ModelsRole::BindGroundItem(int item, const std::string& job) {
  groundItems.push_back(Json::Object({{"item_id", item}, {"job", job}}));
}

void ModelsRole::BindArmor(int item, int slot, const std::string& profile, const std::vector<ArmorPiece>& pieces,
                           const std::vector<std::string>& hidden) {
  armor.push_back(ArmorBinding(item, slot, profile, pieces, hidden));
}

Json ModelsRole::ArmorBinding(int item, int slot, const std::string& profile, const std::vector<ArmorPiece>& pieces,
                              const std::vector<std::string>& hidden) {
  std::vector<Json> parts;
  for (const ArmorPiece& piece : pieces)
    parts.push_back(Json::Object({{"job", piece.job}, {"mesh", piece.mesh}, {"part", piece.part}}));
  return Json::Object({{"item_id", item},
                       {"slot", slot},
                       {"profile", profile},
                       {"parts", Json::List(parts)},
                       {"hide", Json::List(hidden)}});
}

void ModelsRole::Finish() {
  Job& job = files.AddJob("models-content-index", "model-index");
  const auto add = [&](const std::string& path, const Json::Members& document) {
    return files.AddFile(job, path, Json::Object(document).Text());
  };
  // The catalogs come before the index, because the index holds the path, hash and size that each
  // AddFile returns.
  const FileRecord manifest = add("sample/manifest.json", {{"schema_version", 1}, {"jobs", Json::List(models)}});
  const FileRecord npcCatalog = add("npcs/world-npcs.json", {{"schema_version", 1},
                                                             {"texture_encoding", "ASTC"},
                                                             {"source_manifest_sha256", Sha256("source manifest")},
                                                             {"appearance_plan_sha256", Sha256("appearance plan")},
                                                             {"names_manifest_sha256", Sha256("names manifest")},
                                                             {"class_defaults_sha256", Sha256("class defaults")},
                                                             {"bindings", Json::List(npcs)},
                                                             {"models", Json::List(npcModels)}});
  const FileRecord weaponsFile =
      add("weapons.json",
          {{"schema_version", 3}, {"weapons", Json::List(weapons)}, {"ground_items", Json::List(groundItems)}});
  const FileRecord armorFile = add("armor.json", {{"schema_version", 1}, {"armor", Json::List(armor)}});
  const Json banks = Json::List({Json::Object({{"kind", "models"}, {"root", "sample"}, {"manifest", manifest}}),
                                 Json::Object({{"kind", "world-npcs"}, {"root", "npcs"}, {"manifest", npcCatalog}})});
  add("models-content-index.json", {{"schema_version", 1},
                                    {"texture_encoding", "ASTC"},
                                    {"armor_binding_format", "flat"},
                                    {"banks", banks},
                                    {"weapons", weaponsFile},
                                    {"armor_bindings", armorFile}});
  files.Finish();
}

const Job& ModelsRole::AddJob(const std::string& id, const Scene& scene) {
  Job& job = files.AddJob(id, "models");
  files.AddModel(job, "models/" + id + "/" + id + ".glb", scene);
  // An entry is made even for a scene without bones, so that BindWeapon can tell from the key
  // alone whether a job was added.
  skeletons[id] = scene.skeleton;
  return job;
}

Json ModelsRole::MountOf(const std::string& job, const std::optional<NpcHand>& hand) const {
  if (!hand) return {};
  const Skeleton& bones = skeletons.at(job);
  const auto bone = std::ranges::find(bones, hand->bone, &Bone::name);
  // A root bone is refused as well as an unknown one: the record names the parent, and a negative
  // index would read outside `bones`. A job that was never added has already thrown in at().
  if (bone == bones.end() || bone->parent < 0) throw std::invalid_argument(job + " has no hand " + hand->bone);
  return Json::Object({{"bone_name", bone->name},
                       {"parent_name", bones[bone->parent].name},
                       {"source_skeleton_sha256", Sha256(job)},
                       {"name_property_owner", job},
                       {"name_property_payload_sha256", Sha256(bone->name)},
                       {"bone_index", bone - bones.begin()},
                       {"parent_index", bone->parent},
                       {"bone_count", bones.size()},
                       {"weapon_scale", hand->scale}});
}

}  // namespace modelling
