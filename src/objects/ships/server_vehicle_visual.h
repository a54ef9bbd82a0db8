#pragma once

#include <functional>

#include "actors/mounts/attachment_geometry.h"
#include "engine/collision/collider.h"

namespace orvessa {

// Shows a ship: first as plain boxes, and as models once they are loaded. Its colliders are on the entities' layer.
class ServerVehicleVisual final : public Component {
 public:
  using Loader = std::function<Task<Ref<SceneObject>>(std::string modelId, CancelToken)>;

  explicit ServerVehicleVisual(int objectId) : objectId(objectId) {}

  // Returns the ship that a collision query has hit; null if it has hit something else.
  static ServerVehicleVisual* Of(const Hit& hit);

  void OnCreate() override;
  void OnDestroy() override { request.Cancel(); }
  // Loads the models. A failure is logged, and the boxes stay.
  Task<> LoadNative(Loader loader);

  int VehicleId() const { return objectId; }
  bool NativeShip() const { return !provisional; }

 private:
  int objectId;
  AttachmentGeometry geometry;
  Ref<SceneObject> provisional;
  CancelSource request;
};

}  // namespace orvessa
