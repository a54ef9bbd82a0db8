/*
 * Hides renderers with many triangles once the eye is farther away than a distance derived from
 * their size. Apply picks them and stores that distance squared; CheckAll then goes through the
 * components that are enabled at the moment.
 */
#include "world/drawing/world_detail_culling.h"

#include "engine/scene/scene_object.h"
#include "measure/game_performance.h"
#include "runtime/process_wide.h"
#include "world/drawing/hidden_for.h"
#include "world/drawing/world_chunk_draw_merge.h"

namespace orvessa {
namespace {

struct RunningCullings {
  std::vector<WorldDetailCulling*> all;
};

}  // namespace

void WorldDetailCulling::Apply(SceneObject& root) {
  if (!enabled) return;
  std::vector<MeshRenderer*> renderers;
  root.Collect(renderers, Include::Everything);
  std::vector<Entry> entries;
  for (MeshRenderer* renderer : renderers) {
    const Mesh* mesh = renderer->mesh.Get();
    if (!mesh || hiddenFor::Lasting(renderer->HiddenFor()) || !renderer->IsEnabled()) continue;
    if (Triangles(*mesh) < DenseTriangles || WorldChunkDrawMerge::IsMergedMesh(mesh)) continue;
    const Vec3 scale = glm::abs(renderer->Owner().WorldScale());
    // The largest axis of the scale is used, so the sphere encloses the mesh however it is turned.
    // Extents of length 2 at scale 1.5 give radius 3 and distance 90; radius 0.5 would give 15,
    // which is raised to 30.
    const float radius = std::max({scale.x, scale.y, scale.z}) * glm::length(mesh->bounds.extents);
    const float distance = std::max(radius * RadiusFactor, MinimumDistance);
    entries.push_back({renderer, renderer->WorldBounds().center, distance * distance});
  }
  if (entries.empty()) return;
  GamePerformance::Increment("World.DetailCullingRenderers", std::ssize(entries));
  root.Add<WorldDetailCulling>().entries = std::move(entries);
}

std::int64_t WorldDetailCulling::Triangles(const Mesh& mesh) {
  std::int64_t count = 0;
  for (const MeshPart& part : mesh.Parts()) count += part.indexCount / 3;
  return count;
}

int WorldDetailCulling::CheckAll(Vec3 eye) {
  const auto scope = GamePerformance::Measure("World.DetailCulling");
  int hidden = 0;
  for (WorldDetailCulling* culling : ProcessWide<RunningCullings>().all) hidden += culling->Check(eye);
  GamePerformance::Counter("World.DetailCulled", hidden);
  return hidden;
}

int WorldDetailCulling::Check(Vec3 eye) {
  int hidden = 0;
  for (Entry& entry : entries) {
    if (!entry.renderer) continue;
    const bool far = glm::dot(entry.center - eye, entry.center - eye) > entry.distanceSquared;
    // The renderer is told only when the state changes.
    if (std::exchange(entry.hidden, far) != far) entry.renderer->Hide(hiddenFor::Distance, far);
    hidden += far;
  }
  return hidden;
}

// CheckAll walks this list, so no component may be enabled or disabled during the walk.
void WorldDetailCulling::OnEnable() { ProcessWide<RunningCullings>().all.push_back(this); }
void WorldDetailCulling::OnDisable() { std::erase(ProcessWide<RunningCullings>().all, this); }

}  // namespace orvessa
