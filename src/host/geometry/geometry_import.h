#pragma once

#include <memory>

#include "engine/scene/scene_object.h"
#include "host/delivery/content_jobs.h"
#include "import/pacing/loaded_import.h"

namespace orvessa {

class ASTCContentBinding;
class ASTCProfileGeometryLoader;
class BankGeometry;
struct HostSettings;

// Creates scene objects under a parent from one GLB of a job, with the loader that suits its files. The caller must
// destroy those objects before releasing the import. A failed or cancelled load leaves nothing behind. The caller's
// load priority and mip skip apply to the whole request. Main thread.
class GeometryImport final : public MainTasks {
 public:
  using Session = std::shared_ptr<ContentDeliverySession>;

  GeometryImport(HostState& host, ContentJobs& jobs, BankGeometry& bank, const HostSettings& settings,
                 const FilePath& persistentRoot);
  ~GeometryImport();

  // A null session means packaged content. The job is bound.
  Task<LoadedImport> LoadGeometry(Session session, std::shared_ptr<Job> job, Output geometry, Ref<SceneObject> parent,
                                  CancelToken token = {});
  // Loads a file with embedded pictures: an actor from its verified bytes, or anything else from its path.
  Task<LoadedImport> Load(std::string path, Ref<SceneObject> parent, CancelToken token = {},
                          SharedBytes verifiedBytes = {});
  // Releases the import and counts this. Destroying the pointer frees it as well.
  static void ReleaseImport(LoadedImport& import);
  // Number of existing imports.
  int ImportCount();

  // Returns the text of a local or packaged file.
  Task<std::string> Text(std::string path, CancelToken token = {});
  static std::string ToUri(const std::string& path);

 private:
  Task<LoadedImport> LoadASTC(Session session, std::shared_ptr<Job> job, Output geometry, Output companion,
                              Ref<SceneObject> parent, CancelToken token);
  Task<Snapshot<ASTCContentBinding>> BindPackaged(std::shared_ptr<Job> job, Output geometry, Output companion,
                                                  CancelToken token);
  LoadedImport Counted(LoadedImport import);

  HostState& host;
  ContentJobs& jobs;
  BankGeometry& bank;
  const HostSettings& settings;
  const std::unique_ptr<ASTCProfileGeometryLoader> astc;
  std::vector<std::weak_ptr<gltf::Import>> imports;
};

}  // namespace orvessa
