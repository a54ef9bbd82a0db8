/*
 * Finds the world pose of a weapon's mesh, so that effects can be placed on it. Pose looks up the
 * model's driver and matrix, has Measure search for them when there is no driver, and splits their
 * product into origin, rotation and scale.
 */
#include "effects/combat/weapon_blade.h"

#include "engine/render/renderer.h"

namespace orvessa {
namespace {

constexpr std::size_t MaximumSpaces = 256;

}  // namespace

WeaponBlade::Space WeaponBlade::Measure(const SceneObject& model) {
  std::vector<SkinnedRenderer*> skinned;
  model.Collect(skinned, Include::Everything);
  for (const SkinnedRenderer* renderer : skinned) {
    if (!renderer->mesh) continue;
    const std::span<const Mat4> bindPoses = renderer->mesh->BindPoses();
    for (std::size_t i = 0; i < std::min(renderer->bones.size(), bindPoses.size()); ++i) {
      // The bind pose leads from the mesh to the bone, so the bone's matrix times it follows the
      // animated blade.
      if (renderer->bones[i]) return {renderer->bones[i], bindPoses[i]};
    }
    return {renderer->Owner()};
  }
  std::vector<MeshRenderer*> plain;
  model.Collect(plain, Include::Everything);
  for (const MeshRenderer* renderer : plain) {
    if (renderer->mesh) return {renderer->Owner()};
  }
  return {model.Find<SceneObject>()};
}

WeaponBlade::Frame WeaponBlade::Pose(const SceneObject& model) {
  if (spaces.size() >= MaximumSpaces && !spaces.contains(model.Id())) spaces.clear();
  Space& space = spaces[model.Id()];
  if (!space.driver) space = Measure(model);
  const Mat4 place = space.driver->LocalToWorld() * space.local;
  const Vec3 up(place[1]), forward(place[2]);
  const float scale = glm::length(Vec3(place[0]));
  // Axes of almost no length cannot be normalized, so the driver's own rotation is used then.
  const bool turned = glm::dot(up, up) > 1e-12f && glm::dot(forward, forward) > 1e-12f;
  return {Vec3(place[3]), turned ? LookAlong(glm::normalize(forward), glm::normalize(up)) : space.driver->Rotation(),
          scale > 0 && std::isfinite(scale) ? scale : 1};
}

}  // namespace orvessa
