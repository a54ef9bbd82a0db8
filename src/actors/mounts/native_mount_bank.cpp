/*
 * Loads the bundled mount models. Load reads a file, checks it against the manifest, imports it
 * below an inactive shelf and keeps the result as a template for later calls. The import's data
 * stays registered under the bank until the destructor closes that owner.
 */
#include "actors/mounts/native_mount_bank.h"

#include "content/trust/sha256_digest.h"
#include "data/tables/built_in_table.h"
#include "engine/gltf/import.h"
#include "models/templates/avatar_template_resources.h"

namespace orvessa {
namespace {

struct PinnedModel {
  std::string id, sha256;
  bool operator==(const PinnedModel&) const = default;
};
struct Manifest {
  std::vector<PinnedModel> models;
};

void Fields(auto& json, PinnedModel& model) {
  json("id", model.id);
  json("sha256", model.sha256);
}
void Fields(auto& json, Manifest& manifest) { json("models", manifest.models); }

// The id and the hash must match in the same manifest entry, so the file of one model does not
// pass under the id of another.
SharedBytes ReadPinned(const std::string& id) {
  const std::optional<Manifest> manifest = ReadTable<Manifest>("ActorAttachments/native-mounts");
  std::optional<Bytes> file = ReadResource("ActorAttachments/" + id, "glb");
  if (!manifest || !file) throw DataError("Bundled mount unavailable: " + id);
  if (!std::ranges::count(manifest->models, PinnedModel{id, FastSha256::Hash(*file).Hex()}))
    throw DataError("Bundled mount hash mismatch: " + id);
  return Share(std::move(*file));
}

}  // namespace

NativeMountBank::NativeMountBank(SceneObject& parent) : shelf(SceneObject::Create("Bundled mount bank", &parent)) {
  shelf->SetActive(false);
}

NativeMountBank::~NativeMountBank() {
  // Tasks stop first, so that no load registers a template after the owner is closed.
  StopTasks();
  AvatarTemplateResources::CloseOwner(this);
}

std::string_view NativeMountBank::ModelId(int npc) {
  // Ids 12526 to 12528 share one model.
  return npc >= 12526 && npc <= 12528 ? "npc-12526" : npc == 12621 ? "npc-12621" : "";
}

Task<Ref<SceneObject>> NativeMountBank::Load(std::string id, CancelToken token) {
  // The permit is held to the end, so a second request for the same id waits and then finds the
  // finished template.
  const Permit turn = co_await gate.Acquire(token);
  if (const auto known = templates.find(id); known != templates.end()) co_return known->second;
  auto import = std::make_unique<gltf::Import>(std::make_shared<gltf::FrameBudgetAgent>());
  if (!co_await import->Load(ReadPinned(id), "file:///actor-attachments/" + id + ".glb", {}, token))
    throw DataError("Native mount import failed");
  const Ref<SceneObject> original = co_await import->Instantiate(shelf);
  if (!original) throw DataError("Native mount instantiation failed");
  original->SetActive(false);
  original->name = id + " bundled template";
  import->Slim();
  AvatarTemplateResources::Register(this, original, [import = std::move(import)]() mutable { import.reset(); });
  // Stored only after every step has succeeded; a failed load leaves no entry behind.
  co_return templates[id] = original;
}

}  // namespace orvessa
