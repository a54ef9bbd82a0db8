/*
 * Sets a depth push on the solid materials of level nodes below a root. A material from the shared
 * cache is replaced by its pushed version, one that only the level uses is changed in place, and
 * one that other nodes use too is copied first. A component on the root keeps the copies alive.
 */
#include "world/drawing/world_depth_priority.h"

#include <map>

#include "engine/render/renderer.h"
#include "measure/game_performance.h"

namespace orvessa {
namespace {

// Looks at the node and its direct parent only; a grandchild of a level node does not count.
bool IsLevel(const SceneObject& node) {
  return node.name.starts_with(WorldDepthPriority::LevelPrefix) ||
         (node.Parent() && node.Parent()->name.starts_with(WorldDepthPriority::LevelPrefix));
}

// A push that is already set rules the material out, so a second run does not copy it again.
bool Biasable(const Material* material) {
  return material && material->Queue() <= LastSolidQueue && shading::Declares(*material, shading::DepthPush) &&
         material->Vector(shading::DepthPush) == Vec4(0);
}

template <class Which>
std::set<const Material*> MaterialsOf(std::span<MeshRenderer* const> renderers, Which which) {
  std::set<const Material*> materials;
  for (const MeshRenderer* renderer : renderers) {
    if (!which(renderer->Owner())) continue;
    for (const Ref<Material>& material : renderer->materials) materials.insert(material.Get());
  }
  materials.erase(nullptr);
  return materials;
}

}  // namespace

int WorldDepthPriority::Apply(SceneObject& root, WorldMaterialCache::Owner* owner) {
  if (!enabled) return 0;
  std::vector<MeshRenderer*> renderers;
  root.Collect(renderers, Include::Everything);
  const auto usedElsewhere = MaterialsOf(renderers, [](const SceneObject& node) { return !IsLevel(node); });

  // One copy for each original: three level slots with a material that a prop also uses share a
  // single copy.
  std::map<const Material*, Owned<Material>> copies;
  const auto pushed = [&](Material& material) -> Material* {
    if (WorldMaterialCache::IsShared(&material)) return WorldMaterialCache::Pushed(owner, &material, Push);
    Material* own = &material;
    if (usedElsewhere.contains(&material)) {
      Owned<Material>& copy = copies[&material];
      if (!copy) copy = material.Copy(material.name);
      own = copy.Get();
    }
    own->values.Set(shading::DepthPush, Push);
    return own;
  };
  int slots = 0;
  for (MeshRenderer* renderer : renderers) {
    if (!IsLevel(renderer->Owner())) continue;
    for (Ref<Material>& slot : renderer->materials) {
      Material* material = Biasable(slot.Get()) ? pushed(*slot) : nullptr;
      if (!material) continue;
      slot = material;
      ++slots;
    }
  }
  if (slots == 0) return 0;

  // Must follow the loop, so that the set holds the new materials and no longer the replaced ones.
  if (owner) owner->ReleaseUnused(MaterialsOf(renderers, [](const SceneObject&) { return true; }));
  GamePerformance::Increment("World.DepthPriority", slots);
  if (!copies.empty()) {
    GamePerformance::Increment("World.DepthPriorityCopies", std::ssize(copies));
    auto& keeper = root.Add<WorldDepthPriority>();
    for (auto& [original, copy] : copies) keeper.clones.push_back(std::move(copy));
  }
  return slots;
}

}  // namespace orvessa
