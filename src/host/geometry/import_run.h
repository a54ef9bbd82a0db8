#pragma once

#include "engine/gltf/import.h"
#include "import/pacing/import_load_diagnostics.h"
#include "import/pacing/loaded_import.h"

namespace orvessa {

// The steps that all loaders share: Load, Instantiate, Finish, with turns between. Unless it is finished, its end takes
// the import and the scene objects with it. Main thread.
class ImportRun final : public MainTasks {
 public:
  using AddOns = std::vector<std::shared_ptr<gltf::AddOn>>;

  // How a step shows in the log of stalls, and what its failure is called.
  struct Step {
    std::string_view invoke, await;
    std::string failure;
    std::string_view scope{};  // a performance scope for its start
  };

  ImportRun(ImportKind kind, CancelToken token) : token(token), trace(kind, token) {}
  ~ImportRun() { StopTasks(); }

  // The path names the root of the instance.
  Task<> Load(SharedBytes glb, std::string path, gltf::Settings settings, AddOns addOns, Step step);
  // Waits until the frame has room. CancelledError also when the instance has been destroyed meanwhile.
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
