#pragma once

#include <vector>

#include "engine/scene/scene_object.h"
#include "world/obstruction/camera_canopy_visibility.h"
#include "world/obstruction/obstruction_surface.h"

namespace orvessa {

// Registers the meshes below the anchor of a chunk or cell as obstacles for the camera, and their leaves as foliage
// that can be hidden, while it is enabled. A chunk without either gets no component.
class CameraObstructionChunk final : public Component {
 public:
  struct Parts {
    std::vector<ObstructionSurface> surfaces;
    std::vector<CameraCanopyVisibility::Slot> canopies;
  };

  static CameraObstructionChunk* Build(SceneObject& anchor);
  // Builds in slices over several frames. CancelledError when the token is cancelled or the anchor is gone.
  static Task<Ref<CameraObstructionChunk>> BuildAsync(Ref<SceneObject> anchor, CancelToken token);
  static bool IsOpaque(const Material* material);

  explicit CameraObstructionChunk(Parts parts) : parts(std::move(parts)) {}

  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override { parts = {}; }

 private:
  static void Collect(MeshRenderer& renderer, Parts& result);
  static CameraObstructionChunk* Publish(SceneObject& anchor, Parts parts);

  Parts parts;
};

}  // namespace orvessa
