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
  // Returns the node of a socket of kind 0; otherwise null.
  SceneObject* Socket(std::string_view name) const;

  std::vector<Owned<Mesh>> meshes;
  std::vector<Owned<Clip>> clips;
  Owned<SceneObject> root;
  std::vector<Ref<SceneObject>> nodes;
  std::vector<Ref<Material>> materials;  // null for materials that no submesh uses
  std::vector<OVModelSocket> sockets;
  OVModelMeta meta;
};

// Creates scene objects from model containers. Main thread; loads are cancelled when it is destroyed, and leave nothing
// behind.
class OVModelLoader final : public MainTasks {
 public:
  // Limit for all loaders together. A larger mesh gets a frame of its own, and continues in the next ones.
  static constexpr std::size_t VerticesPerFrame = 65'536;

  using BakedTables = OVModelFormat::BakedTables;
  // Called once for each material in use. The returned material stays owned by the factory.
  using MaterialFactory = std::function<Ref<Material>(const OVModelMaterialSpec&)>;

  ~OVModelLoader() { StopTasks(); }

  // ReadAsync and ParseAsync run on a worker.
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
