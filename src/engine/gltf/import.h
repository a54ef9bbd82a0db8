#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/gltf/add_on.h"
#include "engine/gltf/defer_agent.h"
#include "engine/gltf/document.h"
#include "engine/gltf/material_maker.h"
#include "engine/render/mesh.h"

namespace engine::gltf {

struct Model;

struct Settings {
  bool animations = true, textureLevels = true;
  int anisotropy = 1;
};

/// One GLB file as engine objects. It owns the meshes, materials, clips and textures that it made itself: destroy its
/// instances first. Destroying it ends its loading.
class Import final : public MainTasks {
 public:
  /// Without an agent nothing is spread over frames; without a maker the default materials are made.
  explicit Import(std::shared_ptr<DeferAgent> agent = {}, std::shared_ptr<MaterialMaker> maker = {},
                  std::vector<std::shared_ptr<AddOn>> addOns = {});
  ~Import();

  /// Call this once for each import. False when the file cannot be used; cancellation and exceptions from add-ons pass
  /// through. Reads only the file's own bytes and data URIs: the label is for messages, and names the root of an
  /// instance.
  Task<bool> Load(SharedBytes file, std::string label, Settings settings = {}, CancelToken token = {});
  /// Why Load gave false.
  std::string Problem() const { return problem; }

  /// Makes an active root with the file's nodes below it, any number of times. It is added to `parent` when it is
  /// complete; the result is empty if `parent` has been destroyed by then. If there are clips, the root has a
  /// ClipPlayer, with the first clip as its `first`. InvalidOperationError unless Load returned true.
  Task<Ref<SceneObject>> Instantiate(Ref<SceneObject> parent = {});

  /// Clips that were made elsewhere become the import's own, and those of later instances.
  void AdoptClips(std::vector<Owned<Clip>> clips);

  /// InvalidOperationError before the file is read, after a failure and after Slim.
  const Document& Source() const;
  /// Drops the document, once Load has ended. Instances live on, and more can be made.
  void Slim();

  /// In the order of the document, followed by the standard material if a primitive needs it.
  std::vector<Ref<Material>> Materials() const;
  std::vector<Ref<Clip>> Clips() const;
  /// One for each texture of the document, also those of add-ons; empty where no material uses it.
  std::vector<Ref<Texture>> Textures() const;
  /// One mesh with a part for each primitive, and another for each further skin that the mesh is used with. Meshes of
  /// the file that refer to the same numbers share one mesh, under the name of the first.
  std::vector<Ref<Mesh>> MeshesOf(int sourceMesh) const;
  /// Null for a node that the file's scene leaves out, or that has been destroyed.
  SceneObject* Node(SceneObject& instance, int sourceNode) const;

 private:
  friend class Loader;

  std::shared_ptr<DeferAgent> agent;
  std::shared_ptr<MaterialMaker> maker;
  std::vector<std::shared_ptr<AddOn>> addOns;
  std::unique_ptr<Model> model;
  std::string problem;
  bool begun = false, loaded = false;
};

}  // namespace engine::gltf
