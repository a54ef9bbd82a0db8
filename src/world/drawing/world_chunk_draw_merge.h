#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/renderer.h"
#include "settings/base.h"

namespace engine::gltf {
class DeferAgent;
}

namespace orvessa {

// Folds the many small renderers below a root of the world into a few large ones. The sources stay, hidden: ground and
// camera still ask about them. The component owns what was made. Main thread.
class WorldChunkDrawMerge : public Component {
 public:
  static constexpr std::string_view MergedMeshName = "World merged draw";
  static constexpr int LowMemoryMegabytes = 3072;

  struct Result {
    int draws = 0, primitives = 0;
    bool operator==(const Result&) const = default;
  };

  // Merged meshes cost memory: not on a device that has little.
  static bool Enabled();
  // Without an agent it does not wait. A merge that fails or is cancelled is undone; one whose root or meshes go
  // meanwhile gives no draws. Merged or not, what is below the root counts as standing still from now on.
  static Task<Result> Apply(Ref<SceneObject> root, std::shared_ptr<gltf::DeferAgent> agent = {},
                            CancelToken token = {});

  // Later, and followed by detail culling.
  static void Defer(Ref<SceneObject> root, bool pack);
  // Once a frame: begins the nearest merge unless one runs. `holes`: chunks are missing in the near view.
  // False when there was nothing to do.
  static bool PumpDeferred(bool holes);
  // Those that wait or run.
  static int DeferredCount();

  // It is drawn, by itself or as a part of a merged mesh.
  static bool Drawable(const Renderer* renderer);
  static bool IsMergedSource(const Renderer* renderer);
  static bool IsMergedMesh(const Mesh* mesh) { return mesh && mesh->name == MergedMeshName; }
  // All merged draws of the scene, for developers.
  static std::string Describe();

  // Shows the sources again, and destroys what was made.
  void Restore();
  void OnDestroy() override;

 private:
  friend class MergeRun;

  std::vector<Owned<Mesh>> meshes;
  std::vector<Owned<Material>> atlasMaterials;
  std::vector<Owned<SceneObject>> objects;
  std::vector<Ref<MeshRenderer>> hidden;
};

}  // namespace orvessa
