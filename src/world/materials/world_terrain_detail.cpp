/*
 * Finds the materials that a GLB file's terrain nodes use, and switches them to a shader with a
 * tiled detail picture. TerrainMaterials works on the file's JSON alone, and its result is the
 * index list that Apply later looks up in the finished import. When the shader or the picture is
 * missing, Apply leaves the materials as they are.
 */
#include "world/materials/world_terrain_detail.h"

#include <set>

#include "engine/gltf/import.h"
#include "engine/gltf/names.h"
#include "measure/game_performance.h"
#include "runtime/json.h"
#include "world/ground/glb_json.h"
#include "world/ground/world_ground_probe_triangle.h"
#include "world/materials/world_shaders.h"

namespace orvessa {
namespace {

const PropertyId DetailMap("_DetailMap"), EmissionMap("_EmissionMap"), EmissionMapPlace("_EmissionMap_ST");

struct NodeExtras {
  std::string sourceMesh;
};
struct FileNode {
  // The negative default stands for a node without a mesh, which TerrainMaterials skips.
  int mesh = -1;
  NodeExtras extras;
};
struct FilePrimitive {
  int material = -1;
};
struct FileMesh {
  std::vector<FilePrimitive> primitives;
};
struct FileContents {
  std::vector<FileNode> nodes;
  std::vector<FileMesh> meshes;
};
void Fields(auto& json, NodeExtras& extras) { json("source_mesh", extras.sourceMesh); }
void Fields(auto& json, FileNode& node) {
  json("mesh", node.mesh);
  json("extras", node.extras);
}
void Fields(auto& json, FilePrimitive& primitive) { json("material", primitive.material); }
void Fields(auto& json, FileMesh& mesh) { json("primitives", mesh.primitives); }
void Fields(auto& json, FileContents& file) {
  json("nodes", file.nodes);
  json("meshes", file.meshes);
}

constexpr const char* DetailPath = "Mobile/TerrainDetail";
Texture* DetailPicture() { return shading::BuiltInPicture(DetailPath, shading::TiledData); }

bool ConvertTerrain(Material& material, Shader& shader, Texture& detail) {
  constexpr float LeastEmission = 0.001f;
  const shading::BaseLook look = shading::BaseLook::Of(material);
  // A material drawn in the cut-out queue or later stays as it is, since the conversion below
  // would move it to the opaque queue.
  if (material.Queue() >= CutOutQueue || !look.texture) return false;
  const gltf::names::TextureSlot& emissive = gltf::names::EmissiveTexture;
  // The emission is read here, before Convert, while the material still has the shader whose
  // property names these are.
  Texture* glow = material.values.TextureOf(emissive.texture);
  const Vec4 glowPlace = material.Vector(emissive.scaleAndOffset),
             glowColor = material.Vector(gltf::names::EmissiveFactor);

  shading::Convert(material, shader);
  material.SetQueue(OpaqueQueue);
  look.PutOn(material);
  material.values.Set(DetailMap, detail);
  // The brightest channel decides: a factor of (0, 0.2, 0) glows, while (0.0005, 0.0005, 0.0005)
  // leaves the keyword off.
  if (glow && std::max({glowColor.r, glowColor.g, glowColor.b}) > LeastEmission) {
    material.values.Set(EmissionMap, glow);
    material.values.Set(EmissionMapPlace, glowPlace);
    material.values.Set(shading::EmissionColor, glowColor);
    material.Switch(WorldTerrainDetail::EmissionKeyword, true);
    GamePerformance::Increment("World.TerrainDetailEmissive");
  }
  return true;
}

}  // namespace

std::vector<int> WorldTerrainDetail::TerrainMaterials(ByteSpan glb) {
  const std::string_view json = GlbJson(glb).value_or("");
  // The text search spares files without terrain the cost of a full parse. A match is only a hint;
  // the nodes are checked one by one below.
  if (json.size() > MaximumJsonBytes || json.find("\"Terrain_") == json.npos) return {};
  const auto file = FromJson<FileContents>(json);
  // The set drops duplicates and sorts: primitives with materials 4, 2 and 4 give {2, 4}, so Apply
  // converts a shared material once.
  std::set<int> materials;
  for (const FileNode& node : file.nodes) {
    if (!WorldGroundProbeTriangle::TerrainMesh(node.extras.sourceMesh)) continue;
    // The mesh index comes from the file, so it is checked before it is used on the list of
    // meshes.
    if (node.mesh < 0 || node.mesh >= std::ssize(file.meshes)) continue;
    for (const FilePrimitive& primitive : file.meshes[node.mesh].primitives) {
      if (primitive.material >= 0) materials.insert(primitive.material);
    }
  }
  return {materials.begin(), materials.end()};
}

void WorldTerrainDetail::Preload() { shading::PrepareBuiltInPicture(DetailPath, shading::TiledData); }

int WorldTerrainDetail::Apply(const gltf::Import& import, std::span<const int> materials) {
  if (materials.empty()) return 0;
  const auto scope = GamePerformance::Measure("World.TerrainDetailApply");
  Shader* shader = shading::UsableShader(ShaderResource);
  Texture* detail = DetailPicture();
  // Checked before the first material is touched, so a missing resource cannot leave the terrain
  // half converted.
  if (!shader || !detail) {
    shading::WarnOnce("OVTerrainDetail unavailable; baked terrain shader retained");
    return 0;
  }
  const std::vector<Ref<Material>> all = import.Materials();
  int count = 0;
  for (const int index : materials) {
    // An index without a material in this import is passed over. ConvertTerrain's bool adds 0 or
    // 1, so refused materials are not counted.
    if (index >= 0 && index < std::ssize(all) && all[index]) count += ConvertTerrain(*all[index], *shader, *detail);
  }
  if (count > 0) GamePerformance::Increment("World.TerrainDetailMaterials", count);
  return count;
}

}  // namespace orvessa
