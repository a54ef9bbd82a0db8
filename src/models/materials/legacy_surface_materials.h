#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/render/renderer.h"
#include "models/material_graphs/material_graph.h"
#include "models/materials/captured_image.h"

namespace orvessa {

// The materials of a model whose two surfaces have the shape of LegacySurfaceBinding, on the renderer of an instance.
// Main thread. When it refuses, the renderer is as it was.
class LegacySurfaceMaterials {
 public:
  using Read = std::function<Bytes(const std::string& path)>;
  static constexpr int Views = 5;  // all layers, main textures, masks, reflection, source of the reflection

  // `graphs` has one graph per slot. `read` returns the files of the image set, whose "manifest.json" has the hash
  // `manifestHash`.
  LegacySurfaceMaterials(const SceneObject& root, const std::vector<MaterialGraph>& graphs,
                         const std::string& manifestHash, const Read& read);
  ~LegacySurfaceMaterials() { Dispose(); }
  LegacySurfaceMaterials(const LegacySurfaceMaterials&) = delete;

  int BoundSlots() const { return static_cast<int>(materials.size()); }
  int ImageCount() const { return static_cast<int>(images.size()); }
  void SetView(int view);
  // Restores the renderer's earlier materials, except where other code has replaced them. Afterwards SetView throws.
  void Dispose();

 private:
  Owned<Material> MakeMaterial(const MaterialGraph& graph, Shader& shader, const CapturedImageSet& set,
                               const Read& read);
  Ref<Texture> LoadImage(const MaterialGraph& graph, const MaterialNode& node, const CapturedImageSet& set,
                         const Read& read);

  Ref<SkinnedRenderer> target;
  std::vector<Ref<Material>> previous;
  std::vector<Owned<Material>> materials;  // by slot
  std::map<int, Owned<Texture>> images;    // by the export index of their node
  bool disposed = false;
};

}  // namespace orvessa
