#pragma once

#include <map>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/render/material.h"
#include "runtime/task.h"
#include "world/packs/region_pack_data.h"

namespace orvessa {

// Makes the textures and materials of one pack, within the frames' budget for packs.
class PackMaterials : public MainTasks {
 public:
  static constexpr std::string_view ImpostorSuffix = "#impostor";

  // NotSupportedError when this device cannot draw packs.
  static void RequireSupport();

  // Everything that is made is added to `resources` at once.
  PackMaterials(std::shared_ptr<const RegionPackData> pack, std::vector<Owned<Object>>& resources, CancelToken token);
  ~PackMaterials() { StopTasks(); }

  Task<> BuildTextureArrays();
  // Called after BuildTextureArrays.
  Task<> BuildMaterials();
  bool DrawsImpostors() const { return bool(impostorShader); }
  // Returns one material for each part of the mesh.
  std::vector<Ref<Material>> For(const RegionPackData::MeshEntry& mesh) const;

 private:
  template <class T>
  T& Keep(Owned<T> made);
  Task<> UploadLevel(Ref<Texture> texture, ByteSpan bytes, int level, int slice);
  Task<Ref<Texture>> BuildArray(std::string name, RegionPackData::ArrayEntry entry);
  Task<Ref<Texture>> BuildWeights(std::size_t terrain, bool packed);
  Task<> BuildTerrainMaterial(std::size_t index);
  Material& BuildObjectMaterial(std::size_t index);
  void SetSlot(Material& material, PropertyId array, PropertyId slice, RegionPackData::TextureSlot slot) const;
  Ref<Texture> SliceCopy(RegionPackData::TextureSlot slot);
  Ref<Material> Replacement(const RegionPackData::MaterialEntry& entry, std::string_view meshName) const;

  const std::shared_ptr<const RegionPackData> pack;
  std::vector<Owned<Object>>& resources;
  const CancelToken token;
  Ref<Shader> impostorShader;
  std::vector<Ref<Texture>> arrays;
  std::vector<Ref<Material>> objectMaterials, terrainMaterials;
  std::map<std::pair<int, int>, Ref<Texture>> sliceCopies;
};

}  // namespace orvessa
