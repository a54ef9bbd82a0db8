/*
 * Draws meshes with a material made on first use, and builds quad meshes. Ensure settles once
 * whether the shader is usable; Draw then refills one kept record and adds it to the frame.
 */
#include "world/sky/air_layer.h"

#include "engine/render/camera.h"
#include "runtime/log.h"
#include "world/materials/world_shaders.h"

namespace orvessa {

bool AirLayer::Ensure() {
  // Either outcome is final: a failed lookup is not repeated.
  if (material || unavailable) return !unavailable;
  if (Shader* found = shading::UsableShader(shader)) {
    material = Material::Create(*found, std::string(name));
  } else {
    unavailable = true;
    LogWarning(warning);
  }
  return !unavailable;
}

void AirLayer::Draw(Drawing& drawing, Mesh& mesh, Camera* camera, const Values* block) {
  draw.mesh = mesh;
  draw.material = material;
  draw.camera = camera;
  // The record survives between calls, so values from an earlier block must be cleared.
  if (block)
    draw.block = *block;
  else
    draw.block.Clear();
  drawing.Add(draw);
}

void AddQuadIndices(MeshData& data, bool reversed) {
  constexpr std::array<std::uint32_t, 6> Forwards{0, 1, 2, 0, 2, 3}, Backwards{0, 2, 1, 0, 3, 2};
  std::vector<std::uint32_t> indices;
  // The second quad starts at 4 and gets 4, 5, 6, 4, 6, 7, or reversed 4, 6, 5, 4, 7, 6. The
  // vertex count must be a multiple of 4, or the last indices would point past the vertices.
  for (std::uint32_t first = 0; first < data.vertexCount; first += 4) {
    for (const std::uint32_t corner : reversed ? Backwards : Forwards) indices.push_back(first + corner);
  }
  data.AddPart(indices);
  data.parts.back().bounds = data.bounds = AirLayer::NeverCulled;
}

Owned<Mesh> DynamicQuads(std::string name, int count, std::vector<VertexField> fields) {
  MeshData data;
  data.name = std::move(name);
  data.fields = std::move(fields);
  data.vertexCount = 4 * count;
  data.streams[0].resize(data.vertexCount * StrideOf(data.fields, 0));
  AddQuadIndices(data, true);
  return Mesh::Create(std::move(data), false, Mesh::Use::Dynamic);
}

}  // namespace orvessa
