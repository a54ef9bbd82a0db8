#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "engine/collision/collision_body.h"
#include "engine/scene/component.h"

namespace engine {

/// While it runs, a body in scene.collision that stands where its object stands, on the layer of that object.
/// The body's owner is the collider. Each query looks at all running colliders: what comes in thousands and never moves
/// is better off as plain CollisionBody objects.
class Collider final : public Component {
 public:
  std::shared_ptr<const CollisionMesh> mesh;
  std::optional<Bounds> box;  // counts where there is no mesh

  /// Against this one alone.
  std::optional<Hit> Cast(const Ray& ray, float distance);

  Component* CloneTo(SceneObject& target, const CloneMap& map) const override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override { mesh.reset(); }

 private:
  friend class CollisionWorld;

  void Follow();
  void Rebuild();

  const CollisionMesh* builtMesh = nullptr;  // kept alive by the body
  std::optional<Bounds> builtBox;
  std::uint32_t poseRevision = 0;
  std::size_t indexInWorld = 0;
  std::optional<CollisionBody> body;
};

}  // namespace engine
