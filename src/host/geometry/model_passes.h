#pragma once

#include "content/cache/delivered_file.h"
#include "host/geometry/import_run.h"
#include "import/animation/compact_animation_addon.h"
#include "models/materials/legacy_actor_alpha.h"

namespace orvessa {

// Cache file of a model's reduced curves. Constructing it begins to read the file. Without a path the importer makes
// the clips itself.
struct CurveSource {
  CurveSource() = default;
  CurveSource(const FilePath& persistentRoot, const DeclaredFile& geometry, const CancelToken& token);

  std::optional<FilePath> path;
  Task<CompactAnimationAddon::Curves> cached = Task<CompactAnimationAddon::Curves>::Done();
};

// Passes for the import of an actor: compact clips, corrected transparency and the cheap shader.
class ModelPasses final : public MainTasks {
 public:
  ModelPasses(ImportRun& run, SharedBytes glb, CurveSource curves);
  ~ModelPasses() { StopTasks(); }

  // Called before the load: takes the clips from the cache if possible.
  Task<> Prepare(gltf::Settings* settings, ImportRun::AddOns* addOns);
  // After the load, before there are scene objects.
  Task<> Apply();

 private:
  Task<> FillClips();

  ImportRun& run;
  CurveSource curves;
  const Task<Snapshot<LegacyActorAlpha::Policy>> alpha;
  CompactAnimationAddon::Curves cached;
  std::shared_ptr<CompactAnimationAddon> compact;
};

}  // namespace orvessa
