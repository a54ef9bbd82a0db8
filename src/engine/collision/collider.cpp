#include "engine/collision/collider.h"

#include "engine/collision/collision_world.h"
#include "engine/engine.h"
#include "engine/scene/scene.h"
#include "runtime/log.h"

namespace engine {

std::optional<Hit> Collider::Cast(const Ray& ray, float distance) {
  if (IsRunning()) Follow();
  return body ? body->Cast(ray, distance) : std::nullopt;
}

Component* Collider::CloneTo(SceneObject& target, const CloneMap&) const {
  auto& copy = target.Add<Collider>();
  copy.mesh = mesh;
  copy.box = box;
  return &copy;
}

void Collider::OnEnable() {
  std::vector<Collider*>& all = Engine::Current().scene.collision.colliders;
  indexInWorld = all.size();
  all.push_back(this);
}

void Collider::OnDisable() {
  std::vector<Collider*>& all = Engine::Current().scene.collision.colliders;
  all[indexInWorld] = all.back();
  all.back()->indexInWorld = indexInWorld;
  all.pop_back();
  body.reset();
  builtMesh = nullptr;
  builtBox.reset();
}

void Collider::Follow() {
  const SceneObject& object = Owner();
  try {
    if (mesh.get() != builtMesh || box != builtBox) Rebuild();
    if (!body) return;
    if (body->Layer() != object.Layer()) body->SetLayer(object.Layer());
    if (std::exchange(poseRevision, object.PoseRevision()) != object.PoseRevision()) body->Move(object.LocalToWorld());
  } catch (...) {
    // One collider with impossible numbers must not fail the queries of everybody else.
    LogException("[Collision] the collider of '" + object.name + "' is switched off", std::current_exception());
    box.reset();
    mesh.reset();
    Rebuild();
  }
}

void Collider::Rebuild() {
  CollisionWorld& world = Engine::Current().scene.collision;
  body.reset();
  builtMesh = mesh.get();
  builtBox = box;
  if (mesh) {
    body.emplace(world, mesh, Owner().LocalToWorld(), Owner().Layer());
  } else if (box) {
    body.emplace(world, *box, Owner().LocalToWorld(), Owner().Layer());
  }
  if (body) body->owner = this;
  poseRevision = Owner().PoseRevision();
}

}  // namespace engine
