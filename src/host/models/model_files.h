#pragma once

#include <map>

#include "host/geometry/geometry_import.h"

namespace orvessa {

class IEditorASTCDecoder;

// Loads the template of a model, which actors are cloned from, from whichever source has it. Main thread. The
// destructor destroys the templates and their clones.
class ModelFiles final : public MainTasks {
 public:
  ModelFiles(HostState& host, ContentJobs& jobs, BankGeometry& bank, GeometryImport& geometry,
             const HostSettings& settings);
  ~ModelFiles();

  // Makes the files local and verified, ahead of the load. Callers for one job share the work; when that fails, each
  // tries once by himself.
  Task<> PrepareNetworkAvatarFiles(std::string jobId, CancelToken token = {});
  bool NetworkAvatarFilesInFlight(const std::string& jobId) const;
  // Treats other work on the job's files as their preparation until that work ends.
  void ShareAvatarFilePreparation(const std::string& jobId, Task<> work);

  // The template is named like the job, and registered with AvatarTemplateResources: retiring it frees its import.
  Task<Ref<SceneObject>> LoadNetworkAvatar(std::string jobId, Ref<SceneObject> parent, CancelToken token = {});

  // ---- For a tool that makes bundles, which is not part of the project
  // Hash of the release that the tool would use.
  std::string MobilePreparationRelease() const;
  // Returns an inactive template from exactly that release, with decoded textures.
  Task<Ref<SceneObject>> LoadMobilePreparationSource(std::string expectedRelease, std::string id,
                                                     Ref<SceneObject> parent,
                                                     std::shared_ptr<IEditorASTCDecoder> decoder, CancelToken token);

 private:
  bool IsMobile(const std::string& id) const;
  Task<> PrepareCore(std::string jobId, CancelToken token);
  Task<Ref<SceneObject>> LoadSource(std::string jobId, Ref<SceneObject> parent, CancelToken token);
  Task<Ref<SceneObject>> LoadMobileAvatar(std::string id, Ref<SceneObject> parent, CancelToken token);
  Task<LoadedImport> LoadStarterArmor(std::string jobId, Ref<SceneObject> into, CancelToken token);
  Task<LoadedImport> LoadJob(std::string jobId, Ref<SceneObject> into, CancelToken token);
  Task<std::shared_ptr<Job>> CatalogJob(std::string jobId, CancelToken token);

  HostState& host;
  ContentJobs& jobs;
  BankGeometry& bank;
  GeometryImport& geometry;
  const HostSettings& settings;
  std::map<std::string, Task<>> preparations;  // finished ones are removed when the next one begins
  const Subscription unbinding;
};

}  // namespace orvessa
