/*
 * Builds actor effects from library records and plays them through the emitter pool of the shared
 * stock. The factory functions choose a component and a seed; emitters are taken later, at the
 * first Sample for which the component is loaded and the pool has room. Until then Sample returns
 * false and the caller simply calls it again. An effect without a single usable emitter becomes
 * unusable for good.
 */
#include "effects/markers/source_cubic_visual.h"

#include "effects/skills/effect_assets.h"
#include "engine/engine.h"
#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "world/drawing/world_entity_render_layer.h"

namespace orvessa {
namespace {

// An empty component name means that the library has no such effect.
SourceCubicVisual::Made Make(const SourceCubicVisual::Stock& stock, SourceCubicVisual::Recipe recipe) {
  return recipe.component.empty() ? nullptr : std::make_unique<SourceCubicVisual>(stock, std::move(recipe));
}

}  // namespace

MarkerStock::MarkerStock(std::shared_ptr<EffectAssets> shared)
    : assets(std::move(shared)), pool(*assets, {MaximumEmitters, MaximumParticles, MaximumVertices}, ParticleCap) {}

// The seed mixes index and id, so several cubics of one actor do not move in step. The unsigned
// arithmetic may wrap around.
SourceCubicVisual::Made SourceCubicVisual::For(const Stock& stock, int cubicId, int index) {
  const EffectData::Library* library = stock->assets->Shared();
  if (!library) return nullptr;
  for (const EffectData::CubicEffect& cubic : library->GetItems().cubics) {
    if (cubic.id == cubicId && !cubic.component.empty())
      return Make(stock,
                  {cubic.component, std::uint32_t(index) * 104729 + std::uint32_t(cubicId) * EffectData::SeedStep + 1});
  }
  return nullptr;
}

SourceCubicVisual::Made SourceCubicVisual::LevelUp(const Stock& stock, int actorId) {
  const EffectData::Library* library = stock->assets->Shared();
  if (!library) return nullptr;
  return Make(
      stock,
      {.component = library->GetItems().levelUp, .seed = 1 + std::uint32_t(actorId) * 2654435761u, .looping = false});
}

SourceCubicVisual::Made SourceCubicVisual::Hero(const Stock& stock, int actorId) {
  const EffectData::Library* library = stock->assets->Shared();
  return library ? Make(stock, {library->GetItems().hero, 3 + std::uint32_t(actorId) * 2246822519u}) : nullptr;
}

SourceCubicVisual::Made SourceCubicVisual::Spoil(const Stock& stock, int actorId) {
  const EffectData::Library* library = stock->assets->Shared();
  if (!library || library->GetAbnormals(SpoilAbnormal).empty()) return nullptr;
  // Only the first record of the abnormal is used. A scale that is zero, negative or not finite
  // becomes 1.
  const EffectData::Abnormal& record = library->GetAbnormals(SpoilAbnormal).front();
  return Make(stock, {.component = record.component,
                      .seed = 5 + std::uint32_t(actorId) * 3266489917u,
                      .scale = record.scale > 0 && std::isfinite(record.scale) ? record.scale : 1});
}

// Returns true once the emitters are held. False means either try again later or, with `unusable`
// set, give up.
bool SourceCubicVisual::Configure() {
  if (!emitters.empty() || unusable) return !unusable;
  const Snapshot<EffectData::Component> component = stock->assets->GetComponent(recipe.component);
  EmitterPool& pool = stock->pool;
  // A null component may still be loading, so this is not final. Checking the room first avoids
  // taking emitters only to return them.
  if (!component || !pool.HasRoomFor({.emitters = int(component->emitters.size())})) return false;
  for (int index = 0; index < std::ssize(component->emitters); ++index) {
    const EmitterPool::Outcome outcome =
        pool.Take(component, index, recipe.seed + emitters.size() * EffectData::SeedStep, emitters);
    if (outcome == EmitterPool::Outcome::Ready || outcome == EmitterPool::Outcome::Unusable) continue;
    // If the third of three emitters is not ready, the first two go back, so a partial effect
    // neither shows nor occupies the pool.
    pool.Release(emitters);
    return false;
  }
  unusable = emitters.empty();
  return !unusable;
}

bool SourceCubicVisual::Sample(Vec3 position, Quat facing, float scale, double now) {
  if (!Configure()) return false;
  // Set only after Configure succeeds, so loading time does not count towards the age. A level-up
  // sets its own start beforehand.
  if (!started) started = now;
  stock->pool.Sample(emitters, {.age = float(now - *started),
                                .looping = recipe.looping,
                                .anchor = position,
                                .orientation = facing * SourceForward,
                                .scale = scale * recipe.scale,
                                .camera = Engine::Current().scene.mainCamera.Get(),
                                .layer = WorldEntityRenderLayer::Layer});
  return true;
}

}  // namespace orvessa
