#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "engine/render/frame/own_shaders.h"
#include "engine/render/frame/stage_lists.h"
#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/render/shader_source.h"

namespace engine {

class Camera;
class StillGroup;
struct DeviceFacts;

struct Holdings {
  std::int64_t textureBytes = 0, meshBytes = 0, targetBytes = 0;
  std::int64_t meshes = 0, textures = 0, arrays = 0, materials = 0;
};

struct LateMeshData {
  std::map<Ref<Mesh>, std::function<std::unique_ptr<MeshData>()>> makers;
  std::size_t sweepAt = 64;  // number of makers at which those of destroyed meshes are removed
};

// The running components to draw, and the engine's own textures, shapes and materials, each made when first needed.
// Also exists without graphics.
class Stage {
 public:
  explicit Stage(const DeviceFacts& facts);
  ~Stage();
  static Stage& Current();  // InvalidOperationError without an engine

  template <class T>
  static void Enter(std::vector<T*>& list, T& component) {
    component.stageIndex = static_cast<int>(list.size());
    list.push_back(&component);
  }
  template <class T>
  static void Leave(std::vector<T*>& list, T& component) {
    list.back()->stageIndex = component.stageIndex;
    list[component.stageIndex] = list.back();
    list.pop_back();
  }

  Texture& Standard(StandardTexture which, bool array = false);
  Texture& DefaultOf(const ShaderProperty& property);
  Material& Own(OwnShader which);
  Mesh& Quad();
  Mesh& Cube();

  const DeviceFacts& facts;
  StageLists moving;  // all that is in no still group
  std::vector<StillGroup*> stillGroups;
  std::vector<Camera*> cameras;
  std::uint64_t pictures = 0;  // frames in which a camera has drawn
  Holdings holdings;
  bool unpacksAstc = false;  // true when the driver unpacks it, because the card cannot read it
  LateMeshData lateMeshData;

 private:
  static constexpr int StandardCount = static_cast<int>(StandardTexture::Transparent) + 1;
  struct Made {
    std::array<Owned<Texture>, StandardCount> textures, arrays;
    std::array<Owned<Shader>, OwnShaderCount> shaders;
    std::array<Owned<Material>, OwnShaderCount> materials;
    Owned<Mesh> quad, cube;
  } made;
};

}  // namespace engine
