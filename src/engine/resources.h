#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/object.h"
#include "runtime/semaphore.h"
#include "runtime/wait.h"

namespace engine {

namespace gltf {
class DeferAgent;
}
class Material;
struct PictureOptions;
class SceneObject;
class Shader;
class Texture;

/// Objects loaded from the files under resources/. Paths have no extension. A loaded object stays until Unload, and is
/// shared by all requests with the same options. Requests for a missing file return null, cheaply and silently.
class Resources final : public MainTasks {
 public:
  ~Resources();

  /// A .png file. "smoke@16.png" is the picture array "smoke": 16 layers, stacked from the top down.
  Texture* Picture(std::string_view path);
  Texture* Picture(std::string_view path, const PictureOptions& options);
  /// Unpacks it on a worker and uploads it in steps, so that Picture then has it at once and no frame is held up.
  /// After a cancel nothing is loaded.
  Task<Ref<Texture>> PreparePicture(std::string path, PictureOptions options, CancelToken token = {});
  Shader* ShaderAt(std::string_view path);
  Material* MaterialAt(std::string_view path);
  std::vector<Material*> MaterialsIn(std::string_view folder);
  /// A .glb file, as an inactive template. DataError for a file that cannot be used.
  Task<Ref<SceneObject>> Model(std::string path);

  /// The next request loads it again. Does nothing to objects that did not come from here.
  void Unload(Ref<Object> resource);
  /// The address of the folder of larger shipped content.
  std::string PackagedRoot() const;

  /// For loaders: returns the object stored under `key`, which must name kind, path and options. Otherwise calls
  /// `load`, which returns an Owned<T>. An empty result is remembered as "not there"; an exception is not remembered.
  template <class T, class F>
  T* Load(std::string_view key, F load) {
    const Owned<Object>* kept = Kept(key);
    return static_cast<T*>(kept ? kept->Get() : Remember(key, load()));
  }

 private:
  const Owned<Object>* Kept(std::string_view key) const;
  Object* Remember(std::string_view key, Owned<Object> resource);
  Task<Ref<SceneObject>> LoadModel(std::string path, std::string key);

  std::map<std::string, Owned<Object>, std::less<>> loaded;
  Semaphore uploads{1};  // of prepared pictures
  std::size_t uploadedInFrame = 0;
  KeyedTasks<std::string, Ref<SceneObject>> loadingModels;
  std::shared_ptr<gltf::DeferAgent> modelAgent;  // one budget for all of them
};

}  // namespace engine
