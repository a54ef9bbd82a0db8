#pragma once

#include <vector>

#include "engine/scene/scene_object.h"
#include "world/obstruction/camera_canopy_visibility.h"
#include "world/obstruction/obstruction_surface.h"

namespace orvessa {

// On the anchor of a chunk or cell: while it runs, the meshes below it stand in the camera's way, and their leaves can
// be hidden. A chunk that has neither gets none.
class CameraObstructionChunk final : public Component {
 public:
  struct Parts {
    std::vector<ObstructionSurface> surfaces;
    std::vector<CameraCanopyVisibility::Slot> canopies;
  };

  static CameraObstructionChunk* Build(SceneObject& anchor);
  // A slice in each frame. CancelledError when the token is cancelled or the anchor is gone.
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
