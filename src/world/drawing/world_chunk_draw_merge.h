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

// Merges the many small renderers below a root of the world into a few large ones. The sources stay, hidden, because
// ground and camera still query them. The component owns the merged objects. Main thread.
class WorldChunkDrawMerge : public Component {
 public:
  static constexpr std::string_view MergedMeshName = "World merged draw";
  static constexpr int LowMemoryMegabytes = 3072;

  struct Result {
    int draws = 0, primitives = 0;
    bool operator==(const Result&) const = default;
  };

  // False on a device with little memory, since merged meshes need more of it.
  static bool Enabled();
  // Without an agent the merge runs in one go. A merge that fails or is cancelled is undone; one whose root or meshes
  // are destroyed meanwhile gives no draws. Merged or not, everything below the root counts as static from now on.
  static Task<Result> Apply(Ref<SceneObject> root, std::shared_ptr<gltf::DeferAgent> agent = {},
                            CancelToken token = {});

  // Queues a merge, which detail culling will follow.
  static void Defer(Ref<SceneObject> root, bool pack);
  // Once a frame: begins the nearest merge unless one runs. `holes`: chunks are missing in the near view.
  // False when there was nothing to do.
  static bool PumpDeferred(bool holes);
  // Number of merges that are waiting or running.
  static int DeferredCount();

  // True when the renderer is drawn, by itself or as part of a merged mesh.
  static bool Drawable(const Renderer* renderer);
  static bool IsMergedSource(const Renderer* renderer);
  static bool IsMergedMesh(const Mesh* mesh) { return mesh && mesh->name == MergedMeshName; }
  // All merged draws of the scene, for developers.
  static std::string Describe();

  // Shows the sources again and destroys the merged objects.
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
