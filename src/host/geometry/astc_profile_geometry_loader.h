#pragma once

#include "engine/scene/scene_object.h"
#include "import/astc/astc_content_files.h"
#include "import/pacing/loaded_import.h"

namespace orvessa {

// Creates scene objects under a parent from a local GLB and the ASTC files of its profile. A failed or cancelled load
// leaves nothing behind. Main thread; loads are cancelled when the loader is destroyed.
class ASTCProfileGeometryLoader final : public MainTasks {
 public:
  struct Request {
    Ref<SceneObject> parent;
    bool astcIsYFlipped = false;
    bool isWorld = false;  // part of a map, otherwise a model
    CancelToken token{};
  };

  // Reduced animations are cached below `persistentRoot`.
  explicit ASTCProfileGeometryLoader(FilePath persistentRoot) : persistentRoot(std::move(persistentRoot)) {}
  ~ASTCProfileGeometryLoader() { StopTasks(); }

  Task<LoadedImport> LoadContent(std::string root, Snapshot<ASTCContentBinding> binding, Request request);
  Task<LoadedImport> LoadContent(std::string root, DeclaredFile geometry, Snapshot<ImageProfileASTCIndex> index,
                                 Request request);
  // Reads the companion as well.
  Task<LoadedImport> LoadContent(std::string root, DeclaredFile geometry, DeclaredFile metadata,
                                 DeclaredFile sourceProfile, Request request);

  // Previews for developers: the unmodified "geometry.glb" of a folder.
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
