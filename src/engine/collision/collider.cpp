/*
 * Ties a collision body to a scene object and updates it lazily. Changes of shape or pose just put
 * the collider on the world's stale list; Follow then rebuilds or moves the body when a query
 * needs it. Each collider remembers its place in that list, so that it can leave it without a
 * search.
 */
#include "engine/collision/collider.h"

#include "engine/collision/collision_world.h"
#include "engine/engine.h"
#include "engine/scene/scene_object.h"
#include "runtime/log.h"

namespace engine {

std::optional<Hit> Collider::Cast(const Ray& ray, float distance) {
  if (IsRunning()) Follow();
  return body ? body->Cast(ray, distance) : std::nullopt;
}

// Body and list place are not copied; the clone builds its own body once it runs.
Component* Collider::CloneTo(SceneObject& target, const CloneMap&) const {
  auto& copy = target.Add<Collider>();
  copy.mesh = mesh;
  copy.box = box;
  return &copy;
}

void Collider::SetMesh(std::shared_ptr<const CollisionMesh> next) {
  mesh = std::move(next);
  body.reset();
  MarkStale();
}

void Collider::SetBox(std::optional<Bounds> next) {
  box = next;
  body.reset();
  MarkStale();
}

void Collider::OnEnable() { MarkStale(); }

// The last entry of the list takes this one's place: removing A from A, B, C leaves C, B. If this
// collider is itself the last, it gets its own index again, so the reset has to come at the end.
void Collider::OnDisable() {
  body.reset();
  if (!indexAmongStale) return;
  std::vector<Collider*>& stale = Engine::Current().collision.staleColliders;
  stale[*indexAmongStale] = stale.back();
  stale.back()->indexAmongStale = indexAmongStale;
  stale.pop_back();
  indexAmongStale.reset();
}

void Collider::MarkStale() {
  if (indexAmongStale || !IsRunning()) return;
  std::vector<Collider*>& stale = Engine::Current().collision.staleColliders;
  indexAmongStale = stale.size();
  stale.push_back(this);
}

void Collider::Follow() {
  const SceneObject& object = Owner();
  const bool moved = std::exchange(poseRevision, object.PoseRevision()) != object.PoseRevision();
  try {
    if (!body) return Rebuild();
    if (body->Layer() != object.Layer()) body->SetLayer(object.Layer());
    if (moved) body->Move(object.LocalToWorld());
  } catch (...) {
    // One collider with impossible numbers must not fail the queries of everybody else.
    LogException("[Collision] the collider of '" + object.name + "' is switched off", std::current_exception());
    // The shape goes too, or the next Follow would rebuild the body and fail again.
    box.reset();
    mesh.reset();
    body.reset();
  }
}

void Collider::Rebuild() {
  CollisionWorld& world = Engine::Current().collision;
  if (mesh) {
    body.emplace(world, mesh, Owner().LocalToWorld(), Owner().Layer());
  } else if (box) {
    body.emplace(world, *box, Owner().LocalToWorld(), Owner().Layer());
  }
  if (body) body->owner = this;
}

}  // namespace engine
