/*
 * Turns model resources into inactive templates and keeps them by key. Model answers at once with
 * an empty result if the resource is missing, or with the kept template; otherwise LoadModel reads
 * the file on a worker, imports it and makes one instance. That instance carries its import in a
 * component, so the meshes and materials that it uses are released with it.
 */
#include "engine/gltf/import.h"
#include "engine/resources.h"
#include "runtime/resources.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

constexpr std::string_view ModelKind = "glb";

// Lets meshes, materials and clips live as long as their template. Clones do not get one.
class ImportKeeper final : public Component {
 public:
  explicit ImportKeeper(std::unique_ptr<gltf::Import> import) : import(std::move(import)) {}
  void OnDestroy() override { import.reset(); }

 private:
  std::unique_ptr<gltf::Import> import;
};

}  // namespace

Task<Ref<SceneObject>> Resources::Model(std::string path) {
  using Result = Task<Ref<SceneObject>>;
  RequireMainThread("Loading a model");
  if (!HasResource(path, ModelKind)) return Result::Done();
  const std::string key = Concat(ModelKind, ":", path);
  if (const Owned<Object>* kept = Kept(key)) return Result::Done(static_cast<SceneObject*>(kept->Get()));
  return loadingModels.Run(key, [&] { return LoadModel(path, key); });
}

Task<Ref<SceneObject>> Resources::LoadModel(std::string path, std::string key) {
  SharedBytes file = co_await RunOnWorker([path] { return Share(ReadResource(path, ModelKind).value_or(Bytes())); });
  if (!modelAgent) modelAgent = std::make_shared<gltf::FrameBudgetAgent>();
  auto import = std::make_unique<gltf::Import>(modelAgent);
  // The label is the last part of the path: "cars/red" gives "red". Without a slash, npos + 1
  // wraps to 0 and the whole path is used.
  if (!co_await import->Load(std::move(file), path.substr(path.rfind('/') + 1)))
    throw DataError(Concat("Model ", path, ": ", import->Problem()));
  import->Slim();

  // Made below something inactive, the template never runs.
  const Owned<SceneObject> shelf(SceneObject::Create(path));
  shelf->SetActive(false);
  Owned<SceneObject> model(co_await import->Instantiate(shelf));
  // Instantiate makes an active root, so it has to be switched off before it leaves the inactive
  // shelf; otherwise it would start to run in between.
  model->SetActive(false);
  model->SetParent(nullptr);
  // The import moves into the template only now, because Instantiate above still needed it.
  model->Add<ImportKeeper>(std::move(import));
  co_return static_cast<SceneObject*>(Remember(key, std::move(model)));
}

}  // namespace engine
