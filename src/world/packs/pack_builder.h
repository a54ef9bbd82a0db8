#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engine/render/renderer.h"
#include "world/ground/world_surface_chunk.h"
#include "world/packs/pack_materials.h"
#include "world/packs/region_pack_world.h"

namespace orvessa {

// Turns a parsed pack into the scene objects and resources of a RegionPackWorld, which outlives it.
class PackBuilder : public MainTasks {
 public:
  // Shares of the picture's height, below which the next level of detail takes over.
  static constexpr float ImpostorScreenHeight = 0.18f, ImpostorCullHeight = 0.004f, LitterScreenHeight = 0.12f;
  static constexpr float TreeFadeSeconds = 0.6f;

  PackBuilder(RegionPackWorld& world, ReadRegionPack read, CancelToken token, RegionPackWorld::Progress progress);
  ~PackBuilder();

  // `began` is the start time for the durations in the log, in Nanoseconds().
  Task<> Build(std::string regionPath, std::int64_t began);

 private:
  struct Look {
    std::vector<Ref<Material>> materials;
    std::optional<std::size_t> impostor;  // the mesh that replaces it at a distance
  };

  void Report(const std::string& status) const;
  Task<> UploadMeshes(std::vector<PreparedMesh> prepared);
  Task<> ChooseLooks();
  Task<> BuildCell(const RegionPackData::CellEntry* cell);
  void Place(const RegionPackData::ObjectEntry& object, SceneObject& anchor) const;
  MeshRenderer& Show(SceneObject& object, std::size_t mesh) const;

  RegionPackWorld& world;
  std::shared_ptr<const RegionPackData> pack;
  const bool verifiedBefore;
  const CancelToken token;
  const RegionPackWorld::Progress progress;
  std::optional<PackMaterials> materials;
  std::vector<GroundPart> ground;
  std::vector<Look> looks;  // by mesh
};

}  // namespace orvessa
