#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "engine/collision/collision_body.h"
#include "engine/scene/component.h"

namespace engine {

/// Keeps a body in engine.collision at the pose and on the layer of its object while it runs. The body's owner is the
/// collider. A collider that does not move costs queries nothing.
class Collider final : public Component {
 public:
  void SetMesh(std::shared_ptr<const CollisionMesh> mesh);
  /// Used only while there is no mesh.
  void SetBox(std::optional<Bounds> box);

  /// Tests the ray against this collider alone.
  std::optional<Hit> Cast(const Ray& ray, float distance);

  Component* CloneTo(SceneObject& target, const CloneMap& map) const override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override { mesh.reset(); }
  void OnMoved() override { MarkStale(); }

 private:
  friend class CollisionWorld;

  /// Has the body follow its object before the next query.
  void MarkStale();
  void Follow();
  void Rebuild();

  std::shared_ptr<const CollisionMesh> mesh;
  std::optional<Bounds> box;
  std::uint32_t poseRevision = 0;
  std::optional<std::size_t> indexAmongStale;
  std::optional<CollisionBody> body;
};

}  // namespace engine
