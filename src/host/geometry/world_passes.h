#pragma once

#include "host/geometry/import_run.h"
#include "import/astc/astc_profile_import_addon.h"
#include "world/materials/world_lit_materials.h"
#include "world/materials/world_material_fixes.h"

namespace orvessa {

// Passes for the import of a part of the world: its materials, its ground, and merged draws.
class WorldPasses final : public MainTasks {
 public:
  WorldPasses(ImportRun& run, SharedBytes glb, std::string path);
  ~WorldPasses() { StopTasks(); }

  static ASTCProfileImportAddon::Retexture Retexture();
  void Prepare(ImportRun::AddOns* addOns) const;
  Task<> BeforeInstance();
  Task<> AfterInstance(Ref<SceneObject> parent);

 private:
  Task<> MergeDraws(Ref<SceneObject> parent);

  ImportRun& run;
  const std::string path;
  const Task<std::vector<int>> terrainMaterials, nonCollidingNodes;
  std::optional<WorldLitMaterials::Plan> lit;
  std::optional<WorldMaterialFixes::Plan> fixes;
};

}  // namespace orvessa
