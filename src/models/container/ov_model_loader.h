#pragma once

#include <functional>

#include "engine/animation/clip.h"
#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/scene/scene_object.h"
#include "models/container/ov_model_format.h"
#include "runtime/collections.h"
#include "runtime/task.h"

namespace orvessa {

// A container's model in the scene. It owns all but the materials.
struct OVModelInstance {
  // The node of a socket of kind 0; else null.
  SceneObject* Socket(std::string_view name) const;

  std::vector<Owned<Mesh>> meshes;
  std::vector<Owned<Clip>> clips;
  Owned<SceneObject> root;
  std::vector<Ref<SceneObject>> nodes;
  std::vector<Ref<Material>> materials;  // empty where no submesh uses one
  std::vector<OVModelSocket> sockets;
  OVModelMeta meta;
};

// Makes scene objects of model containers. Main thread; its loads end with it, and leave nothing behind.
class OVModelLoader final : public MainTasks {
 public:
  // Of all loaders together. A larger mesh has a frame to itself, and goes on in the next ones.
  static constexpr std::size_t VerticesPerFrame = 65'536;

  using BakedTables = OVModelFormat::BakedTables;
  // Asked once for each material that is used. What it gives stays its own.
  using MaterialFactory = std::function<Ref<Material>(const OVModelMaterialSpec&)>;

  ~OVModelLoader() { StopTasks(); }

  // On a worker, both.
  static Task<Snapshot<OVModelData>> ReadAsync(FilePath path, CancelToken token, BakedTables baked = BakedTables::Skip);
  static Task<Snapshot<OVModelData>> ParseAsync(SharedBytes file, CancelToken token,
                                                BakedTables baked = BakedTables::Skip);

  // The label names the root, which is inactive until all is there.
  Task<OVModelInstance> LoadAsync(FilePath path, Ref<SceneObject> parent, MaterialFactory materials, CancelToken token,
                                  std::string label = {});
  Task<OVModelInstance> InstantiateAsync(Snapshot<OVModelData> data, Ref<SceneObject> parent, MaterialFactory materials,
                                         CancelToken token, std::string label = {});

 private:
  Task<Owned<Mesh>> CreateMesh(PreparedMesh prepared, CancelToken token);
  Task<> AddClips(Snapshot<OVModelData> data, OVModelInstance* instance, CancelToken token);
};

}  // namespace orvessa
