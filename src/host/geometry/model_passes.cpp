/*
 * Does the actor work around an import: animation curves, legacy alpha and lit materials. Prepare,
 * where used, must run before the import, because it either turns off the importer's animations in
 * favour of cached curves or registers the add-on that supplies them. Apply runs after the import
 * has loaded, and fills the clips before it touches materials.
 */
#include "host/geometry/model_passes.h"

#include "content/cache/delivered_file.h"
#include "engine/engine.h"
#include "engine/gltf/make/pacer.h"
#include "import/geometry/armor_import_policy.h"
#include "measure/game_performance.h"
#include "models/materials/actor_lit_materials.h"

namespace orvessa {

CurveSource::CurveSource(const FilePath& persistentRoot, const DeclaredFile& geometry, const CancelToken& token) {
  if (ArmorImportPolicy::Animation(geometry.path)) path = AnimationCurveCache::PathFor(persistentRoot, geometry.sha256);
  if (!path) return;
  // Captures a copy of the path, because this object may be moved on while the worker is still
  // reading.
  const auto read = [file = *path]() -> CompactAnimationAddon::Curves {
    std::optional<AnimationCurveCache::Data> data = AnimationCurveCache::Read(file);
    return data ? std::make_shared<const AnimationCurveCache::Data>(std::move(*data)) : nullptr;
  };
  cached = RunOnWorker(read, token);
}

ModelPasses::ModelPasses(ImportRun& run, SharedBytes glb, CurveSource curves)
    : run(run), curves(std::move(curves)), alpha(LegacyActorAlpha::Prepare(std::move(glb))) {
  alpha.Ignore();  // if the importer rejects the file, its error is the one to report
}

Task<> ModelPasses::Prepare(gltf::Settings* settings, ImportRun::AddOns* addOns) {
  // The exchange leaves an empty task behind, so the cached result is taken only once.
  cached = co_await std::exchange(curves.cached, {});
  if (cached)
    settings->animations = false;
  else if (curves.path)
    addOns->push_back(compact = std::make_shared<CompactAnimationAddon>(curves.path));
}

Task<> ModelPasses::Apply() {
  co_await FillClips();
  const Snapshot<LegacyActorAlpha::Policy> policy = co_await alpha;
  co_await run.Turn();
  const std::vector<Ref<Material>> materials = run.Import().Materials();
  {
    const auto scope = GamePerformance::Measure("Import.LegacyAlpha");
    LegacyActorAlpha::Apply(materials, *policy);
  }
  ActorLitMaterials::Apply(Engine::Current().resources, materials);
}

Task<> ModelPasses::FillClips() {
  // Prepare sets at most one of the two sources. With neither, the clips are left as the importer
  // made them.
  const bool built = compact && compact->PendingCurves();
  if (!built && !cached) co_return;
  CompactAnimationAddon::Curves data = std::move(cached);
  if (built) {
    data = co_await compact->PendingCurves();
    compact->ReleasePlan();
  }
  co_await run.Turn();
  // Cached curves come with animations switched off in the importer, so the clips must be created
  // here before they can be filled.
  if (!built) {
    auto building = GamePerformance::Measure("Actors.BuildCachedClips");
    std::vector<Owned<Clip>> clips = CompactAnimationAddon::CreateClips(*data);
    building.Dispose();
    const auto adding = GamePerformance::Measure("Actors.AddCachedClips");
    run.Import().AdoptClips(std::move(clips));
  }
  co_await CompactAnimationAddon::Fill(run.Import().Clips(), data, run.Token(), built ? "built" : "cached");
  // Hands the curves to a worker, so the main thread need not spend frame time freeing them.
  gltf::FreeOnWorker(std::move(data));
}

}  // namespace orvessa
