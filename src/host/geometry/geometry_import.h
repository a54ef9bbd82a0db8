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

// Turns one GLB of a job into scene objects under a parent, by the road that its files allow. The caller destroys those
// objects, and then lets go of the import. What fails or is cancelled leaves nothing behind. The load priority and the
// mip skip of the caller hold for the whole request. Main thread.
class GeometryImport final : public MainTasks {
 public:
  using Session = std::shared_ptr<ContentDeliverySession>;

  GeometryImport(HostState& host, ContentJobs& jobs, BankGeometry& bank, const HostSettings& settings,
                 const FilePath& persistentRoot);
  ~GeometryImport();

  // A null session means packaged content. The job is bound.
  Task<LoadedImport> LoadGeometry(Session session, std::shared_ptr<Job> job, Output geometry, Ref<SceneObject> parent,
                                  CancelToken token = {});
  // A file that holds its own pictures: an actor's from its verified bytes, or without them any other from its path.
  Task<LoadedImport> Load(std::string path, Ref<SceneObject> parent, CancelToken token = {},
                          SharedBytes verifiedBytes = {});
  // Empties the pointer, and counts it. Dropping an import frees it just as well.
  static void ReleaseImport(LoadedImport& import);
  // Those that are alive.
  int ImportCount();

  // The whole of one local or packaged file.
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
