#pragma once

#include "engine/gltf/import.h"
#include "import/pacing/import_load_diagnostics.h"
#include "import/pacing/loaded_import.h"

namespace orvessa {

// The steps shared by all loaders: Load, Instantiate, Finish, with pauses between them. Unless it is finished, the
// destructor frees the import and the scene objects. Main thread.
class ImportRun final : public MainTasks {
 public:
  using AddOns = std::vector<std::shared_ptr<gltf::AddOn>>;

  // Names of a step in the log of stalls, and the message of its failure.
  struct Step {
    std::string_view invoke, await;
    std::string failure;
    std::string_view scope{};  // a performance scope for its start
    std::string_view create = "astc.importer.create";
  };

  ImportRun(ImportKind kind, CancelToken token) : token(token), trace(kind, token) {}
  ~ImportRun() { StopTasks(); }

  // `path` becomes the name of the instance's root.
  Task<> Load(SharedBytes glb, std::string path, gltf::Settings settings, AddOns addOns, Step step);
  // Waits until the frame has time left. Throws CancelledError also when the instance has been destroyed meanwhile.
  Task<> Turn();
  Task<> Instantiate(Ref<SceneObject> parent, Step step);
  LoadedImport Finish();

  gltf::Import& Import() const { return *import; }
  SceneObject& Instance() const { return *instance; }
  std::shared_ptr<gltf::DeferAgent> Agent() const { return trace.Agent(); }
  const CancelToken& Token() const { return token; }

 private:
  Task<bool> MakeInstance(Ref<SceneObject> parent);
  Task<> Run(std::function<Task<bool>()> start, Step step);

  const CancelToken token;
  LoadedImport import;
  Owned<SceneObject> instance;
  ImportTrace trace;
};

}  // namespace orvessa
