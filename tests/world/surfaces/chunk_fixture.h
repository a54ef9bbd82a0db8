/*
 * Gives the surface tests a running engine, an anchor object and helpers that create materials and
 * cubes. Paint and Put keep what they create in the fixture's lists and return references, which
 * hold until those lists are cleared.
 */
#pragma once

#include <gmock/gmock.h>

#include "engine/device/device.h"
#include "engine/render/renderer.h"
#include "engine/resources.h"
#include "engine/scene/scene_object.h"
#include "support/engine/engine_fixture.h"
#include "support/log_lines.h"

namespace orvessa {
using namespace engine;

// An engine with an anchor for the objects of a chunk.
class ChunkFixture : public EngineFixture {
 protected:
  ChunkFixture() { engine.device.facts.memoryMb = 8192; }

  Material& Paint(std::string name, std::string_view shader = "Mobile/WorldLit") {
    return *materials.emplace_back(Material::Create(*engine.resources.ShaderAt(shader), std::move(name)));
  }
  // Adds a cube of 1 m, or this many of them in one place.
  MeshRenderer& Put(std::string name, const Pose& pose, Material& material, int cubes = 1) {
    const MeshData cube = MeshData::Cube();
    MeshData data = cube;
    // Repeats the indices over the same vertices, so the triangles grow by 12 a cube while the
    // bounds stay those of one. The part's index count must grow with them.
    for (int more = 1; more < cubes; ++more)
      data.indices.insert(data.indices.end(), cube.indices.begin(), cube.indices.end());
    data.parts[0].indexCount *= cubes;
    data.name = name;
    SceneObject& object = SceneObject::Create(std::move(name), anchor.Get());
    object.SetLocal(pose);
    auto& renderer = object.Add<MeshRenderer>();
    renderer.mesh = meshes.emplace_back(Mesh::Create(std::move(data), true));
    renderer.materials = {material};
    return renderer;
  }

  support::LogLines log;
  std::vector<Owned<Mesh>> meshes;
  std::vector<Owned<Material>> materials;
  // Needs the list of materials above it and is its first entry.
  Material& stone = Paint("stone");
  // Declared last, so the renderers are destroyed before the meshes and materials they use.
  Owned<SceneObject> anchor{SceneObject::Create("anchor")};
};

}  // namespace orvessa
