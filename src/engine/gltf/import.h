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
  /// Without an agent nothing waits for a frame; without a maker the materials are the usual ones.
  explicit Import(std::shared_ptr<DeferAgent> agent = {}, std::shared_ptr<MaterialMaker> maker = {},
                  std::vector<std::shared_ptr<AddOn>> addOns = {});
  ~Import();

  /// Once for each import. False for a file that it cannot use; cancellation, and what an add-on throws, pass through.
  /// Only the file's own bytes and data URIs are read: the label is for messages, and names the root of an instance.
  Task<bool> Load(SharedBytes file, std::string label, Settings settings = {}, CancelToken token = {});
  /// Why Load gave false.
  std::string Problem() const { return problem; }

  /// One active root with the file's nodes below it, any number of times. It comes under `parent` when it is whole;
  /// the result is empty when that is gone by then. If there are clips the root has a ClipPlayer, with the first of
  /// them as its `first`. InvalidOperationError unless Load gave true.
  Task<Ref<SceneObject>> Instantiate(Ref<SceneObject> parent = {});

  /// Clips that were made elsewhere become the import's own, and those of later instances.
  void AdoptClips(std::vector<Owned<Clip>> clips);

  /// InvalidOperationError before the file is read, after a failure and after Slim.
  const Document& Source() const;
  /// Drops the document, once Load has ended. Instances live on, and more can be made.
  void Slim();

  /// As in the document; after them the standard one, if a primitive needs it.
  std::vector<Ref<Material>> Materials() const;
  std::vector<Ref<Clip>> Clips() const;
  /// One for each texture of the document, also those of add-ons; empty where no material uses it.
  std::vector<Ref<Texture>> Textures() const;
  /// One with a part for each primitive; and one more for each further skin that the mesh is used with. Meshes of
  /// the file that name the same numbers are one, under the name of the first.
  std::vector<Ref<Mesh>> MeshesOf(int sourceMesh) const;
  /// Nothing for a node that the file's scene leaves out, or that is gone.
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
