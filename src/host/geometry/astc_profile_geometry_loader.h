#pragma once

#include "engine/scene/scene_object.h"
#include "import/astc/astc_content_files.h"
#include "import/pacing/loaded_import.h"

namespace orvessa {

// Turns a local GLB with the ASTC files of its profile into scene objects under a parent. What fails or is cancelled
// leaves nothing behind. Main thread; its loads end with it.
class ASTCProfileGeometryLoader final : public MainTasks {
 public:
  struct Request {
    Ref<SceneObject> parent;
    bool astcIsYFlipped = false;
    bool isWorld = false;  // a piece of a map; else a model
    CancelToken token{};
  };

  // Reduced animations are cached below that folder.
  explicit ASTCProfileGeometryLoader(FilePath persistentRoot) : persistentRoot(std::move(persistentRoot)) {}
  ~ASTCProfileGeometryLoader() { StopTasks(); }

  Task<LoadedImport> LoadContent(std::string root, Snapshot<ASTCContentBinding> binding, Request request);
  Task<LoadedImport> LoadContent(std::string root, ProfileMipFile geometry, Snapshot<ImageProfileASTCIndex> index,
                                 Request request);
  // With the companion still to be read.
  Task<LoadedImport> LoadContent(std::string root, ProfileMipFile geometry, ProfileMipFile metadata,
                                 ProfileMipFile sourceProfile, Request request);

  // Previews for developers: "geometry.glb" of a folder as it is, without any pass.
  Task<LoadedImport> Load(PreparedASTCProfile prepared, Request request);
  Task<LoadedImport> Load(FilePath geometryRoot, std::string astcRoot, Request request);

 private:
  Task<LoadedImport> LoadGeometryOnly(std::string root, Snapshot<ASTCContentBinding> binding, Request request);
  Task<LoadedImport> LoadWorld(SharedBytes glb, std::string root, std::string path,
                               Snapshot<ImageProfileASTCIndex> index, Request request);
  Task<LoadedImport> LoadVerified(FilePath geometryRoot, PreparedASTCProfile profile, Request request);

  const FilePath persistentRoot;
};

}  // namespace orvessa
