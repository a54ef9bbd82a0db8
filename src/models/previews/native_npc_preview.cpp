/*
 * Opens a packaged set of models and hands out their bytes and materials. A manifest of schema 1
 * describes one group directly; one of schema 2 lists two groups, which OpenGroups opens through
 * Open again and merges. Each model keeps a pointer to the Group it came from, so reads and
 * bindings on a merged preview still use the right root, images and inputs.
 */
#include "models/previews/native_npc_preview.h"

#include <algorithm>
#include <set>

#include "content/local/local_asset_reader.h"
#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/json.h"
#include "runtime/text.h"

namespace orvessa {

// Shared by the models of one schema 1 manifest. They keep it alive after the preview that loaded
// it is gone, as happens in OpenGroups.
struct NativeNPCPreview::Group {
  std::string root, bankSha256;
  std::vector<RecoveredMaterialImage> images;
  std::map<std::string, Bytes> inputs;  // files for the materials, by path
};

namespace {

constexpr const char *ManifestName = "native-preview.json", *SecondGroup = "gr3";
constexpr std::int64_t LargestManifest = 4 * Mebibyte;
// The 24 models are the 10 and 14 of the two groups. The first group may not have unavailable
// ones, so 22 means that two of the second group's are unavailable.
constexpr std::size_t CombinedModels = 24;
constexpr int CombinedAvailable = 22;

struct GroupEntry {
  std::string id, path, manifestSha256;
};
void Fields(auto& json, GroupEntry& group) {
  json("id", group.id);
  json("path", group.path);
  json("manifest_sha256", group.manifestSha256);
}

// The path has to follow from the id: "gr3" must be in "groups/gr3".
bool IsGroup(const GroupEntry& group, std::string_view id) {
  return group.id == id && group.path == Concat("groups/", id);
}

}  // namespace

void Fields(auto& json, NativeNPCPreview::Model& model) {
  json("id", model.id);
  json("name", model.name);
  json("path", model.path);
  json("sha256", model.sha256);
  json("bytes", model.bytes);
  json("render_unavailable", model.renderUnavailable);
  json("unavailable_reason", model.unavailableReason);
  json("animation_root", model.animationRoot);
  json("source_sha256", model.sourceSha256);
  json("npc_id", model.npcId);
  json("vertices", model.vertices);
  json("native_slots", model.nativeSlots);
  json("animation_manifest", model.animationManifest);
}

// Serves both schema versions. Besides the version number, schema 2 uses only the groups and the
// inspection profile.
struct NativeNPCPreview::Manifest {
  int schemaVersion = 0;
  std::string bankSha256, inspectionProfile, recoveryGroup;
  std::vector<Model> models;
  std::vector<RecoveredMaterialImage> images;
  std::vector<DeclaredFile> files;
  std::vector<GroupEntry> groups;

  friend void Fields(auto& json, Manifest& manifest) {
    json("schema_version", manifest.schemaVersion);
    json("bank_sha256", manifest.bankSha256);
    json("inspection_profile", manifest.inspectionProfile);
    json("recovery_group", manifest.recoveryGroup);
    json("models", manifest.models);
    json("images", manifest.images);
    json("files", manifest.files);
    json("groups", manifest.groups);
  }
};

Task<std::shared_ptr<const NativeNPCPreview>> NativeNPCPreview::Open(std::string root, std::string manifestHash,
                                                                     CancelToken token, bool allowGroups) {
  const Bytes text = co_await LocalAssetReader::Read(root, ManifestName, LargestManifest, false, token);
  Demand(IsHash(manifestHash), "Pinned NPC manifest hash required");
  VerifyBytes(text, DeliveredFile::Of(manifestHash, std::ssize(text)));
  const auto manifest = std::make_shared<Manifest>(FromJson<Manifest>(SkipMark(DecodeUtf8(text))));
  if (manifest->schemaVersion == 2) {
    // The nested calls pass false for allowGroups, so a group cannot contain groups itself and the
    // recursion ends after one level.
    Demand(allowGroups && manifest->groups.size() == 2 && IsGroup(manifest->groups[0], "legacy") &&
               IsGroup(manifest->groups[1], SecondGroup),
           "Exact NPC preview groups required");
    co_return co_await OpenGroups(root, manifest, token);
  }

  // Selects the expected counts: 14 models and 86 images for the second group, otherwise 10 and
  // 38. Any other group name is treated as the first group here.
  const bool second = manifest->recoveryGroup == SecondGroup;
  Demand(manifest->schemaVersion == 1 && manifest->models.size() == (second ? 14 : 10) &&
             manifest->images.size() == (second ? 86 : 38) && !manifest->files.empty(),
         "Complete packaged NPC preview required");
  std::set<std::string> ids;
  for (const Model& model : manifest->models) {
    Demand(!model.id.empty() && ids.insert(model.id).second && model.bytes >= 1 && model.bytes <= MaxBlobBytes &&
               !model.nativeSlots.empty(),
           "Invalid NPC preview model");
    // Only the second group may have unavailable models, and each must give the reason that Bind
    // later throws.
    Demand(model.IsAvailable() || (second && !model.unavailableReason.empty()),
           "Explicit unsupported NPC explanation required");
  }

  const auto group = std::make_shared<Group>(Group{root, manifest->bankSha256, manifest->images, {}});
  for (const DeclaredFile& file : manifest->files) {
    // These files are not kept in memory: ReadModel reads a model when asked, and OpenClips reads
    // just the animation manifest.
    if (file.path.starts_with("models/") || file.path.starts_with("animations/")) continue;
    Bytes input = co_await LocalAssetReader::ReadVerified(root, file, token);
    Demand(group->inputs.emplace(file.path, std::move(input)).second, "Repeated NPC material input");
  }

  const std::shared_ptr<NativeNPCPreview> preview(new NativeNPCPreview);
  for (Model& model : manifest->models) {
    // The clips and the owner have to be set before the model is moved into a const object.
    if (!model.animationRoot.empty()) co_await OpenClips(&model, root, manifest->files, token);
    model.owner = group;
    preview->models.push_back(std::make_shared<const Model>(std::move(model)));
  }
  preview->profile = manifest->inspectionProfile;
  preview->recoveryGroup = manifest->recoveryGroup;
  co_return preview;
}

Task<std::shared_ptr<const NativeNPCPreview>> NativeNPCPreview::OpenGroups(std::string root,
                                                                           std::shared_ptr<Manifest> manifest,
                                                                           CancelToken token) {
  const std::shared_ptr<NativeNPCPreview> whole(new NativeNPCPreview);
  for (const GroupEntry& entry : manifest->groups) {
    const auto group = co_await Open(Concat(root, '/', entry.path), entry.manifestSha256, token, false);
    // The merged list is empty only in the first round, because Open refuses a group without
    // models. The first group must therefore have an empty name and the second "gr3".
    Demand(group->recoveryGroup == (whole->models.empty() ? "" : SecondGroup), "NPC group identity differs");
    whole->models.insert(whole->models.end(), group->models.begin(), group->models.end());
  }
  // Open has compared the ids only within a group. One id in both groups would give 24 models but
  // 23 ids.
  std::set<std::string> ids;
  for (const auto& model : whole->models) ids.insert(model->id);
  Demand(whole->models.size() == CombinedModels && ids.size() == CombinedModels &&
             whole->AvailableModels() == CombinedAvailable,
         "Extended NPC preview coverage differs");
  whole->profile = manifest->inspectionProfile;
  co_return whole;
}

// The root and the file list are copied into the task, but the model is a plain pointer and has to
// exist until the task ends. Open ensures this by awaiting it at once.
Task<> NativeNPCPreview::OpenClips(Model* model, std::string root, std::vector<DeclaredFile> files, CancelToken token) {
  const DeclaredFile wanted = model->animationManifest;
  Demand(model->animationRoot == "animations/" + model->id &&
             wanted.path == Concat(model->animationRoot, '/', ModelAnimationManifest::FileName) &&
             IsHash(model->sourceSha256),
         "Exact NPC animation bank reference required");
  const auto listed = std::ranges::find(files, wanted.path, &DeclaredFile::path);
  // The count is tested first, so the iterator is dereferenced only if there is a match.
  Demand(std::ranges::count(files, wanted.path, &DeclaredFile::path) == 1 && listed->sha256 == wanted.sha256 &&
             listed->bytes == wanted.bytes,
         "NPC animation manifest inventory differs");
  const Bytes text = co_await LocalAssetReader::ReadVerified(root, wanted, token);
  model->animationBank =
      std::make_shared<const ModelAnimationBank>(FromJson<ModelAnimationManifest>(SkipMark(DecodeUtf8(text))));
  const DeliveredFile& geometry = model->animationBank->Geometry();
  // Ties the bank to this model: its geometry must have the hash and size of the model's own file.
  Demand(geometry.sha256 == model->sha256 && geometry.bytes == model->bytes, "NPC animation bank geometry differs");
}

int NativeNPCPreview::AvailableModels() const {
  return int(std::ranges::count_if(models, [](const auto& model) { return model->IsAvailable(); }));
}

// Compares addresses, not ids, so a copy of a model is refused even if its contents are equal.
const NativeNPCPreview::Group& NativeNPCPreview::Owner(const Model& model) const {
  const bool own = std::ranges::any_of(models, [&](const auto& each) { return each.get() == &model; });
  Demand(own && model.owner, "NPC model belongs to another preview");
  return *model.owner;
}

const std::string& NativeNPCPreview::RootFor(const Model& model) const { return Owner(model).root; }

// For a model without clips the result is the group's root with a slash at the end.
std::string NativeNPCPreview::AnimationRootFor(const Model& model) const {
  return Concat(RootFor(model), '/', model.animationRoot);
}

Task<Bytes> NativeNPCPreview::ReadModel(const Model& model, CancelToken token) const {
  return LocalAssetReader::ReadVerified(RootFor(model), model.File(), std::move(token));
}

std::unique_ptr<RecoveredNativeModelMaterials> NativeNPCPreview::Bind(const SceneObject& instance,
                                                                      const Model& model) const {
  // Tested before the owner is looked up, so an unavailable model gives its own reason.
  if (!model.IsAvailable()) throw NotSupportedError(model.unavailableReason);
  const Group& group = Owner(model);
  // Holding the group by reference is enough, because the materials use this function only while
  // their constructor runs.
  const auto read = [&group](const std::string& path) {
    const auto input = group.inputs.find(path);
    Demand(input != group.inputs.end(), "Missing packaged NPC material input");
    return input->second;
  };
  return std::make_unique<RecoveredNativeModelMaterials>(
      instance, group.bankSha256, model.nativeSlots, group.images, model.vertices, read,
      RecoveredNativeModelMaterials::Options{.sourceAlpha = true, .sourceBlend = true});
}

}  // namespace orvessa
