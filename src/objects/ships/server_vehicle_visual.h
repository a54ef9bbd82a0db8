#pragma once

#include <functional>

#include "actors/mounts/attachment_geometry.h"
#include "engine/collision/collider.h"

namespace orvessa {

// A ship: plain boxes at once, and its models when they have come. Its colliders are on the entities' layer.
class ServerVehicleVisual final : public Component {
 public:
  using Loader = std::function<Task<Ref<SceneObject>>(std::string job, CancelToken)>;

  explicit ServerVehicleVisual(int objectId) : objectId(objectId) {}

  // The ship that a query has met, if it was one.
  static ServerVehicleVisual* Of(const Hit& hit);

  void OnCreate() override;
  void OnDestroy() override { request.Cancel(); }
  // A failure is logged, and the boxes stay.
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
